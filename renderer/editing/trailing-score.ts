import { createStore } from "zustand/vanilla";
import { scoreStore } from "./score-store.ts";

/**
 * The open song for panels around the music, for what screen readers say of it, and for the sound engine. It is the score
 * store's, but after a key that writes or moves in the music, and after pasting, the page shows the music first, and they
 * follow in the next moment.
 */
export const trailingScore = createStore(() => scoreStore.getState());

let isTyping = false;
/** The picture after which the panels follow. */
let awaited: number | null = null;

scoreStore.subscribe(() => {
  // A hidden window shows no next picture.
  if (isTyping && !document.hidden) awaited ??= requestAnimationFrame(() => setTimeout(catchUpWithScore));
  else catchUpWithScore();
});

/** Runs what a key asks of the music. */
export function typeInScore(run: () => unknown): unknown {
  isTyping = true;
  try {
    return run();
  } finally {
    isTyping = false;
  }
}

/** To be called before anybody uses a panel, whose controls go on from what they show, and before the song is played. */
export function catchUpWithScore(): void {
  if (awaited !== null) cancelAnimationFrame(awaited);
  awaited = null;
  if (trailingScore.getState() !== scoreStore.getState()) trailingScore.setState(scoreStore.getState(), true);
}
