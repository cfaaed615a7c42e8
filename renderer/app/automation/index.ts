export { installDebugHook } from "./debug-hook.ts";
