export { canOpenDialog } from "./can-open-dialog.ts";
export { DialogShell, type DialogShellProps } from "./dialog-shell.tsx";
export * from "./questions.tsx";
