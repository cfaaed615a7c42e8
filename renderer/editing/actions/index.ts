export type { ActionContext } from "./action-context.ts";
export { isActionAvailable } from "./availability.ts";
export {
  type ActionEntry,
  actionCatalog,
  actionLabel,
  actionShortcut,
  entryFor,
  MENU_COMMANDS,
} from "./catalog.ts";
export { CONTEXT_MENU_TREE, type ContextMenuEntry, contextMenuItems } from "./context-menu.ts";
export { ADD_TRACK_PRESETS, NATIVE_EDIT_COMMANDS } from "./dispatch-tables.ts";
export { type ActionLabel, MENU_ACTION_LABELS } from "./labels.ts";
export { isActionOn, type OnStateContext } from "./on-state.ts";
