export { formatBarFillDeltaBadge } from "./bar-fill-badge.ts";
export { loadScoreView, TabsRenderer } from "./on-demand.tsx";
export type { GeometryProbe, TabsRendererProps } from "./props.ts";
