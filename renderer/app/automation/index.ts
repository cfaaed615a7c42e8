export { installDebugHook } from "./debug-hook.ts";
export * from "./video-render.ts";
