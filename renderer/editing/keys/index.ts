export type { KeyAction, KeyBinding, KeyContext, Keymap } from "./bindings.ts";
export { comboFromEvent, formatCombo } from "./combos.ts";
export { createKeymap, KEYMAP } from "./key-map.ts";
export { KeyboardController } from "./keyboard-controller.tsx";
export { NOTE_VALUE_ACTIONS } from "./note-values.ts";
export { isApplePlatform, runtimePlatform } from "./platform.ts";
export { type ResolvedBinding, resolveBinding } from "./resolve-binding.ts";
export { isTextContext } from "./text-context.ts";
