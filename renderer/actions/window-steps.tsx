import {
  type BeatAddress,
  clampPosition,
  collapseTo,
  type SongModel,
  scanBarFill,
  type TrackPresetId,
  type VoiceAddress,
} from "@quavrelle/model";
import { useStore } from "zustand";
import { ConfirmDialog } from "../controls/index.ts";
import { addTrack, removeTrack, scoreStore } from "../editing/index.ts";
import {
  type BottomPanelTab,
  closeDialog,
  type DialogProps,
  getTranslator,
  openDialog,
  TRACK_PRESET_LABEL_KEYS,
  trackLabel,
  type UiSettingsFields,
  uiSettingsStore,
  useT,
  type WindowFields,
  windowStore,
} from "../state/index.ts";

/*
 * Starting and stopping, from menus and keys.
 */

export const playPause = (): void => windowStore.getState().sequencePort?.playPause();

export function playFromStart(): void {
  const { sequencePort } = windowStore.getState();
  sequencePort?.stop();
  sequencePort?.play();
}

export function playFromCursor(): void {
  const { sequencePort } = windowStore.getState();
  sequencePort?.seekToAddress(scoreStore.getState().selection.focus);
  sequencePort?.play();
}

/** Puts the cursor on the beat, or the nearest one there is, and brings it into view. */
export function jumpToAddress({ trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress): void {
  const { model, selection } = scoreStore.getState();
  const { string } = selection.focus;
  const position = clampPosition(model, { trackIndex, barIndex, voiceIndex, beatIndex, string });
  scoreStore.setSelection(collapseTo(position));
  windowStore.getState().scoreView?.scrollToAddress(position);
}

export const jumpToBar = ({ trackIndex, barIndex, voiceIndex }: VoiceAddress): void =>
  jumpToAddress({ trackIndex, barIndex, voiceIndex, beatIndex: 0 });

/** Adds a track of this kind, named in the user's language. */
export const addPresetTrack = (preset: TrackPresetId): boolean =>
  scoreStore.apply(addTrack(preset, getTranslator().t(TRACK_PRESET_LABEL_KEYS[preset])));

/** Asks whether to delete the track. A song keeps its last one. */
export function askToDeleteTrack(trackIndex: number): void {
  const { tracks } = scoreStore.getState().model;
  const track = tracks[trackIndex];
  if (!track || tracks.length < 2) return;
  openDialog("deleteTrack", { track, name: trackLabel(getTranslator(), track, trackIndex) });
}

/** The question; yes deletes the track wherever it stands by then. */
export function DeleteTrackDialog({ track, name }: DialogProps["deleteTrack"]) {
  const { t } = useT();
  const deleteTrack = () => {
    closeDialog();
    const trackIndex = scoreStore.getState().model.tracks.indexOf(track);
    if (trackIndex >= 0) scoreStore.apply(removeTrack(trackIndex));
  };
  return (
    <ConfirmDialog
      title={t("app.confirm.deleteTrack.title")}
      message={t("app.confirm.deleteTrack.message", { name })}
      confirmLabel={t("common.delete")}
      danger
      onConfirm={deleteTrack}
      onCancel={closeDialog}
    />
  );
}

const order = (a: VoiceAddress, b: VoiceAddress): number =>
  a.trackIndex - b.trackIndex || a.barIndex - b.barIndex || a.voiceIndex - b.voiceIndex;

const startOf = (voice: VoiceAddress | undefined): BeatAddress | null =>
  voice
    ? { trackIndex: voice.trackIndex, barIndex: voice.barIndex, voiceIndex: voice.voiceIndex, beatIndex: 0 }
    : null;

/** The next voice that is shorter or longer than its bar, from the start again after the last; null without any. */
export function nextBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  return startOf(issues.find((issue) => order(issue, focus) > 0) ?? issues[0]);
}

/** The one before, from the end again before the first. */
export function prevBarFillIssue(song: SongModel, focus: VoiceAddress): BeatAddress | null {
  const issues = scanBarFill(song);
  return startOf(issues.findLast((issue) => order(issue, focus) < 0) ?? issues.at(-1));
}

type Warnings = WindowFields["dismissedWarnings"];

/** The panel as it stands: import warnings that nobody has put away yet hold it open. */
export function bottomPanelState(
  { isBottomPanelOpen, bottomPanelTab }: Pick<UiSettingsFields, "isBottomPanelOpen" | "bottomPanelTab">,
  importWarnings: NonNullable<Warnings>,
  dismissedWarnings: Warnings,
): { readonly isOpen: boolean; readonly tab: BottomPanelTab } {
  const isForced = importWarnings.length > 0 && importWarnings !== dismissedWarnings;
  return isForced ? { isOpen: true, tab: "warnings" } : { isOpen: isBottomPanelOpen, tab: bottomPanelTab };
}

const dismissWarnings = (): void =>
  windowStore.setState({ dismissedWarnings: scoreStore.getState().importWarnings });

export function closeBottomPanel(): void {
  uiSettingsStore.closeBottomPanel();
  dismissWarnings();
}

export function chooseBottomPanelTab(tab: BottomPanelTab): void {
  if (tab !== "warnings") dismissWarnings();
  uiSettingsStore.openBottomPanel(tab);
}

export function toggleBottomPanel(): void {
  const { importWarnings } = scoreStore.getState();
  const { dismissedWarnings } = windowStore.getState();
  if (bottomPanelState(uiSettingsStore.getState(), importWarnings, dismissedWarnings).isOpen)
    closeBottomPanel();
  else uiSettingsStore.toggleBottomPanel();
}

/** `bottomPanelState` of this moment, for components. */
export function useBottomPanelState(): ReturnType<typeof bottomPanelState> {
  const isBottomPanelOpen = useStore(uiSettingsStore, (state) => state.isBottomPanelOpen);
  const bottomPanelTab = useStore(uiSettingsStore, (state) => state.bottomPanelTab);
  const importWarnings = useStore(scoreStore, (state) => state.importWarnings);
  const dismissedWarnings = useStore(windowStore, (state) => state.dismissedWarnings);
  return bottomPanelState({ isBottomPanelOpen, bottomPanelTab }, importWarnings, dismissedWarnings);
}
