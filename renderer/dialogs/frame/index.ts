export { canOpenDialog } from "./can-open-dialog.ts";
export { DialogShell } from "./dialog-shell.tsx";
export * from "./questions.tsx";
