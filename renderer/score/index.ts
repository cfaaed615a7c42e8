export { loadScoreView, TabsRenderer } from "./on-demand.tsx";
export type { GeometryProbe } from "./props.ts";
