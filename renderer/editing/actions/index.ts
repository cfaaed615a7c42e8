export type { ActionContext } from "./action-context.ts";
export { MENU_COMMANDS } from "./catalog.ts";
export { CONTEXT_MENU_TREE, contextMenuItems } from "./context-menu.ts";
export { ADD_TRACK_PRESETS, NATIVE_EDIT_COMMANDS } from "./dispatch-tables.ts";
export { isActionOn } from "./on-state.ts";
