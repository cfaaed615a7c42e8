import { lazy, Suspense, useDeferredValue, useEffect } from "react";
import { useStore } from "zustand";
import { Keyboard } from "../actions/index.ts";
import { startMcpBridge } from "../ai-clients/index.ts";
import { IconClose, IconError, ToolButton } from "../controls/index.ts";
import { followNoteLength } from "../editing/index.ts";
import { startAutosave } from "../files/index.ts";
import { keepLiveBoards } from "../sound/index.ts";
import { clearError, type End, useT, windowStore } from "../state/index.ts";
import { installDebugHook } from "./debug-hook.ts";
import { Dialogs } from "./dialogs.tsx";
import {
  answerHost,
  answerStartScreenKeys,
  countUsage,
  fillStartScreen,
  keepCursorInSight,
  keepSettings,
  publishWindowTitle,
  rollSideways,
} from "./services.ts";
import { followLoop, followPlayback, playScore, playSound, plugInstrumentIn } from "./sound.ts";
import { StartScreen } from "./start-screen.tsx";

export function ErrorBanner() {
  const { t } = useT();
  const detail = useStore(windowStore, (state) => state.error);
  if (detail === null) return null;
  return (
    <div className="banner is-error" role="alert">
      <IconError />
      <span>{t("app.error.banner", { detail })}</span>
      <ToolButton label={t("common.close")} onClick={clearError}>
        <IconClose />
      </ToolButton>
    </div>
  );
}

/** Loaded with the first document: the start screen needs none of it. */
const OpenDocument = lazy(async () => ({ default: (await import("./open-document.tsx")).OpenDocument }));

/** The whole window: the start screen, or the open document with everything around it. */
function EditorWindow() {
  const isStartScreen = useStore(windowStore, (state) => state.isStartScreen);
  // The start screen stays in sight until the editor is loaded.
  const isStartScreenShown = useDeferredValue(isStartScreen);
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
      <Dialogs />
    </div>
  );
}

/**
 * Everything that runs beside the drawing, in the order in which it starts. Each gives what ends it. The main
 * process hears that the window is ready when all of it stands.
 */
const SERVICES: readonly (() => End | readonly End[])[] = [
  followPlayback,
  followLoop,
  followNoteLength,
  keepCursorInSight,
  publishWindowTitle,
  keepSettings,
  playSound,
  plugInstrumentIn,
  playScore,
  keepLiveBoards,
  startAutosave,
  countUsage,
  fillStartScreen,
  installDebugHook,
  answerStartScreenKeys,
  rollSideways,
  startMcpBridge,
  answerHost,
];

/** The document window. */
export function App() {
  useEffect(() => {
    const ends = SERVICES.flatMap((start) => start());
    return () => {
      for (const end of ends.reverse()) end();
    };
  }, []);
  return <EditorWindow />;
}
