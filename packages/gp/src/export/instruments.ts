import { isSameList, type SongModel, staffGroups } from "@quavrelle/model";
import type { ResolvedStaff, ResolvedStructure } from "../gpif/structure.ts";
import { childElement, childElements, withChildElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import type { Row, ScoreDraft } from "./draft.ts";
import { withChild } from "./fields.ts";
import { matchTracks, type Staves } from "./matching.ts";
import { plainTrack } from "./new-rows.ts";

/** An instrument of the song, and its track in the file. */
export interface Instrument {
  readonly staves: Staves;
  /** Where its first staff is among the tracks of the song, and among the bars of each master bar. */
  readonly firstIndex: number;
  readonly track: Row;
  /** Which track of the file it was; undefined for a new one. */
  readonly source: number | undefined;
  /** How the staves were read, and what they were read from. Nothing for a new instrument. */
  readonly before: Staves;
  readonly resolved: readonly ResolvedStaff[];
}

/** Gives each instrument of the song the track that it was in the file, or a new one. */
export function placeInstruments(
  draft: ScoreDraft,
  structure: ResolvedStructure,
  song: SongModel,
  before: SongModel,
): readonly Instrument[] {
  let next = 0;
  const known = structure.tracks.map(({ staves }): Staves => {
    next += staves.length;
    return before.tracks.slice(next - staves.length, next);
  });
  const indexes = staffGroups(song);
  const groups = indexes.map((group): Staves => group.map((index) => song.tracks[index]!));
  const sources = matchTracks(groups, known);

  const elements = structure.tracks.map(({ element }) => element);
  const instruments = groups.map((staves, index): Instrument => {
    const source = sources[index];
    const present = structure.tracks[source ?? -1];
    const track = present ? draft.rowOf(present.element) : draft.add("Tracks", plainTrack(staves, elements));
    if (!present) elements.push(track.element);
    return {
      staves,
      firstIndex: indexes[index]![0]!,
      track,
      source,
      before: known[source ?? -1] ?? [],
      resolved: present?.staves ?? [],
    };
  });
  const tracks = instruments.map(({ track }) => track);
  if (!isSameList(tracks, draft.masterTrack.parts)) draft.setParts(draft.masterTrack, tracks);
  return instruments;
}

/** Changes the elements that describe the staves. Older files describe the only one with the track itself. */
export function withStaves(
  track: XmlElement,
  change: (staff: XmlElement, index: number) => XmlElement,
): XmlElement {
  const list = childElement(track, "Staves");
  if (!list) return change(track, 0);
  return withChild(track, "Staves", withChildElements(list, childElements(list).map(change)));
}
