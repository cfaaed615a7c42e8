import { isSameValue, type SongModel, WarningCollector } from "@quavrelle/model";
import { type GpifDocument, resolveStructure } from "../gpif/index.ts";
import { hasChildElement, type XmlElement } from "../xml/index.ts";
import { placeBars } from "./bars.ts";
import { type Instrument, placeInstruments } from "./instruments.ts";
import { writeMusic } from "./music-writer.ts";
import { ScoreDraft } from "./score/draft.ts";
import { writeTrack } from "./track-writer.ts";
import { writeTranspositions } from "./transposition.ts";
import { hasLyricsText, withLyricsText } from "./writers/lyrics.ts";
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
  const bars = placeBars(draft, instruments, song, before);

  draft.score = writeFields(SCORE_WRITERS, draft.score, song, before, undefined);
  if (bars.hasMoved || !isSameValue(temposOf(song), temposOf(before))) {
    draft.masterTrack.element = withTempo(draft.masterTrack.element, song, bars.placeOf);
  }
  for (const instrument of instruments) writeTrack(instrument, bars);
  writeTranspositions(draft, instruments, song);

  // Texts that stand with the tracks are sung only as long as no beat has lyrics of its own.
  const beatsSing = [...document.beats.values()].some((beat) => hasChildElement(beat, "Lyrics"));
  const tracksSing = !beatsSing && [...document.tracks.values()].some(hasLyricsText);
  for (const instrument of instruments) {
    writeMusic(draft, instrument, { song, places: bars, canHaveLyrics: !tracksSing });
    const { before: old, staves, track } = instrument;
    if (tracksSing) track.element = withLyricsText(track.element, staves[0]!, old[0]);
  }
  return { root: draft.finish(), instruments };
}

const temposOf = ({ masterBars, tempoBpm, tempoLabel }: SongModel) => [
  tempoBpm,
  tempoLabel,
  masterBars.map(({ tempoChanges }) => tempoChanges),
];
