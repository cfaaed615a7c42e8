export { formatCombo } from "./combos.ts";
export { createKeymap, KEYMAP } from "./key-map.ts";
export { KeyboardController } from "./keyboard-controller.tsx";
export { NOTE_VALUE_ACTIONS } from "./note-values.ts";
export { isTextContext } from "./text-context.ts";
