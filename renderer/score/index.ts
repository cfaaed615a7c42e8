export { formatBarFillDeltaBadge } from "./bar-fill-badge.ts";
export { TabsRenderer } from "./on-demand.tsx";
export type { GeometryProbe, TabsRendererProps } from "./props.ts";
