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

/** The tempo with which the song begins, in beats per minute. */
export const initialTempoOf = (song: SongModel): number => initialTempoMarkOf(song).bpm;

/** That tempo with its words: a change at the very start overrides the song's own. */
export const initialTempoMarkOf = ({
  masterBars,
  tempoBpm: bpm,
  tempoLabel: label,
}: SongModel): { readonly bpm: number; readonly label?: string | undefined } =>
  masterBars[0]?.tempoChanges?.findLast(isAtStart) ?? { bpm, label };

const isAtStart = ({ position }: TempoChange): boolean => position === 0;

/**
 * Beats per minute at the start of the song, a whole number from 10 to 400: what is heard there changes. A tempo name that
 * promises another tempo goes.
 */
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
            mapRecords(changes, (change) =>
              isAtStart(change)
                ? withField(withField(change, "bpm", bpm), "label", labelAt(bpm, change.label))
                : change,
            ),
          ),
        )
      : withField(withField(model, "tempoBpm", bpm), "tempoLabel", labelAt(bpm, model.tempoLabel));
    return editResult(state, changed, "command.tempoChange", "song-tempo");
  };

/** The words at a tempo, unless they are a name for others alone: "Moderate", but not "Slow blues". */
function labelAt(bpm: number, label: string | undefined): string | undefined {
  const [slowest, fastest] = TEMPO_NAMES.get(label?.trim().toLowerCase() ?? "") ?? [bpm, bpm];
  return bpm >= slowest && bpm <= fastest ? label : undefined;
}

/** The slowest and the fastest tempo that anybody gives the name. */
const TEMPO_NAMES: ReadonlyMap<string, readonly [number, number]> = new Map([
  ["grave", [0, 60]],
  ["largo", [0, 72]],
  ["larghetto", [50, 84]],
  ["lento", [0, 84]],
  ["slow", [0, 92]],
  ["slowly", [0, 92]],
  ["adagio", [40, 92]],
  ["andante", [56, 116]],
  ["andantino", [64, 120]],
  ["moderato", [76, 140]],
  ["moderate", [76, 140]],
  ["moderately", [76, 140]],
  ["medium", [76, 150]],
  ["allegretto", [88, 144]],
  ["allegro", [104, 192]],
  ["vivace", [120, 208]],
  ["fast", [116, 400]],
  ["presto", [144, 400]],
  ["prestissimo", [168, 400]],
]);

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
