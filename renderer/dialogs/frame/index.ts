export { DialogShell } from "./dialog-shell.tsx";
export * from "./dialog-store.ts";
export * from "./questions.tsx";
