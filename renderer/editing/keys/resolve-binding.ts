import { remember } from "@quavrelle/model";
import type { KeyBinding, KeyContext, Keymap } from "./bindings.ts";
import { KEYMAP } from "./key-map.ts";

/** The first binding of every combo under "context:combo". Made once for each key map. */
export const bindingIndexOf = remember(
  (keymap: Keymap): ReadonlyMap<string, KeyBinding> =>
    new Map(keymap.toReversed().map((binding) => [`${binding.context}:${binding.combo}`, binding])),
);

export interface ResolvedBinding {
  readonly binding: KeyBinding;
  /** The cursor move extends the selection. */
  readonly extend: boolean;
}

/** The combo's binding; with Shift also that of a cursor move without it, which then extends the selection. */
export function resolveBinding(
  context: KeyContext,
  combo: string,
  keymap: Keymap = KEYMAP,
): ResolvedBinding | null {
  const index = bindingIndexOf(keymap);
  const own = index.get(`${context}:${combo}`);
  if (own) return { binding: own, extend: false };
  if (!combo.includes("Shift+")) return null;
  const plain = index.get(`${context}:${combo.replace("Shift+", "")}`);
  return plain?.action.kind === "nav" && plain.action.supportsExtend
    ? { binding: plain, extend: true }
    : null;
}
