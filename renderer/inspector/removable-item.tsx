import type { EditCommand } from "@quavrelle/model";
import type { ReactNode } from "react";
import { InspectorListItem, InspectorSquareButton } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";

interface RemovableItemProps {
  /** What the button does: "Remove C4". */
  label: string;
  remove: EditCommand;
  children: ReactNode;
}

/** An entry of a list, with the button that removes it. */
export const RemovableItem = ({ label, remove, children }: RemovableItemProps) => (
  <InspectorListItem
    trailing={<InspectorSquareButton kind="remove" label={label} onClick={() => scoreStore.apply(remove)} />}
  >
    {children}
  </InspectorListItem>
);
