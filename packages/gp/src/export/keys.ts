import {
  isSameValue,
  type KeySignature,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  transposeKey,
} from "@quavrelle/model";
import { keyOf, trackTransposeIndex } from "../import/keys.ts";
import { hasChildElement } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import type { ScoreDraft } from "./draft.ts";
import { withChildAt, withText } from "./fields.ts";
import type { Instrument } from "./instruments.ts";

/**
 * Writes how the tracks are transposed, and the keys with them: the file has one key for all, and each track
 * writes it in its own transposition. Where that isn't how the song has it, transpositions that would change a
 * track's keys stay as they were.
 */
export function writeTranspositions(
  draft: ScoreDraft,
  instruments: readonly Instrument[],
  song: SongModel,
): void {
  const wanted = instruments.map(({ before, staves: [head], track: { element } }) => {
    const isWritten = before[0] && isSameValue(before[0].displayTransposition, head!.displayTransposition);
    return isWritten || head!.isPercussion ? element : withTransposition(element, head!.displayTransposition);
  });
  const careful = instruments.map(({ track: { element } }, index) =>
    trackTransposeIndex(wanted[index]!) === trackTransposeIndex(element) ? wanted[index]! : element,
  );
  const keyTrack = keyTrackOf(song)!;
  const keyIndex = instruments.findIndex(({ staves }) => staves.includes(keyTrack));
  const keys = resolveTrackKeys(song.masterBars, keyTrack);
  const masterBarsFor = (tracks: readonly XmlElement[]): readonly XmlElement[] => {
    const transposeIndex = trackTransposeIndex(tracks[keyIndex]!);
    return draft.masterBars.map(({ element }, index) => withKey(element, keys[index]!, transposeIndex));
  };

  const tracks = keepsKeys(masterBarsFor(wanted), instruments, wanted, song) ? wanted : careful;
  instruments.forEach(({ track }, index) => {
    track.element = tracks[index]!;
  });
  masterBarsFor(tracks).forEach((element, index) => {
    draft.masterBars[index]!.element = element;
  });
}

/** Whether the tracks, transposed like that, would be written in the keys of the song. Drums have none. */
function keepsKeys(
  masterBars: readonly XmlElement[],
  instruments: readonly Instrument[],
  tracks: readonly XmlElement[],
  song: SongModel,
): boolean {
  return instruments.every(({ staves }, track) => {
    const transposeIndex = trackTransposeIndex(tracks[track]!);
    const keys = masterBars.map((masterBar) => {
      const { accidentals, mode } = keyOf(masterBar);
      return { accidentals: transposeKey(accidentals, transposeIndex), mode };
    });
    return staves.every(
      (staff) => staff.isPercussion || isSameValue(resolveTrackKeys(song.masterBars, staff), keys),
    );
  });
}

/** Sets the key that a track of that transposition is to write, changing what is there as little as possible. */
function withKey(
  masterBar: XmlElement,
  { accidentals, mode }: KeySignature,
  transposeIndex: number,
): XmlElement {
  const present = keyOf(masterBar);
  if (transposeKey(present.accidentals, transposeIndex) === accidentals && present.mode === mode)
    return masterBar;
  const [key] = Array.from({ length: 15 }, (_, index) => index - 7)
    .filter((candidate) => transposeKey(candidate, transposeIndex) === accidentals)
    .sort((a, b) => Math.abs(a - present.accidentals) - Math.abs(b - present.accidentals));
  if (key === undefined) return masterBar;
  return withChildAt(masterBar, "Key", (element) => {
    const written = withText(
      withText(element, "AccidentalCount", key),
      "Mode",
      mode === "minor" ? "Minor" : "Major",
    );
    return key === 0 ? written : withText(written, "TransposeAs", key < 0 ? "Flats" : "Sharps");
  });
}

/** The track in whose keys the song speaks: drums have none. */
export const keyTrackOf = ({ tracks }: SongModel): TrackModel | undefined =>
  tracks.find(({ isPercussion }) => !isPercussion) ?? tracks[0];

/** The semitones from the written to the sounding notes. */
function withTransposition(track: XmlElement, semitones = 0): XmlElement {
  if (hasChildElement(track, "PartSounding") && !hasChildElement(track, "Transpose")) {
    return withChildAt(track, "PartSounding", (part) => withText(part, "TranspositionPitch", semitones));
  }
  const octave = Math.trunc(semitones / 12);
  return withChildAt(track, "Transpose", (transpose) =>
    withText(withText(transpose, "Chromatic", semitones - 12 * octave), "Octave", octave),
  );
}
