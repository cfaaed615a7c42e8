import type { BeatModel } from "@quavrelle/model";
import { CollapsibleGroup } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { PickingHandRows } from "./picking-hand-rows.tsx";
import { TechniqueRows } from "./technique-rows.tsx";
import { TextRows } from "./text-rows.tsx";
import { VolumeRows } from "./volume-rows.tsx";

export interface BeatRowsProps {
  beat: BeatModel;
}

interface BeatSectionProps extends BeatRowsProps {
  onOpenWhammyEditor: () => void;
  /** Opens the section whenever it becomes another value than null. */
  wanted: object | null;
}

/** How the selected beats are played. It shows the one under the cursor. */
export function BeatSection({ beat, onOpenWhammyEditor, wanted }: BeatSectionProps) {
  const { t } = useT();
  return (
    <CollapsibleGroup title={t("inspector.beat.title")} wanted={wanted}>
      <VolumeRows beat={beat} />
      <PickingHandRows beat={beat} />
      <TechniqueRows beat={beat} onOpenWhammyEditor={onOpenWhammyEditor} />
      <TextRows beat={beat} />
    </CollapsibleGroup>
  );
}
