export { CloseButton } from "./close-button.tsx";
export { DialogShell } from "./dialog-shell.tsx";
export * from "./dialog-store.ts";
export { EditButtons } from "./edit-buttons.tsx";
export { Edited, type FinishEdit } from "./edited.tsx";
export * from "./questions.tsx";
export { Setting } from "./setting.tsx";
export { useBusy } from "./use-busy.ts";
