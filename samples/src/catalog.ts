export interface SampleScoreEntry {
  readonly id: string;
  /** Not translated: it is the song's own. */
  readonly title: string;
}

/** The sample scores as they are offered, without their songs: this much can be known before any is loaded. */
export const SAMPLE_SCORE_CATALOG = [
  { id: "scarlet-engine", title: "Scarlet Engine" },
  { id: "rosewood-letters", title: "Rosewood Letters" },
  { id: "lagrima", title: "Lágrima" },
] as const satisfies readonly SampleScoreEntry[];

export type SampleScoreId = (typeof SAMPLE_SCORE_CATALOG)[number]["id"];
