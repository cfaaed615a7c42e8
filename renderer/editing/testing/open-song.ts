import { type CursorPosition, collapseTo, type SongModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach } from "vitest";
import { playbackStore, uiSettingsStore } from "../../state/index.ts";
import { scoreStore } from "../score-store.ts";

/** Each test of the file starts with the stores as the program does. */
export const startAfresh = () =>
  beforeEach(() => {
    scoreStore.setState(scoreStore.getInitialState(), true);
    playbackStore.setState(playbackStore.getInitialState(), true);
    uiSettingsStore.setState(uiSettingsStore.getInitialState(), true);
  });

/** Opens a song, written as the model's tests write it. The cursor is on its first beat, or where the user has put it. */
export function open(text: string | SongModel, at?: Partial<CursorPosition>): void {
  scoreStore.replaceDocument(typeof text === "string" ? song(text) : text);
  if (!at) return;
  const start = { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0, string: 1 };
  scoreStore.setSelection(collapseTo({ ...start, ...at }));
}
