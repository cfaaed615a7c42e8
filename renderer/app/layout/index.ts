export { EditorWindow } from "./editor-window.tsx";
