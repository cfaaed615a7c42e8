/*
 * Draws the rows for strum, picking, tremolo, rasgueado and golpe of a beat. Values come from
 * `beat`, and each row is handed the function that builds its edit, so no state is kept here.
 * Strum direction and speed are two rows over one value and use the commands that preserve the
 * other half.
 */
import { InspectorGroup } from "../../controls/index.ts";
import { setGolpe, setPickStroke, setRasgueado, setTremolo } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { ChoiceRow, SelectRow } from "../rows.tsx";
import { setStrumDirection, setStrumSpeed } from "./beat-commands.ts";
import {
  golpeOptions,
  pickStrokeOptions,
  rasgueadoOptions,
  strumOptions,
  strumSpeedOptions,
  tremoloOptions,
} from "./beat-options.tsx";
import type { BeatRowsProps } from "./beat-section.tsx";

export function PickingHandRows({ beat }: BeatRowsProps) {
  const { t } = useT();
  // The speed row depends on this: it is drawn only while a strum exists, since `setStrumSpeed`
  // yields null without one. Choosing a direction first creates the strum with a default speed,
  // and then the row appears.
  const { strum } = beat;
  return (
    <>
      <InspectorGroup title={t("inspector.group.pickingHand")} />
      <ChoiceRow
        label="inspector.beat.strum"
        options={strumOptions}
        value={strum?.direction}
        command={setStrumDirection}
      />
      {strum && (
        <ChoiceRow
          label="inspector.beat.strumSpeed"
          name="inspector.beat.strumSpeedA11y"
          sub
          options={strumSpeedOptions}
          value={strum.speed}
          command={setStrumSpeed}
        />
      )}
      <ChoiceRow
        label="inspector.beat.picking"
        options={pickStrokeOptions}
        value={beat.pickStroke}
        command={setPickStroke}
      />
      <ChoiceRow
        label="inspector.beat.tremoloShort"
        name="inspector.beat.tremolo"
        options={tremoloOptions}
        value={beat.tremoloPicking}
        command={setTremolo}
      />
      <SelectRow
        label="inspector.beat.rasgueado"
        options={rasgueadoOptions}
        value={beat.rasgueado}
        command={setRasgueado}
      />
      <ChoiceRow label="inspector.beat.golpe" options={golpeOptions} value={beat.golpe} command={setGolpe} />
    </>
  );
}
