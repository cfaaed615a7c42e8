import { type TabView, tabsOverlayGeometry } from "@quavrelle/view";
import { enterFret, scoreStore } from "../editing/index.ts";
import { playbackStore } from "../state/index.ts";

/**
 * Types frets into the open song with nobody looking, whenever the window has nothing else to do, and throws away what
 * comes of it: song, history and page stay as they are. The browser compiles what it runs, and on a slow computer the
 * user's first digit would else take half as long again. Gives what calls it off; the first edit and playback do so, too.
 */
export function rehearseTyping(view: TabView): () => void {
  const { model } = scoreStore.getState();
  const steps = rehearsal(view);
  const goOn = () => {
    // While the song plays, nobody can type, and its cursor must not falter.
    if (scoreStore.getState().model !== model || playbackStore.getState().isPlaying) steps.return();
    else if (!steps.next().done) pending = requestIdleCallback(goOn);
  };
  let pending = requestIdleCallback(goOn);
  return () => {
    cancelIdleCallback(pending);
    steps.return();
  };
}

/** Those that the user may have turned off are laid, too. */
const MARKS = {
  showBarFillMarks: true,
  showSystemBreakMarks: true,
  area: { x: 0, y: 0, width: 1000, height: 1000 },
  describeDelta: String,
};

/** What runs often is compiled better: after this many, the first digits take hardly longer than those behind them. */
const REHEARSALS = 20;
/** Of the last rehearsals the drawings are kept: one of these digits most likely comes first. */
const DIGITS = 10;

/** A step at a time, so that a key waits for one of them at most. */
function* rehearsal(view: TabView): Generator<void, void> {
  try {
    for (let count = 0; count < REHEARSALS; count += 1) {
      const edited = scoreStore.tryOut(enterFret(count % DIGITS));
      yield;
      if (!edited) return;
      const { model: song, selection } = edited;
      const document = yield* view.rehearse(song, count >= REHEARSALS - DIGITS);
      yield;
      tabsOverlayGeometry(document, { song, selection, ...MARKS });
    }
  } catch (error) {
    // The user has lost nothing by it, and is told if the edit itself fails.
    console.warn("[score] typing could not be rehearsed:", error);
  }
}
