export type { CursorMove, KeyAction, KeyBinding, KeyContext, Keymap } from "./bindings.ts";
export { comboFromEvent, formatCombo, keyFromCode, normalizeKey } from "./combos.ts";
export { barIssueCombo, createKeymap, KEYMAP } from "./key-map.ts";
export { KeyboardController } from "./keyboard-controller.tsx";
export { NOTE_VALUE_ACTIONS } from "./note-values.ts";
export { isApplePlatform, runtimePlatform } from "./platform.ts";
export { bindingIndexOf, type ResolvedBinding, resolveBinding } from "./resolve-binding.ts";
export { isTextContext } from "./text-context.ts";
