import { useStore } from "zustand";
import { windowStore } from "../window-store.ts";
import { Dialogs } from "./dialogs.tsx";
import { ErrorBanner } from "./error-banner.tsx";
import { ScoreMenu } from "./score-menu.tsx";
import { StartScreen } from "./start-screen.tsx";
import { Toolbar } from "./toolbar.tsx";
import { Workspace } from "./workspace.tsx";

/** The whole window: the start screen, or the open document with everything around it. */
export function EditorWindow() {
  const isStartScreen = useStore(windowStore, (state) => state.isStartScreen);
  return (
    <div className="window">
      {!isStartScreen && <Toolbar />}
      <ErrorBanner />
      {isStartScreen ? <StartScreen /> : <Workspace />}
      <Dialogs />
      <ScoreMenu />
    </div>
  );
}
