import { insertAt, type PedalboardModel, type PedalSlotModel, removeAt, replaceAt } from "@quavrelle/model";

type Params = PedalSlotModel["params"];

/** One change of a board. Pedals are named by their ids. */
export type PedalboardEdit =
  | { readonly kind: "params"; readonly slotId: string; readonly params: Params }
  | { readonly kind: "bypass"; readonly slotId: string; readonly bypass: boolean }
  /** `params` replace the old ones, which meant other knobs. */
  | { readonly kind: "model"; readonly slotId: string; readonly model: string; readonly params: Params }
  /** Without an index the pedal goes to the end. */
  | { readonly kind: "add"; readonly index?: number; readonly slot: PedalSlotModel }
  | { readonly kind: "remove"; readonly slotId: string }
  /** `targetIndex` is where the pedal stands afterwards. */
  | { readonly kind: "move"; readonly slotId: string; readonly targetIndex: number };

/** The board after an edit; the very same board when the edit changes nothing or does not apply. */
export function applyPedalboardEdit(board: PedalboardModel, edit: PedalboardEdit): PedalboardModel {
  const { chain } = board;
  if (edit.kind === "add") return { chain: insertAt(chain, edit.index ?? chain.length, edit.slot) };

  const index = chain.findIndex(({ id }) => id === edit.slotId);
  const slot = chain[index];
  if (!slot) return board;
  if (edit.kind === "remove") return { chain: removeAt(chain, index) };
  if (edit.kind === "move") {
    const isElsewhere = edit.targetIndex !== index && edit.targetIndex in chain;
    return isElsewhere ? { chain: insertAt(removeAt(chain, index), edit.targetIndex, slot) } : board;
  }
  const changed = editSlot(slot, edit);
  return changed === slot ? board : { chain: replaceAt(chain, index, changed) };
}

function editSlot(
  slot: PedalSlotModel,
  edit: Extract<PedalboardEdit, { kind: "params" | "bypass" | "model" }>,
): PedalSlotModel {
  switch (edit.kind) {
    case "params": {
      const isNews = Object.entries(edit.params).some(([key, value]) => slot.params[key] !== value);
      return isNews ? { ...slot, params: { ...slot.params, ...edit.params } } : slot;
    }
    case "bypass":
      return slot.bypass === edit.bypass ? slot : { ...slot, bypass: edit.bypass };
    case "model":
      return slot.model === edit.model ? slot : { ...slot, model: edit.model, params: edit.params };
  }
}
