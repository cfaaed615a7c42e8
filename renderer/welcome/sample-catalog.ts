import type { MessageKey } from "@quavrelle/i18n";
import { type SampleScoreId, SAMPLE_SCORE_CATALOG as SCORES } from "@quavrelle/samples/catalog";
import type { ComponentType } from "react";
import { IconDrums, IconElectricGuitar, IconGuitar, type IconProps } from "../icons/index.ts";

interface Looks {
  readonly descriptionKey: MessageKey;
  readonly Icon: ComponentType<IconProps>;
}

const LOOKS: Readonly<Record<SampleScoreId, Looks>> = {
  "scarlet-engine": { descriptionKey: "welcome.sample.scarletEngine", Icon: IconDrums },
  "rosewood-letters": { descriptionKey: "welcome.sample.rosewoodLetters", Icon: IconElectricGuitar },
  lagrima: { descriptionKey: "welcome.sample.lagrima", Icon: IconGuitar },
};

/** The sample scores as the welcome screen shows them. Their songs are loaded when one is opened. */
export const SAMPLE_SCORE_CATALOG = SCORES.map((score) => ({ ...score, ...LOOKS[score.id] }));
