import { useEffect } from "react";
import { connectDialogs } from "../dialogs/frame/index.ts";
import { followNoteLength } from "../editing/index.ts";
import { keepLiveBoards } from "../pedalboard/index.ts";
import { installDebugHook } from "./automation/index.ts";
import { DIALOGS } from "./dialogs.tsx";
import { EditorWindow } from "./layout/index.ts";
import {
  answerAiClients,
  answerHost,
  answerStartScreenKeys,
  countUsage,
  fillStartScreen,
  followLoop,
  followPlayback,
  keepCursorInSight,
  keepSettings,
  keepUnsavedWork,
  playScore,
  playSound,
  plugInstrumentIn,
  publishWindowTitle,
  rollSideways,
} from "./services/index.ts";
import type { End } from "./services/observe.ts";

connectDialogs(DIALOGS);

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
  keepUnsavedWork,
  countUsage,
  fillStartScreen,
  installDebugHook,
  answerStartScreenKeys,
  rollSideways,
  answerAiClients,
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
