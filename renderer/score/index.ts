export type { GeometryProbe } from "./props.ts";
export { TabsRenderer } from "./tabs-renderer.tsx";
