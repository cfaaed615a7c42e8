/*
 * Attaches the player to the open document and publishes its port in the window store, where
 * others find it. A change of the score's visual, or a return to the start screen, detaches the
 * old player before another is attached. The player's code is loaded on demand, so attaching ends
 * later than it begins and may be called off in between.
 */
import type { SequenceVisual } from "@quavrelle/view";
import { isVideoRenderEnabled } from "../../audio-input/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { detailOf } from "../../i18n/index.ts";
import { getEngine } from "../engine.ts";
import { showError } from "../errors.ts";
import { windowStore } from "../window-store.ts";
import { type End, observe } from "./observe.ts";

/** Makes the open document playable, with the cursor of the score that is on show. */
export function playScore(): readonly End[] {
  let detach: End | undefined;
  const follow = (visual: SequenceVisual | null | undefined) => {
    detach?.();
    // Undefined means the start screen, where nothing is attached; null means a document without a
    // visual, which still gets a player.
    detach = visual === undefined ? undefined : attach(visual);
  };
  return [
    observe(
      windowStore,
      ({ isStartScreen, scoreVisual }) => (isStartScreen ? undefined : scoreVisual),
      follow,
    ),
    () => detach?.(),
  ];
}

/** The player comes with the first document, not with the window. */
function attach(visual: SequenceVisual | null): () => void {
  // The import can finish after the caller has already detached. Without this flag a bridge would
  // then be set up that nobody ends.
  let isOver = false;
  let detach = () => {};
  const start = async () => {
    const { attachSequenceBridge, createSequenceSoundingFeed } = await import("../../playback/index.ts");
    if (isOver) return;
    const bridge = attachSequenceBridge({
      // Song and switches are handed over as functions, so the bridge can ask for their present
      // values.
      getSong: () => scoreStore.getState().model,
      getEngine: soundingEngine,
      isCountInEnabled: () => playbackStore.getState().isCountInOn,
      isMetronomeEnabled: () => playbackStore.getState().isMetronomeOn,
      visual,
      soundingFeed: createSequenceSoundingFeed(),
      onFailure: (error) => {
        console.error("[sequence] the song can't be played:", error);
        showError(detailOf(error));
      },
    });
    const leaveDocuments = observe(
      scoreStore,
      ({ documentInstance }) => documentInstance,
      () => {
        // The observer also fires at once, so the first document is prepared like later ones, when
        // the browser is idle.
        if (visual) requestIdleCallback(bridge.prepare);
      },
    );
    detach = () => {
      leaveDocuments();
      bridge.detach();
    };
    // The port is published once detach can undo everything.
    windowStore.setState({ sequencePort: bridge.port });
  };
  start().catch((error) => console.error("[sequence] could not attach the sequence bridge:", error));
  return () => {
    isOver = true;
    detach();
    windowStore.setState({ sequencePort: null });
  };
}

/** Null while the audio device is not there, and while a script renders a video. */
function soundingEngine() {
  // An engine whose context is suspended counts as none.
  const engine = getEngine();
  return !isVideoRenderEnabled() && engine.audioContext()?.state === "running" ? engine : null;
}
