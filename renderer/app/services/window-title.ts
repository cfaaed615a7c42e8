import { getIpcClient } from "@quavrelle/bridge";
import { observeTyping, scoreStore } from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";

/** Tells the main process what the window is called, and whether it may close without a question. */
export function publishWindowTitle(): () => void {
  let published = "";
  let isTyping = false;
  const publish = async () => {
    const { model, dirty: isEdited } = scoreStore.getState();
    // A text that is still being typed is unsaved as well.
    const dirty = isEdited || isTyping;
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
  const ends = [
    scoreStore.subscribe(publish),
    uiSettingsStore.subscribe(publish),
    observeTyping((isTypingNow) => {
      isTyping = isTypingNow;
      void publish();
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}
