/*
 * Draws the rows for dynamics, crescendo and fade of a beat, each pairing the stored value with
 * its command.
 */
import { InspectorGroup } from "../../controls/index.ts";
import { setCrescendo, setDynamics, setFade } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { ChoiceRow } from "../rows.tsx";
import { crescendoOptions, dynamicsOptions, fadeOptions } from "./beat-options.tsx";
import type { BeatRowsProps } from "./beat-section.tsx";

export function VolumeRows({ beat }: BeatRowsProps) {
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.volume")} />
      <ChoiceRow
        label="inspector.beat.dynamics"
        wide
        options={dynamicsOptions}
        value={beat.dynamics ?? "f"}
        command={setDynamics}
      />
      <ChoiceRow
        label="inspector.beat.crescendo"
        name="inspector.beat.crescendoA11y"
        options={crescendoOptions}
        value={beat.crescendo}
        command={setCrescendo}
      />
      <ChoiceRow label="inspector.beat.fade" options={fadeOptions} value={beat.fade} command={setFade} />
    </>
  );
}
