import { type SongModel, WarningCollector } from "@quavrelle/model";
import { type GpifDocument, resolveStructure } from "../gpif/index.ts";
import { parseTrackLyrics } from "../import/lyrics.ts";
import { childElement, hasChildElement, type XmlElement } from "../xml/index.ts";
import { placeBars } from "./bars.ts";
import { isSameValue } from "./diff.ts";
import { writeMusic, writeTrack } from "./instrument-writer.ts";
import { type Instrument, placeInstruments } from "./instruments.ts";
import { ScoreDraft } from "./score/draft.ts";
import { writeTranspositions } from "./transposition.ts";
import type { BarMap } from "./writers/automations.ts";
import { SCORE_WRITERS } from "./writers/score.ts";
import { withTempo } from "./writers/tempo.ts";
import { writeFields } from "./writers/write-fields.ts";

interface WrittenSong {
  readonly root: XmlElement;
  readonly instruments: readonly Instrument[];
}

/**
 * Writes a song into the score that was read as `before`. Every track, bar, beat and note goes where it was: only
 * what differs is changed there, and what the song doesn't know stays.
 */
export function writeSong(document: GpifDocument, song: SongModel, before: SongModel): WrittenSong {
  const draft = new ScoreDraft(document);
  const instruments = placeInstruments(
    draft,
    resolveStructure(document, new WarningCollector()),
    song,
    before,
  );
  const sources = placeBars(draft, instruments, song, before);
  const barMap: BarMap = (barIndex) => {
    const index = sources.indexOf(barIndex);
    return index < 0 ? undefined : index;
  };
  const hasMovedBars =
    sources.length !== before.masterBars.length || sources.some((source, index) => source !== index);

  draft.score = writeFields(SCORE_WRITERS, draft.score, song, before, undefined);
  if (hasMovedBars || !isSameValue(temposOf(song), temposOf(before))) {
    draft.masterTrack.element = withTempo(draft.masterTrack.element, song, barMap);
  }
  for (const instrument of instruments) writeTrack(instrument, barMap, hasMovedBars);
  writeTranspositions(draft, instruments, song);

  const canHaveLyrics = !hasTrackLyrics(document);
  let index = 0;
  for (const instrument of instruments) {
    writeMusic(draft, instrument, index, sources, song, canHaveLyrics);
    index += instrument.staves.length;
  }
  return { root: draft.finish(), instruments };
}

const temposOf = ({ masterBars, tempoBpm, tempoLabel }: SongModel) => [
  tempoBpm,
  tempoLabel,
  masterBars.map(({ tempoChanges }) => tempoChanges),
];

/** Whether lyrics stand with the tracks. They are sung only as long as no beat has its own. */
function hasTrackLyrics({ beats, tracks }: GpifDocument): boolean {
  if ([...beats.values()].some((beat) => hasChildElement(beat, "Lyrics"))) return false;
  return [...tracks.values()].some((track) => {
    const lyrics = childElement(track, "Lyrics");
    return lyrics !== null && parseTrackLyrics(lyrics).some(({ text }) => text.trim() !== "");
  });
}
