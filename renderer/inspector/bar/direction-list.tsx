/*
 * Lists the directions a bar has and offers those it lacks. Adding and removing use the same
 * command, `toggleDirection`: the menu holds only what is absent and the list only what is
 * present, so the toggle adds from the one and removes from the other. Nothing is kept here; the
 * lists follow from the `directions` prop.
 */
import { DIRECTION_TEXTS, DIRECTIONS, type Direction } from "@quavrelle/model";
import { InspectorList } from "../../controls/index.ts";
import { scoreStore, toggleDirection } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { AddMenu } from "../add-menu.tsx";
import { listSummary } from "../options.tsx";
import { RemovableItem } from "../removable-item.tsx";

interface DirectionListProps {
  directions: readonly Direction[];
}

/** The signs and jumps of a bar: "Segno", "D.S. al Coda". */
export function DirectionList({ directions }: DirectionListProps) {
  const { t } = useT();
  // Filtering the full list keeps the menu in the order of `DIRECTIONS`, whatever the order in the
  // bar. With none missing, the button is disabled.
  const missing = DIRECTIONS.filter((direction) => !directions.includes(direction));
  return (
    <InspectorList
      label={t("inspector.struct.directions")}
      summary={listSummary(t, directions)}
      headAction={
        <AddMenu
          label={t("inspector.struct.directionAdd")}
          disabled={missing.length === 0}
          items={missing.map((direction) => ({
            key: direction,
            label: DIRECTION_TEXTS[direction],
            onSelect: () => scoreStore.apply(toggleDirection(direction)),
          }))}
        />
      }
    >
      {directions.map((direction) => (
        <RemovableItem
          key={direction}
          label={t("inspector.struct.directionRemove", { name: DIRECTION_TEXTS[direction] })}
          remove={toggleDirection(direction)}
        >
          {DIRECTION_TEXTS[direction]}
        </RemovableItem>
      ))}
    </InspectorList>
  );
}
