export { App } from "./app.tsx";
export { windowStore } from "./window-store.ts";
