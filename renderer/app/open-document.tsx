import { type ReactNode, useEffect } from "react";
import { useStore } from "zustand";
import { ScoreMenu } from "../actions/index.ts";
import { AudioCommandDial, enterPlayedNotes } from "../audio-input/index.ts";
import type { Region as RegionName } from "../controls/index.ts";
import { BottomPanel, InputPalette, Inspector, LeftPanel, StatusBar, Toolbar } from "../panels/index.ts";
import { Score } from "../score/index.ts";
import { getEngine } from "../sound/index.ts";
import { uiSettingsStore } from "../state/index.ts";
import { ErrorBanner } from "./errors.tsx";

/**
 * What stands in the window while a document is open: the score, and the panels around it. Each of them reads what it
 * shows, so that an edit draws only those that it changes.
 */
export function OpenDocument() {
  const isInspectorOpen = useStore(uiSettingsStore, (state) => state.isInspectorOpen);
  // Notes that are played need a song to stand in. The start screen does without what hears them.
  useEffect(() => enterPlayedNotes(getEngine), []);
  return (
    <>
      <Region name="tools">
        <Toolbar />
        <ErrorBanner />
        <InputPalette />
      </Region>
      <div className="workspace">
        <Region name="tracks">
          <LeftPanel />
        </Region>
        <Score />
        <Region name="inspector">{isInspectorOpen && <Inspector />}</Region>
      </div>
      <Region name="bottom">
        <BottomPanel />
        <StatusBar />
      </Region>
      <AudioCommandDial />
      <ScoreMenu />
    </>
  );
}

/** A part of the window that F6 leads to. It has no box of its own. */
const Region = ({ name, children }: { name: RegionName; children: ReactNode }) => (
  <div className="region" data-region={name}>
    {children}
  </div>
);
