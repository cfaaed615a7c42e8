import { getIpcClient, recordUsageOnce, startEditCounting } from "@quavrelle/bridge";
import { runAction } from "../actions/index.ts";
import { audioInputKeys, audioInputStore, takeStore } from "../audio-input/index.ts";
import { comboFromEvent, isComposing, observeTyping } from "../controls/index.ts";
import {
  documentViewStore,
  parsePayload,
  scoreStore,
  scoreViewTracks,
  selectTrack,
} from "../editing/index.ts";
import { askBeforeClosing, openPath, songOnItsWay } from "../files/index.ts";
import { pedalboardKeys, pedalboardStore } from "../sound/index.ts";
import {
  dialogStore,
  type End,
  getTranslator,
  initializeSettingsSync,
  isDialogOpen,
  keptStore,
  observe,
  showError,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";

/**
 * Listens to what the main process asks of the window, and then tells it that the window is ready. In a plain
 * browser there is none: then the window works without files.
 */
export function answerHost(): readonly End[] {
  if (!globalThis.quavrelle) return [];
  const { menu, file, window, app } = globalThis.quavrelle;
  const open = (path: string) => {
    // The editor loads while the file is read.
    void import("./open-document.tsx");
    void openPath(path);
  };
  const ends = [menu.onAction(runAction), file.onOpenPath(open), window.onCloseRequest(askBeforeClosing)];
  app.notifyReady();
  return ends;
}

/** Loads the user's settings and keeps them stored. */
export function keepSettings(): () => void {
  const sync = initializeSettingsSync([
    keptStore(pedalboardStore, pedalboardKeys),
    keptStore(audioInputStore, audioInputKeys),
  ]);
  return () => void sync.then((end) => end());
}

/** Tells the main process what the window is called, and whether it may close without a question. */
export function publishWindowTitle(): readonly End[] {
  let published = "";
  const publish = async () => {
    const { model, dirty: isEdited } = scoreStore.getState();
    const { isTyping, exportCount, isStartScreen } = windowStore.getState();
    // A text that is still being typed is unsaved as well, and so is a take.
    const dirty = isEdited || isTyping || takeStore.getState().take !== null;
    const isBusy = exportCount > 0;
    // The song behind the start screen was named in the language of its time.
    const name = (!isStartScreen && model.title) || getTranslator().t("song.untitled");
    const title = `${name} — Quavrelle`;
    const words = `${dirty} ${isBusy} ${title}`;
    if (words === published) return;
    published = words;
    try {
      await getIpcClient().app.setDirty({ dirty, isBusy, title });
    } catch (error) {
      console.error("[app] failed to update the window title:", error);
    }
  };
  void publish();
  return [
    scoreStore.subscribe((state, previous) => {
      // What was typed for another song is gone, though the field keeps the focus.
      if (state.songInstance !== previous.songInstance) windowStore.setState({ isTyping: false });
      void publish();
    }),
    uiSettingsStore.subscribe(publish),
    takeStore.subscribe(publish),
    observe(windowStore, ({ isStartScreen }) => isStartScreen, publish),
    observe(windowStore, ({ isTyping }) => isTyping, publish),
    observe(windowStore, ({ exportCount }) => exportCount > 0, publish),
    observeTyping((isTyping) => windowStore.setState({ isTyping })),
  ];
}

/**
 * Says so when the window has ended without a last word: the browser gave it up, mostly for want of memory. What was
 * being done is offered beside it.
 */
export function tellOfCrash(): End {
  if (sessionStorage.getItem(ALIVE) !== null) showError(getTranslator().t("app.error.restarted"));
  sessionStorage.setItem(ALIVE, "");
  const leave = () => sessionStorage.removeItem(ALIVE);
  window.addEventListener("pagehide", leave);
  return () => {
    window.removeEventListener("pagehide", leave);
    leave();
  };
}

const ALIVE = "alive";

/** New and Open by their keys, and Play for a song that is on its way. In the editor the score's key map has them. */
export function answerStartScreenKeys(): () => void {
  const listener = (event: KeyboardEvent) => {
    if (!windowStore.getState().isStartScreen || isDialogOpen() || isComposing(event)) return;
    const combo = comboFromEvent(event);
    const song = songOnItsWay();
    const answers: Readonly<Record<string, (() => void) | undefined>> = {
      "Mod+n": () => runAction("file.new"),
      "Mod+o": () => runAction("file.open"),
      Space: song ? () => void song.then(() => runAction("play.playPause")) : undefined,
    };
    const answer = answers[combo];
    if (!answer) return;
    event.preventDefault();
    // A held key does it once.
    if (!event.repeat) answer();
  };
  window.addEventListener("keydown", listener);
  return () => window.removeEventListener("keydown", listener);
}

/** Copied beats travel as text, and would stand as such in a text field: what is pasted there is meant to be read. */
export function keepBeatsOutOfTexts(): () => void {
  const listener = (event: ClipboardEvent) => {
    if (parsePayload(event.clipboardData?.getData("text/plain") ?? "")) event.preventDefault();
  };
  window.addEventListener("paste", listener);
  return () => window.removeEventListener("paste", listener);
}

/**
 * Takes the cursor to the nearest instrument in sight when its own is hidden: what is typed there would change
 * the song unseen. A hidden instrument that the user chooses in the list of tracks keeps the cursor.
 */
export function keepCursorInSight(): readonly End[] {
  const look = () => {
    const { model, selection, songInstance } = scoreStore.getState();
    const { scoreViewMode } = documentViewStore.getState();
    const { trackIndex } = selection.focus;
    const shown = scoreViewTracks(model, scoreViewMode, trackIndex);
    const isInSight = shown.includes(trackIndex);
    return { tracks: model.tracks, songInstance, scoreViewMode, trackIndex, shown, isInSight };
  };
  let last = look();
  const follow = () => {
    const before = last;
    last = look();
    const { tracks, songInstance, scoreViewMode, trackIndex, shown, isInSight } = last;
    const isNewSong = songInstance !== before.songInstance;
    const isShownOtherwise = tracks !== before.tracks || scoreViewMode !== before.scoreViewMode;
    if (isInSight || !(isNewSong || (isShownOtherwise && before.isInSight))) return;
    const distance = (index: number) => Math.abs(index - trackIndex);
    const [nearest] = [...shown].sort((a, b) => distance(a) - distance(b));
    if (nearest !== undefined) selectTrack(nearest);
  };
  return [scoreStore.subscribe(follow), documentViewStore.subscribe(follow)];
}

/** Marks the page while a dialog lies over it: the window then dims the menu bar as well. */
export function tellOfDialogs(): () => void {
  const root = document.documentElement;
  return observe(
    dialogStore,
    ({ standing }) => standing.length > 0,
    (isCovered) => root.toggleAttribute("data-covered", isCovered),
  );
}

/** Counts edits, and that the pedalboard was looked at, where the user allows it. */
export function countUsage(): readonly End[] {
  return [
    // Every one counts, but not before it is seen.
    startEditCounting((listener) =>
      scoreStore.subscribe((state, previous) => void requestIdleCallback(() => listener(state, previous))),
    ),
    observe(
      uiSettingsStore,
      ({ isBottomPanelOpen, bottomPanelTab }) => isBottomPanelOpen && bottomPanelTab === "pedalboard",
      (isShown) => {
        if (isShown)
          recordUsageOnce("feature:pedalboard", { name: "feature.use", props: { feature: "pedalboard" } });
      },
    ),
  ];
}
