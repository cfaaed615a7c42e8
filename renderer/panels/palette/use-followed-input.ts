import type { EditState } from "@quavrelle/model";
import { useEffect } from "react";
import { useStore } from "zustand";
import { inputDotsForSelection, inputDurationForSelection } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";

/** The value of the next note. It takes over that of the note under the cursor and keeps it on rests. */
export function useFollowedInput({ model, selection }: EditState) {
  const duration = useStore(uiSettingsStore, (state) => state.inputDuration);
  const dots = useStore(uiSettingsStore, (state) => state.inputDots);
  const followedDuration = inputDurationForSelection(model, selection, duration);
  const followedDots = inputDotsForSelection(model, selection, dots);
  useEffect(() => {
    if (followedDuration !== duration) uiSettingsStore.setInputDuration(followedDuration);
    if (followedDots !== dots) uiSettingsStore.setInputDots(followedDots);
  }, [followedDuration, duration, followedDots, dots]);
  return duration;
}
