import type { AutosaveEntry, RecentFile } from "@quavrelle/bridge";
import type { UnsupportedItem } from "@quavrelle/engrave";
import type { MessageKey } from "@quavrelle/i18n";
import type { BeatAddress, ConversionWarning, CursorPosition } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import type { SequenceVisual } from "@quavrelle/view";
import { detailOf } from "./failures.ts";
import { createPageStore, type PageStore } from "./page-store.ts";
import { getTranslator } from "./translator.ts";

/** The window's own state. What belongs to the song or to the user's settings has stores of its own. */
export interface WindowFields {
  /** The start screen is shown instead of the editor. */
  readonly isStartScreen: boolean;
  /** Stands in the banner until it is dismissed or the next attempt begins. */
  readonly error: string | null;
  /** Null until they have been read. */
  readonly recentFiles: readonly RecentFile[] | null;
  /** Unsaved work of earlier runs; null when there is none, or once the notice was answered. */
  readonly recoveries: readonly AutosaveEntry[] | null;
  /** What a crash left behind of the open file, until the user has said what to do with it. */
  readonly earlierWork: EarlierWork | null;
  /** Unsaved work of earlier runs that is deleted if the user says so again. */
  readonly doomedWork: readonly NamedRecovery[] | null;
  readonly isTelemetryNoticeShown: boolean;
  /** All that the start screen shows is known, so that nothing on it will move. */
  readonly isStartScreenReady: boolean;

  readonly unsaved: UnsavedPrompt | null;
  /** A field beside the score holds a text that isn't in the song yet. */
  readonly isTyping: boolean;
  /** Null while the score's menu is closed. */
  readonly scoreMenuAt: ScoreMenuPlace | null;

  /** The sound file that is on its way, with how much of it is made, 0 to 1; null while there is none. */
  readonly audioExport: { readonly title: string; readonly progress: number } | null;
  /** How many files are being exported. */
  readonly exportCount: number;
  /** The user wants to close the window, which waits for them. */
  readonly isClosing: boolean;

  /** The very list of import warnings that the user has put away. */
  readonly dismissedWarnings: readonly ConversionWarning[] | null;
  readonly unsupported: readonly UnsupportedItem[];
  readonly fretBuffer: string | null;

  /** Why strings and drums stay silent; null while they sound. */
  readonly kernelFault: string | null;
  /** The computer is too slow for the sound, which has gaps. */
  readonly isSoundOverloaded: boolean;
  /** Null while the audio engine doesn't run. */
  readonly latency: LatencyInfo | null;
  /** Null while nothing can play. */
  readonly sequencePort: SequencePort | null;
  /** Null while no score is shown. */
  readonly scoreView: ScoreView | null;
}

const AT_START: WindowFields = {
  isStartScreen: true,
  error: null,
  recentFiles: null,
  recoveries: null,
  earlierWork: null,
  doomedWork: null,
  isTelemetryNoticeShown: false,
  isStartScreenReady: false,
  unsaved: null,
  isTyping: false,
  scoreMenuAt: null,
  audioExport: null,
  exportCount: 0,
  isClosing: false,
  dismissedWarnings: null,
  unsupported: [],
  fretBuffer: null,
  kernelFault: null,
  isSoundOverloaded: false,
  latency: null,
  sequencePort: null,
  scoreView: null,
};

/**
 * What the application's parts share. They read it when they act, not when they are drawn, so that a menu
 * action or an answer that comes late never meets an outdated state.
 */
export const windowStore: PageStore<WindowFields, { reset(): void }> = createPageStore(
  AT_START,
  ({ setState }) => ({ reset: () => setState(AT_START) }),
);

/** Shows the text in the window's banner. */
export const showError = (error: string): void => windowStore.setState({ error });

export const clearError = (): void => windowStore.setState({ error: null });

/** Takes the text out of the banner, unless that says something else by now. */
export function withdrawError(error: string): void {
  if (windowStore.getState().error === error) clearError();
}

/** Logs the failure and shows its message with the error's own words in it. */
export function reportFailure(log: string, key: MessageKey, error: unknown): void {
  console.error(log, error);
  showError(getTranslator().t(key, { detail: detailOf(error) }));
}

interface ScoreMenuPlace {
  /** In window coordinates. */
  readonly x: number;
  readonly y: number;
  /** Where its Paste writes; null where that is the selection, as for all its other commands. */
  readonly pasteAt: CursorPosition | null;
}

/** What the page of music offers to the rest of the window. */
interface ScoreView {
  /** Moves the playback cursor. */
  readonly visual: SequenceVisual;
  scrollToAddress(address: BeatAddress): void;
  /** Whether the whole beat is in view. */
  isInView(address: BeatAddress): boolean;
  /** The system that holds the bar, in window coordinates; null when the bar is not drawn. */
  systemRectForBar(barIndex: number): Rect | null;
}

/** The transport of the open song, as buttons, menus and the instruments see it. */
export interface SequencePort {
  /** Starts where the transport stands, with a bar of clicks first when count-in is on. */
  play(): void;
  pause(): void;
  playPause(): void;
  /** Pauses and returns to the start of the range, or of the song. */
  stop(): void;
  /** False when the song never gets there: then playback stays where it is. */
  seekToAddress(address: BeatAddress): boolean;
  setSpeed(factor: number): void;
  /** The part that is played over and over; null for the whole song once. */
  setRange(range: { readonly start: BeatAddress; readonly end: BeatAddress } | null): void;
  /** Seconds into the performance. */
  position(): number;
  isPlaying(): boolean;
  /** Gives the function that ends the subscription. */
  onStateChange(listener: (isPlaying: boolean) => void): () => void;
}

/** What waits for the answer to "save your changes?". */
export type UnsavedPrompt =
  | { readonly kind: "replace"; readonly replace: () => void }
  | { readonly kind: "closeWindow" }
  | { readonly kind: "closeToWelcome" };

/** Unsaved work that a crash left behind. */
export interface Recovery {
  key: string;
  readonly savedAt: string;
}

/** It is named by its song's title, which is empty when there is none or the work can't be read. */
export interface NamedRecovery extends Readonly<Recovery> {
  readonly title: string;
}

/** Unsaved work of the open file. */
interface EarlierWork {
  readonly recovery: Recovery;
  /** The work's title when the file has another: it may hold another song by now. Null otherwise. */
  readonly otherTitle: string | null;
  /** ISO 8601; null while the file is the version that the work grew from. */
  readonly fileSavedAt: string | null;
}

/** How late a sound is heard, in seconds, and where the time goes. */
export interface LatencyInfo {
  readonly baseLatency: number;
  readonly outputLatency: number;
  readonly engineLatency: number;
}
