import { lazy, Suspense } from "react";
import type { TabsRendererProps } from "./props.ts";

/** Fetches the score view ahead of its first showing. */
export const loadScoreView = () => import("./tabs-renderer.tsx");

const Loaded = lazy(async () => ({ default: (await loadScoreView()).TabsRenderer }));

/** The score view, which is loaded when it is first shown; until then an empty sheet stands in its place. */
export const TabsRenderer = (props: TabsRendererProps) => (
  <Suspense fallback={<div className="score-surface" />}>
    <Loaded {...props} />
  </Suspense>
);
