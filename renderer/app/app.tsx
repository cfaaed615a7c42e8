import { lazy, Suspense, useDeferredValue, useEffect, useState } from "react";
import { useStore } from "zustand";
import { Keyboard } from "../actions/index.ts";
import { startMcpBridge } from "../ai-clients/index.ts";
import { endDoubleClicks, keepFocus, watchButtons } from "../controls/index.ts";
import { closeAfterExports, startAutosave } from "../files/index.ts";
import { keepLiveEdits } from "../sound/index.ts";
import { type End, windowStore } from "../state/index.ts";
import { installDebugHook } from "./debug-hook.ts";
import { repeatInput } from "./early-input.ts";
import { ErrorBanner } from "./errors.tsx";
import { rollSideways, turnPages } from "./scrolling.ts";
import {
  answerHost,
  answerStartScreenKeys,
  countUsage,
  keepBeatsOutOfTexts,
  keepCursorInSight,
  keepSettings,
  publishWindowTitle,
  tellOfCrash,
  tellOfDialogs,
} from "./services.ts";
import { followLoop, followPlayback, playScore, playSound, plugInstrumentIn } from "./sound.ts";
import { StartScreen } from "./start-screen.tsx";

/** The document window: the start screen, or the open document with everything around it. */
export function App() {
  const isStartScreen = useStore(windowStore, (state) => state.isStartScreen);
  // The start screen stays in sight until the editor is loaded.
  const isStartScreenShown = useDeferredValue(isStartScreen);
  useEffect(() => {
    const ends = SERVICES.flatMap((start) => start());
    void repeatInput();
    return () => {
      for (const end of ends.reverse()) end();
    };
  }, []);
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setDrawn, DRAWING_MS, true);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="window">
      {!isStartScreen && <Keyboard />}
      <Suspense fallback={null}>
        {isStartScreenShown ? (
          <>
            <ErrorBanner />
            <StartScreen />
          </>
        ) : (
          <OpenDocument />
        )}
      </Suspense>
      {isDrawn && (
        <Suspense fallback={null}>
          <Dialogs />
        </Suspense>
      )}
    </div>
  );
}

/** What the start screen needs to be drawn and filled, in milliseconds. What isn't needed for that is loaded behind it. */
const DRAWING_MS = 200;

/** Loaded when the window is drawn. What is asked before then shows with it. */
const Dialogs = lazy(async () => ({ default: (await import("./dialogs.tsx")).Dialogs }));

/** Loaded with the first document: the start screen needs none of it. */
const OpenDocument = lazy(async () => ({ default: (await import("./open-document.tsx")).OpenDocument }));

/**
 * Everything that runs beside the drawing, in the order in which it starts. Each gives what ends it. The main
 * process hears that the window is ready when all of it stands.
 */
const SERVICES: readonly (() => End | readonly End[])[] = [
  endDoubleClicks,
  followPlayback,
  followLoop,
  keepCursorInSight,
  publishWindowTitle,
  keepSettings,
  playSound,
  plugInstrumentIn,
  playScore,
  keepLiveEdits,
  startAutosave,
  closeAfterExports,
  countUsage,
  installDebugHook,
  answerStartScreenKeys,
  keepBeatsOutOfTexts,
  keepFocus,
  rollSideways,
  turnPages,
  tellOfDialogs,
  watchButtons,
  startMcpBridge,
  tellOfCrash,
  answerHost,
];
