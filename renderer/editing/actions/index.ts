export type { ActionContext } from "./action-context.ts";
export { isActionAvailable } from "./availability.ts";
export { MENU_COMMANDS } from "./commands.ts";
export { CONTEXT_MENU_TREE, type ContextMenuEntry, contextMenuItems } from "./context-menu.ts";
export { ADD_TRACK_PRESETS, NATIVE_EDIT_COMMANDS } from "./dispatch-tables.ts";
export { isActionOn, type OnStateContext } from "./on-state.ts";
