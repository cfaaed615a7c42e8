import type { SongModel } from "@quavrelle/model";
import { SAMPLE_SCORE_CATALOG, type SampleScoreEntry, type SampleScoreId } from "./catalog.ts";
import { lagrima } from "./lagrima/song.ts";
import { rosewoodLetters } from "./rosewood-letters/song.ts";
import { scarletEngine } from "./scarlet-engine/song.ts";

interface SampleScore extends SampleScoreEntry {
  readonly model: SongModel;
}

const MODELS: Readonly<Record<SampleScoreId, SongModel>> = {
  "scarlet-engine": scarletEngine,
  "rosewood-letters": rosewoodLetters,
  lagrima,
};

/** The sample scores with their songs, in the order in which they are offered. */
export const SAMPLE_SCORES: readonly SampleScore[] = SAMPLE_SCORE_CATALOG.map((entry) => ({
  ...entry,
  model: MODELS[entry.id],
}));

/** Null when there is no such sample. */
export const findSampleScore = (id: string): SampleScore | null =>
  SAMPLE_SCORES.find((sample) => sample.id === id) ?? null;
