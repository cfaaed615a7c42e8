import type { BarMark, MeasureMark } from "../types/marks.ts";
import { beatTexts } from "./beat-texts.ts";
import { fermata } from "./fermata.ts";
import { navigation } from "./navigation.ts";
import { section } from "./section.ts";
import { simile } from "./simile.ts";
import { sustainPedal } from "./sustain-pedal.ts";
import { tempo } from "./tempo.ts";
import { volta } from "./volta.ts";

/** Every kind of mark that a bar can bear, in drawing order. A new one is a file and a row here. */
const MARKS: readonly MeasureMark[] = [
  beatTexts,
  section,
  tempo,
  navigation,
  simile,
  volta,
  fermata,
  sustainPedal,
];

export const measureMarks = (...bar: Parameters<MeasureMark>): readonly BarMark[] =>
  MARKS.flatMap((measure) => measure(...bar) ?? []);
