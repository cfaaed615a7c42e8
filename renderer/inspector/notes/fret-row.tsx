/*
 * Draws one row with the string of a note as plain text and its fret as a number field from 0 to
 * `MAX_FRET`. A committed fret goes through `command` and is applied to `scoreStore`.
 */
import type { MessageKey } from "@quavrelle/i18n";
import { type EditCommand, MAX_FRET } from "@quavrelle/model";
import { InspectorRow, NumberField } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";

interface FretRowProps {
  note: { readonly string: number; readonly fret: number };
  /** What the field is called. */
  name: MessageKey;
  /**
   * Gets the fret alone. A command that needs the string must capture it, as the grace note rows
   * do.
   */
  command: (fret: number) => EditCommand;
}

/** The string of a note, and its fret to change. */
export function FretRow({ note: { string, fret }, name, command }: FretRowProps) {
  const { t } = useT();
  return (
    <InspectorRow label={t("inspector.note.stringFret")}>
      <span className="num insp-lead">{t("inspector.note.stringChip", { number: string })}</span>
      <NumberField
        ariaLabel={t(name)}
        width={64}
        min={0}
        max={MAX_FRET}
        value={fret}
        onCommit={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
}
