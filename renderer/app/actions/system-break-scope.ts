import { type SystemBreakScope, systemBreakScope } from "@quavrelle/model";
import { scoreStore, shownTracks } from "../../editing/index.ts";

/** Whose system breaks the score view shows, and changes. */
export const shownSystemBreakScope = (): SystemBreakScope =>
  systemBreakScope(scoreStore.getState().model, shownTracks());
