/*
 * Draws the side panel with its three tabs and answers requests to put the keyboard focus into a
 * certain field. Song and selection come from `scoreStore`, so the panel follows the cursor; only
 * the chosen tab is local state. A request first forces the selection tab, then an effect finds
 * the row, focuses its input and clears the request.
 */
import { isStringsTrack, trackKind } from "@quavrelle/model";
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { EntryPlace, PanelTabs } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { uiSettingsStore } from "../settings/index.ts";
import { Caption } from "./caption.tsx";
import type { Translate } from "./options.tsx";
import { type SelectionActions, SelectionTab } from "./selection-tab.tsx";
import { SongTab } from "./song-tab.tsx";
import { TrackTab } from "./track/track-tab.tsx";
import { useKeptFocus } from "./use-kept-focus.ts";

/**
 * The ids also end the message keys of the tab labels and index `places`, so a new tab needs an
 * entry in both.
 */
const TABS = ["sel", "track", "song"] as const;
type InspectorTab = (typeof TABS)[number];

const inspectorTabs = (t: Translate) => TABS.map((id) => ({ id, label: t(`inspector.tab.${id}`) }));

/** Should be the very same functions at every drawing. */
interface InspectorProps extends SelectionActions {
  onOpenTuning: () => void;
}

/** Everything about what is under the cursor, its track and the song. Each change is an edit of the song. */
export function Inspector({ onOpenTuning, ...actions }: InspectorProps) {
  const { t } = useT();
  const { model, selection, documentInstance } = useStore(scoreStore);
  const request = useStore(uiSettingsStore, (state) => state.inspectorFocusRequest);
  const [tab, setTab] = useState<InspectorTab>("sel");
  const frame = useRef<HTMLElement>(null);
  const keepingFocus = useKeptFocus();
  // Set while rendering, so React renders again with the selection tab before effects run, and the
  // wanted row can be in the document by then. The check of `tab` stops this from repeating.
  if (request && tab !== "sel") setTab("sel");

  useEffect(() => {
    if (!request) return;
    // Searched inside this panel only. A missing row or input is passed over, and the request is
    // cleared all the same.
    const row = frame.current?.querySelector(`[data-inspector-field="${request.field}"]`);
    const input = row?.querySelector("input");
    input?.focus();
    input?.select();
    // Clearing lets the same field be requested again and frees the tabs, which a pending request
    // holds on the selection. The effect then runs once more with no request and returns.
    uiSettingsStore.clearInspectorFocusRequest();
  }, [request]);

  // The track can be missing at this index, which the tabs below check for. The place given to
  // `EntryPlace` changes with the cursor on the selection tab, but on the track tab only with the
  // track or document.
  const { trackIndex } = selection.focus;
  const track = model.tracks[trackIndex];
  /** What the fields of each tab write to. */
  const places = {
    sel: JSON.stringify(selection.focus),
    track: String(trackIndex),
    song: "",
  };
  return (
    <aside ref={frame} className="inspector" aria-label={t("inspector.a11y")} {...keepingFocus}>
      <PanelTabs
        tabs={inspectorTabs(t)}
        value={tab}
        onChange={setTab}
        ariaLabel={t("inspector.a11y")}
        variant="segmented"
      />
      <EntryPlace value={`${documentInstance} ${places[tab]}`}>
        {tab === "sel" && (
          <Caption
            model={model}
            selection={selection}
            hasStrings={track !== undefined && isStringsTrack(track)}
          />
        )}
        <div key={tab} className={tab === "song" ? "scroll" : "scroll is-long"}>
          {tab === "sel" && (
            <SelectionTab model={model} selection={selection} request={request} {...actions} />
          )}
          {tab === "track" && track && (
            <TrackTab
              trackIndex={trackIndex}
              track={track}
              kind={trackKind(track)}
              onOpenTuning={onOpenTuning}
            />
          )}
          {tab === "track" && !track && <p className="panel-note">{t("inspector.empty.track")}</p>}
          {tab === "song" && <SongTab model={model} />}
        </div>
      </EntryPlace>
    </aside>
  );
}
