import type { EditState, ScoreViewMode, SystemBreakScope } from "@quavrelle/model";

/** What decides whether an action is available, and whether it is on. */
export interface ActionContext extends EditState {
  readonly isPlaying: boolean;
  readonly isLoopEnabled: boolean;
  readonly scoreViewMode: ScoreViewMode;
  /** That of the shown tracks. */
  readonly systemBreakScope: SystemBreakScope;
}
