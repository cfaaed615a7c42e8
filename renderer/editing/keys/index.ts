export type { CursorMove, KeyAction, KeyBinding, KeyContext, Keymap } from "./bindings.ts";
export { comboFromEvent, keyFromCode, normalizeKey } from "./combos.ts";
export { createKeymap, KEYMAP } from "./key-map.ts";
export { KeyboardController } from "./keyboard-controller.tsx";
export { REGIONS, type Region, tabStopsIn } from "./regions.ts";
export { bindingIndexOf, type ResolvedBinding, resolveBinding } from "./resolve-binding.ts";
export { commitFocusedField, isTextContext, observeTyping } from "./text-context.ts";
