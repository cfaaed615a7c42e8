import { isSameValue, type SongModel } from "@quavrelle/model";
import { keyOf, trackTransposeIndex, transposeKey } from "../import/keys.ts";
import type { XmlElement } from "../xml/index.ts";
import type { Instrument } from "./instruments.ts";
import type { ScoreDraft } from "./score/draft.ts";
import { keyTrackOf, trackKeys } from "./track-keys.ts";
import { withKey } from "./writers/master-bars.ts";
import { withTransposition } from "./writers/tracks.ts";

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
  const keys = trackKeys(song, keyTrack);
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
    return staves.every((staff) => staff.isPercussion || isSameValue(trackKeys(song, staff), keys));
  });
}
