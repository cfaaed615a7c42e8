import { lazy, Suspense, useDeferredValue } from "react";
import { useStore } from "zustand";
import { windowStore } from "../window-store.ts";
import { Dialogs } from "./dialogs.tsx";
import { ErrorBanner } from "./error-banner.tsx";
import { Keyboard } from "./keyboard.tsx";
import { StartScreen } from "./start-screen.tsx";

/** Loaded with the first document: the start screen needs none of it. */
const OpenDocument = lazy(async () => ({ default: (await import("./open-document.tsx")).OpenDocument }));

/** The whole window: the start screen, or the open document with everything around it. */
export function EditorWindow() {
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
