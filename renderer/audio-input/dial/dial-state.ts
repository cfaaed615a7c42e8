import { clamp } from "@quavrelle/model";
import type { DialItem } from "../../contracts/index.ts";

/** How long it stays open when nothing is chosen. */
export const AUDIO_DIAL_SECONDS = 5;
const FIRED_MS = 500;
const UNKNOWN_MS = 1500;

/** What the dial is doing. Times are milliseconds on the page's clock. */
export type AudioDialPhase =
  | { readonly kind: "open" }
  /** An open string is being heard; its item runs when `progress` has come to 1. */
  | { readonly kind: "listening"; readonly string: number; readonly progress: number }
  /** What was heard is no open string. */
  | { readonly kind: "unknown"; readonly until: number }
  /** An item has run, and the dial is about to close. */
  | { readonly kind: "fired"; readonly string: number; readonly item: DialItem; readonly until: number };

export interface AudioDial {
  readonly openedAt: number;
  readonly layer: "root" | "duration";
  readonly phase: AudioDialPhase;
  /** When it closes by itself. */
  readonly deadline: number;
  /** The last note. */
  readonly heard: { readonly midi: number; readonly string: number | null } | null;
}

/** The note that the dial hears just now. */
export interface DialPendingNote {
  readonly midi: number;
  readonly string: number | null;
  readonly progress: number;
}

const OPEN: AudioDialPhase = { kind: "open" };

export const openAudioDial = (now: number): AudioDial => ({
  openedAt: now,
  layer: "root",
  phase: OPEN,
  deadline: now + 1000 * AUDIO_DIAL_SECONDS,
  heard: null,
});

/** The same dial with the choice of note values, and with as much time as at first. */
export const audioDialWithDurations = ({ openedAt }: AudioDial, now: number): AudioDial => ({
  ...openAudioDial(now),
  openedAt,
  layer: "duration",
});

/** Whether a played string still chooses something. */
export const isAudioDialAccepting = (dial: AudioDial | null): dial is AudioDial =>
  dial !== null && dial.phase.kind !== "fired";

export function audioDialWithPending(dial: AudioDial, pending: DialPendingNote | null): AudioDial {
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

export const audioDialFired = (dial: AudioDial, string: number, item: DialItem, now: number): AudioDial => ({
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
