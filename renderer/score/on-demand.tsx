import { lazy, Suspense } from "react";
import type { TabsRendererProps } from "./props.ts";

const Loaded = lazy(async () => ({ default: (await import("./tabs-renderer.tsx")).TabsRenderer }));

/** The score view, which is loaded when it is first shown; until then an empty sheet stands in its place. */
export const TabsRenderer = (props: TabsRendererProps) => (
  <Suspense fallback={<div className="score-surface" />}>
    <Loaded {...props} />
  </Suspense>
);
