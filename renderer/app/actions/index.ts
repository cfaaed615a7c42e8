export { runAction } from "./run-action.ts";
export { shownSystemBreakScope } from "./system-break-scope.ts";
