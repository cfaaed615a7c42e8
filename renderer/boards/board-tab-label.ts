import type { MessageKey } from "@quavrelle/i18n";
import { type TrackKind, type TrackModel, trackKind } from "@quavrelle/model";

const LABEL_KEYS: Readonly<Record<TrackKind, MessageKey>> = {
  strings: "panel.bottom.tab.fretboard",
  percussion: "panel.bottom.tab.drumPads",
  pitched: "panel.bottom.tab.keyboard",
};

/** What the tab of the instrument board is called for the track under the cursor. */
export const boardTabLabelKey = (track: TrackModel | undefined): MessageKey =>
  LABEL_KEYS[track ? trackKind(track) : "strings"];
