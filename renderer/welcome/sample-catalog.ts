import type { MessageKey } from "@quavrelle/i18n";
import type { ComponentType } from "react";
import { IconDrums, IconElectricGuitar, IconGuitar, type IconProps } from "../icons/index.ts";

export interface SampleScoreEntry {
  readonly id: string;
  /** Not translated: it is the song's own. */
  readonly title: string;
  readonly descriptionKey: MessageKey;
  readonly Icon: ComponentType<IconProps>;
}

/** The sample scores without their songs, which are loaded when one is opened. */
export const SAMPLE_SCORE_CATALOG: readonly SampleScoreEntry[] = [
  {
    id: "scarlet-engine",
    title: "Scarlet Engine",
    descriptionKey: "welcome.sample.scarletEngine",
    Icon: IconDrums,
  },
  {
    id: "rosewood-letters",
    title: "Rosewood Letters",
    descriptionKey: "welcome.sample.rosewoodLetters",
    Icon: IconElectricGuitar,
  },
  { id: "lagrima", title: "Lágrima", descriptionKey: "welcome.sample.lagrima", Icon: IconGuitar },
];
