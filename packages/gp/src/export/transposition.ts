import { resolveKeySignatures, type SongModel } from "@quavrelle/model";
import { keyChanges, trackTransposeIndex } from "../import/keys.ts";
import type { XmlElement } from "../xml/index.ts";
import { isSameValue } from "./diff.ts";
import type { Instrument } from "./instruments.ts";
import type { ScoreDraft } from "./score/draft.ts";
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
  const tracks = keepsKeys(draft, instruments, wanted, song) ? wanted : careful;
  instruments.forEach(({ track }, index) => {
    track.element = tracks[index]!;
  });
  withKeys(draft, song, tracks).forEach((element, index) => {
    draft.masterBars[index]!.element = element;
  });
}

/** The master bars with the keys that the first track is to write. */
function withKeys(draft: ScoreDraft, song: SongModel, [first]: readonly XmlElement[]): readonly XmlElement[] {
  const transposeIndex = first ? trackTransposeIndex(first) : 0;
  const keys = resolveKeySignatures(song.masterBars);
  return draft.masterBars.map(({ element }, index) => withKey(element, keys[index]!, transposeIndex));
}

/** Whether all staves would have the keys of the song with the tracks transposed like that. */
function keepsKeys(
  draft: ScoreDraft,
  instruments: readonly Instrument[],
  tracks: readonly XmlElement[],
  song: SongModel,
): boolean {
  const masterBars = withKeys(draft, song, tracks);
  const indexes = tracks.map(trackTransposeIndex);
  return instruments.every(({ staves }, track) => {
    const index = indexes[track]!;
    const keys = index === indexes[0] ? [] : keyChanges({ masterBars }, index, masterBars.length, null);
    return staves.every(({ bars }) => bars.every((bar, at) => isSameValue(bar.keySignature, keys[at])));
  });
}
