import { type EditCommand, isIntegerInRange, SONG_TEXTS } from "@quavrelle/model";
import { editResult, normalizeFlag, withField } from "./steps.ts";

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

/** Beats per minute at the start of the song, a whole number from 10 to 400. */
export const setInitialTempo =
  (bpm: number): EditCommand =>
  (state) =>
    isIntegerInRange(bpm, 10, 400)
      ? editResult(state, withField(state.model, "tempoBpm", bpm), "command.tempoChange", "song-tempo")
      : null;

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
