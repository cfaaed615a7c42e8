/*
 * Lays out the chain as a row of cards, with the cable layer before them and a button for adding a
 * pedal at the end. Dragging and adding do not touch the chain here: they send an edit to the
 * shown board, and the new order arrives through `chain`. A read-only row gets no drag handlers
 * and a disabled add button.
 */
import { createPedalDefinition, defaultModelOf, PEDAL_CATEGORIES } from "../../audio/index.ts";
import type { PedalChain } from "../../contracts/index.ts";
import { MenuAnchor, useDragReorder } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconPlus } from "../../icons/index.ts";
import { PatchCableLayer } from "./patch-cable-layer.tsx";
import { PedalCard } from "./pedal-card.tsx";
import { editShownBoard } from "./shown-board.ts";

interface PedalRowProps {
  readonly chain: PedalChain;
  readonly readOnly: boolean;
}

/** The pedals on the floor, in the order in which the signal runs through them. */
export function PedalRow({ chain, readOnly }: PedalRowProps) {
  // The drag speaks in positions, the edit in ids: dragging the first card to index 2 sends the id
  // of chain[0] with targetIndex 2. If no pedal stands at `from`, nothing is sent.
  const { dragProps, dragIndex, overIndex } = useDragReorder((from, to) => {
    const pedal = chain[from];
    if (pedal) editShownBoard({ kind: "move", slotId: pedal.id, targetIndex: to });
  });
  // The joined ids tell the cable layer when to look for pedals again: "a,b,c" turning into
  // "b,c,a" does, while a turned knob leaves the key as it was.
  return (
    <div className={readOnly ? "pedal-row is-read-only" : "pedal-row"}>
      <PatchCableLayer chainKey={chain.map(({ id }) => id).join(",")} dimmed={dragIndex !== null} />
      {chain.map((pedal, index) => (
        <PedalCard
          key={pedal.id}
          pedal={pedal}
          readOnly={readOnly}
          dragProps={readOnly ? undefined : dragProps(index)}
          isDragging={index === dragIndex}
          isDropTarget={index === overIndex && index !== dragIndex}
        />
      ))}
      <AddPedal disabled={readOnly} />
    </div>
  );
}

function AddPedal({ disabled }: { readonly disabled: boolean }) {
  const { t } = useT();
  return (
    <MenuAnchor
      label={t("pedal.add.menu")}
      items={PEDAL_CATEGORIES.map((category) => ({
        key: category,
        label: t(defaultModelOf(category).brand.nameKey),
        // The pedal is made when the entry is chosen, not while the menu is rendered, so adding
        // the same category twice calls for two definitions.
        onSelect: () => editShownBoard({ kind: "add", slot: createPedalDefinition(category) }),
      }))}
    >
      {(trigger) => (
        <button type="button" className="pedal-add" disabled={disabled} {...trigger}>
          <IconPlus />
          {t("pedal.add.button")}
        </button>
      )}
    </MenuAnchor>
  );
}
