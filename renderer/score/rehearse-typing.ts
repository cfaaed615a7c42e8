import { type TabView, tabsOverlayGeometry, whenIdle } from "@quavrelle/view";
import { enterFret, scoreStore } from "../editing/index.ts";
import { playbackStore } from "../state/index.ts";

/**
 * Types frets into the open song with nobody looking, whenever the window has nothing else to do, and throws away what
 * comes of it: song, history and page stay as they are. The browser compiles what it runs, and on a slow computer the
 * user's first digit would else take half as long again. Where the cursor comes to rest, the view then has each digit
 * ready. Gives what ends it.
 */
export function rehearseTyping(view: TabView): () => void {
  let stop = runWhenIdle(rehearsals(view, REHEARSALS));
  const leave = scoreStore.subscribe(() => {
    stop();
    const pause = setTimeout(() => {
      stop = runWhenIdle(rehearsals(view, DIGITS));
    }, PAUSE_MS);
    stop = () => clearTimeout(pause);
  });
  return () => {
    leave();
    stop();
  };
}

function runWhenIdle(steps: Generator<void, void>): () => void {
  // While the song plays, nobody can type, and its cursor must not falter.
  const stop = whenIdle(() => !playbackStore.getState().isPlaying && !steps.next().done);
  return () => {
    stop();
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
/** Of the last rehearsals the drawings are kept: one of these digits most likely comes next. */
const DIGITS = 10;
/** Whoever goes on typing doesn't wait for rehearsals. */
const PAUSE_MS = 2000;

function* rehearsals(view: TabView, count: number): Generator<void, void> {
  try {
    for (let left = count; left > 0; left -= 1) {
      const edited = scoreStore.tryOut(enterFret(left % DIGITS));
      yield;
      // The fret that is there already, or a track without strings.
      if (!edited) continue;
      const { model: song, selection } = edited;
      const document = yield* view.rehearse(song, left <= DIGITS);
      yield;
      tabsOverlayGeometry(document, { song, selection, ...MARKS });
    }
  } catch (error) {
    // The user has lost nothing by it, and is told if the edit itself fails.
    console.warn("[score] typing could not be rehearsed:", error);
  }
}
