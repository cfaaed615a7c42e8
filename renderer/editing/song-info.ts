import {
  type EditCommand,
  isIntegerInRange,
  mapRecords,
  SONG_TEXTS,
  type SongModel,
  type TempoChange,
  updateMasterBar,
  withField,
} from "@quavrelle/model";
import { editResult, normalizeFlag } from "./steps.ts";

/** The song's texts, each as the user writes it: "" for none. */
type SongInfo = { readonly [Field in "title" | (typeof SONG_TEXTS)[number]]?: string };

/** Changes the given texts only. The title may be empty, all others are then removed. */
export const setSongInfo =
  (info: SongInfo): EditCommand =>
  (state) => {
    const changed = (["title", ...SONG_TEXTS] as const).reduce((song, field) => {
      const text = info[field];
      if (text === undefined) return song;
      return withField(song, field, text === "" && field !== "title" ? null : text);
    }, state.model);
    return editResult(state, changed, "command.songInfo");
  };

/** The tempo with which the song begins: a change at its very start overrides the song's own. */
export const initialTempoOf = ({ masterBars, tempoBpm }: SongModel): number =>
  masterBars[0]?.tempoChanges?.findLast(isAtStart)?.bpm ?? tempoBpm;

const isAtStart = ({ position }: TempoChange): boolean => position === 0;

/** Beats per minute at the start of the song, a whole number from 10 to 400: what is heard there changes. */
export const setInitialTempo =
  (bpm: number): EditCommand =>
  (state) => {
    if (!isIntegerInRange(bpm, 10, 400)) return null;
    const { model } = state;
    const changes = model.masterBars[0]?.tempoChanges;
    const changed = changes?.some(isAtStart)
      ? updateMasterBar(model, 0, (masterBar) =>
          withField(
            masterBar,
            "tempoChanges",
            mapRecords(changes, (change) => (isAtStart(change) ? withField(change, "bpm", bpm) : change)),
          ),
        )
      : withField(model, "tempoBpm", bpm);
    return editResult(state, changed, "command.tempoChange", "song-tempo");
  };

interface ChordDiagramDisplay {
  /** The diagrams of all chords stand above the first system. */
  readonly chordDiagramsOnTop?: boolean;
  /** Each diagram stands at its beat. */
  readonly chordDiagramsInScore?: boolean;
}

export const setChordDiagramDisplay =
  ({ chordDiagramsOnTop, chordDiagramsInScore }: ChordDiagramDisplay): EditCommand =>
  (state) => {
    const { model } = state;
    const onTop = normalizeFlag(chordDiagramsOnTop, model.chordDiagramsOnTop, true);
    const inScore = normalizeFlag(chordDiagramsInScore, model.chordDiagramsInScore, false);
    const changed = withField(withField(model, "chordDiagramsOnTop", onTop), "chordDiagramsInScore", inScore);
    return editResult(state, changed, "command.chordDiagramsOnTop");
  };
