import { getIpcClient } from "@quavrelle/bridge";
import { takeStore } from "../../audio-input/index.ts";
import { observeTyping, scoreStore } from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import type { End } from "./observe.ts";

/** Tells the main process what the window is called, and whether it may close without a question. */
export function publishWindowTitle(): readonly End[] {
  let published = "";
  let isTyping = false;
  const publish = async () => {
    const { model, dirty: isEdited } = scoreStore.getState();
    // A text that is still being typed is unsaved as well, and so is a take.
    const dirty = isEdited || isTyping || takeStore.getState().take !== null;
    const title = `${model.title || getTranslator().t("song.untitled")} — Quavrelle`;
    const words = `${dirty} ${title}`;
    if (words === published) return;
    published = words;
    try {
      await getIpcClient().app.setDirty({ dirty, title });
    } catch (error) {
      console.error("[app] failed to update the window title:", error);
    }
  };
  void publish();
  return [
    scoreStore.subscribe(publish),
    uiSettingsStore.subscribe(publish),
    takeStore.subscribe(publish),
    observeTyping((isTypingNow) => {
      isTyping = isTypingNow;
      void publish();
    }),
  ];
}
