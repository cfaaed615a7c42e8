export { runAppAction, shownSystemBreakScope } from "./app-actions.ts";
export { runMenuAction } from "./menu-actions.ts";
