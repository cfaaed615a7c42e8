import type { MessageKey, Translator } from "@quavrelle/i18n";
import { clamp } from "@quavrelle/model";
import { createPageStore, type PageStore } from "../../state/index.ts";
import type { AudioCommandAction, AudioCommandTrigger, DialItem, DialLayer } from "./layout.ts";

/** The dial on which open strings run commands, while it is open. */
export interface AudioDial {
  readonly openedAt: number;
  readonly layer: DialLayer;
  readonly phase: AudioDialPhase;
  /** When it closes by itself. */
  readonly deadline: number;
  /** The last note. */
  readonly heard: { readonly midi: number; readonly string: number | null } | null;
}

/** What the dial is doing. Times are milliseconds on the page's clock. */
type AudioDialPhase =
  | { readonly kind: "open" }
  /** An open string is being heard; its item runs when `progress` has come to 1. */
  | { readonly kind: "listening"; readonly string: number; readonly progress: number }
  /** What was heard is no open string. */
  | { readonly kind: "unknown"; readonly until: number }
  /** An item has run, and the dial is about to close. */
  | { readonly kind: "fired"; readonly string: number; readonly item: DialItem; readonly until: number };

/** The note that the dial hears just now. */
interface DialPendingNote {
  readonly midi: number;
  readonly string: number | null;
  readonly progress: number;
}

interface AudioDialFields {
  /** Null while it is closed. */
  readonly dial: AudioDial | null;
}

/** Times are milliseconds on the page's clock. All but `open` do nothing while the dial is closed. */
interface AudioDialActions {
  open(now: number): void;
  close(): void;
  setPending(pending: DialPendingNote | null): void;
  /** Shows that the note is no choice. */
  markUnknown(midi: number, now: number): void;
  /** Opens the choice of note values. */
  openDurations(now: number): void;
  /** Shows what was chosen, and closes soon. */
  fire(string: number, item: DialItem, now: number): void;
  /** Closes what is over. */
  tick(now: number): void;
}

/** The open dial, if there is one. Not kept between sessions. */
export const audioDialStore: PageStore<AudioDialFields, AudioDialActions> = createPageStore(
  { dial: null } as AudioDialFields,
  ({ getState, setState }) => {
    const change = (next: (dial: AudioDial) => AudioDial | null) => {
      const { dial } = getState();
      const changed = dial && next(dial);
      if (changed !== dial) setState({ dial: changed });
    };
    return {
      open: (now) => setState({ dial: openAudioDial(now) }),
      close: () => change(() => null),
      setPending: (pending) => change((dial) => audioDialWithPending(dial, pending)),
      markUnknown: (midi, now) => change((dial) => audioDialWithUnknown(dial, midi, now)),
      openDurations: (now) => change((dial) => audioDialWithDurations(dial, now)),
      fire: (string, item, now) => change((dial) => audioDialFired(dial, string, item, now)),
      tick: (now) => change((dial) => advanceAudioDial(dial, now)),
    };
  },
);

/** How long it stays open when nothing is chosen. */
export const AUDIO_DIAL_SECONDS = 5;
const FIRED_MS = 500;
const UNKNOWN_MS = 1500;

const OPEN: AudioDialPhase = { kind: "open" };

export const openAudioDial = (now: number): AudioDial => ({
  openedAt: now,
  layer: "root",
  phase: OPEN,
  deadline: now + 1000 * AUDIO_DIAL_SECONDS,
  heard: null,
});

/** The same dial with the choice of note values, and with as much time as at first. */
const audioDialWithDurations = ({ openedAt }: AudioDial, now: number): AudioDial => ({
  ...openAudioDial(now),
  openedAt,
  layer: "duration",
});

/** Whether a played string still chooses something. */
export const isAudioDialAccepting = (dial: AudioDial | null): dial is AudioDial =>
  dial !== null && dial.phase.kind !== "fired";

function audioDialWithPending(dial: AudioDial, pending: DialPendingNote | null): AudioDial {
  if (!isAudioDialAccepting(dial)) return dial;
  if (pending?.string) {
    const { midi, string, progress } = pending;
    return { ...dial, phase: { kind: "listening", string, progress }, heard: { midi, string } };
  }
  return dial.phase.kind === "listening" ? { ...dial, phase: OPEN } : dial;
}

export const audioDialWithUnknown = (dial: AudioDial, midi: number, now: number): AudioDial =>
  isAudioDialAccepting(dial)
    ? { ...dial, phase: { kind: "unknown", until: now + UNKNOWN_MS }, heard: { midi, string: null } }
    : dial;

const audioDialFired = (dial: AudioDial, string: number, item: DialItem, now: number): AudioDial => ({
  ...dial,
  phase: { kind: "fired", string, item, until: now + FIRED_MS },
});

/** The dial at a later time; null once it has closed. */
export function advanceAudioDial(dial: AudioDial, now: number): AudioDial | null {
  const { phase, deadline } = dial;
  if (phase.kind === "fired") return now >= phase.until ? null : dial;
  if (now >= deadline) return null;
  return phase.kind === "unknown" && now >= phase.until ? { ...dial, phase: OPEN } : dial;
}

/** With its fraction. `now` may be a little older than the dial. */
export const audioDialTimeLeft = ({ deadline }: AudioDial, now: number): number =>
  clamp((deadline - now) / 1000, 0, AUDIO_DIAL_SECONDS);

/** Counting down 5, 4, 3, 2, 1. */
export const audioDialSecondsLeft = (dial: AudioDial, now: number): number =>
  Math.ceil(audioDialTimeLeft(dial, now) - 0.000001);

export const dialItemLabel = (translator: Translator, item: DialItem): string =>
  item.kind === "action"
    ? audioCommandLabel(translator, item.action)
    : translator.t(`music.duration.${item.duration}`);

/** What has just been done, where nothing else says that it was a note value. */
export const executedCommandLabel = (translator: Translator, item: DialItem): string => {
  const name = dialItemLabel(translator, item);
  return item.kind === "action" ? name : translator.t("panel.audioDial.durationChosen", { name });
};

export const audioCommandLabel = ({ t }: Translator, action: AudioCommandAction): string =>
  t(ACTION_KEYS[action]);

const ACTION_KEYS: Readonly<Record<AudioCommandAction, MessageKey>> = {
  undo: "key.undo",
  redo: "key.redo",
  rest: "panel.audioCommand.rest",
  durationMenu: "panel.audioCommand.durationMenu",
  dot: "key.dot",
  prevBeat: "key.nav.prevBeat",
  nextBeat: "key.nav.nextBeat",
  prevBar: "key.nav.prevBar",
  nextBar: "key.nav.nextBar",
  deleteNote: "key.deleteNote",
};

export const audioCommandTriggerLabel = ({ t }: Translator, { string, fret }: AudioCommandTrigger): string =>
  t("panel.audioDial.trigger", { string, fret });
