export { BendEditorDialog } from "./bend-editor-dialog.tsx";
export { WhammyEditorDialog } from "./whammy-editor-dialog.tsx";
