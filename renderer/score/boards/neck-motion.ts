import { clamp } from "@quavrelle/model";
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { BeatWindow, SequencePort, SoundingNote, SoundingWhammyPoint } from "../../state/index.ts";
import { clampScroll, type FretboardGeometry, scrollToShow } from "./neck-geometry.ts";
import { tremoloTilt, whammyDeflection } from "./tremolo.tsx";

/*
 * How strings, notes and the tremolo move while they sound. Progress runs from 0 to 1 over the beat, times are
 * milliseconds, distances pixels. Up the screen is negative.
 */

/**
 * Moves what sounds, once for each frame while playback runs. Only attributes of drawn elements change; React
 * draws anew when other notes sound. Gives the set in which everything that moves enters itself.
 */
export function useNeckMotion(
  motion: NeckMotion,
  sequencePort: SequencePort | null,
  isPlaying: boolean,
): Set<Mover> {
  const [movers] = useState(() => new Set<Mover>());
  const latest = useRef(motion);
  const port = isPlaying ? sequencePort : null;

  // Notes that have just begun must not be seen for a frame where the ones before them ended.
  useLayoutEffect(() => {
    latest.current = motion;
    if (port) move(motion, movers, port.position(), performance.now());
  });

  useEffect(() => {
    if (!port) return;
    let request = requestAnimationFrame(function frame(time) {
      move(latest.current, movers, port.position(), time);
      follow(latest.current);
      request = requestAnimationFrame(frame);
    });
    return () => {
      cancelAnimationFrame(request);
      for (const mover of movers) mover(null);
      tilt(latest.current, 0);
    };
  }, [port, movers]);

  return movers;
}

interface NeckMotion {
  readonly geometry: FretboardGeometry;
  readonly soundingNotes: readonly SoundingNote[];
  readonly whammy: readonly SoundingWhammyPoint[];
  readonly beatWindow: BeatWindow | null;
  readonly tremoloRef: RefObject<SVGGElement | null> | undefined;
  readonly scroll: { readonly position: RefObject<number>; readonly scrollTo: (x: number) => void };
}

/** Puts one drawn thing where it belongs at a moment; null is its place at rest. */
export type Mover = (moment: Moment | null) => void;

/** One moment of the beat that sounds. */
export interface Moment {
  readonly progress: number;
  /** What the whammy bar adds to every string. */
  readonly whammySemitones: number;
  readonly time: number;
}

function move(motion: NeckMotion, movers: ReadonlySet<Mover>, seconds: number, time: number): void {
  const progress = progressOf(motion.beatWindow, seconds);
  const whammySemitones = quarterToSemitones(interpBendValue(motion.whammy, progress));
  tilt(motion, whammyDeflection(whammySemitones));
  for (const mover of movers) mover({ progress, whammySemitones, time });
}

const progressOf = (beat: BeatWindow | null, seconds: number): number =>
  beat && beat.end > beat.start ? clampProgress((seconds - beat.start) / (beat.end - beat.start)) : 0;

const tilt = ({ tremoloRef }: NeckMotion, deflection: number): void =>
  tremoloRef?.current?.setAttribute("transform", tremoloTilt(deflection));

/** Scrolls towards the frets that sound, and stays put when only open strings do, which are always in view. */
function follow({ geometry, soundingNotes, scroll: { position, scrollTo } }: NeckMotion): void {
  const frets = soundingNotes
    .flatMap(({ fret, slideToFret = fret }) => [fret, slideToFret])
    .filter((fret) => fret > 0);
  const current = position.current;
  const target =
    frets.length > 0
      ? scrollToShow(geometry, current, Math.min(...frets), Math.max(...frets))
      : clampScroll(geometry, current);
  const next = current + (target - current) * FOLLOW;
  scrollTo(Math.abs(target - next) < 0.5 ? target : next);
}

/** The part of the remaining way that the neck scrolls in each frame to keep up with the music. */
const FOLLOW = 0.12;

/** `xOf` gives the place of any fret, also between two. */
export function poseNote(
  note: SoundingNote,
  { progress, whammySemitones, time }: Moment,
  gap: number,
  xOf: (fret: number) => number,
): NotePose {
  const bend = note.bend ? quarterToSemitones(interpBendValue(note.bend, progress)) : 0;
  const vibrato = note.vibrato ? vibratoOffsetPx(note.vibrato, time) : 0;
  const dy = bendOffsetPx(bend + whammySemitones, gap) + vibrato;
  const dx =
    note.slideToFret === undefined
      ? 0
      : xOf(slideFret(note.fret, note.slideToFret, progress)) - xOf(note.fret);
  const isPushed = note.bend !== undefined || whammySemitones !== 0;
  return { dx, dy, isBent: isPushed && Math.abs(dy) > LEAST_BEND_PX };
}

/** How far a note stands from its place on the neck, and whether that pulls its string aside. */
interface NotePose {
  readonly dx: number;
  readonly dy: number;
  readonly isBent: boolean;
}

const LEAST_BEND_PX = 0.4;

/** What remains to be seen of the note that was hammered or pulled from. */
export function hammerEcho(progress: number, kind: "hammer" | "pull"): { opacity: number; dy: number } {
  const passed = Math.min(1, clampProgress(progress) / ECHO_SPAN);
  return { opacity: 1 - passed, dy: kind === "pull" ? -PULL_RISE * passed : 0 };
}

/** The string from the nut to the bent note and on to its other end. */
export const bendStringPath = (
  nutX: number,
  x: number,
  rightX: number,
  stringY: number,
  dy: number,
): string => `M ${point(nutX, stringY)} L ${point(x, stringY + dy)} L ${point(rightX, stringY)}`;

/** The string as one bow that swings between its ends. */
export function stringVibrationPath(
  x0: number,
  x1: number,
  y: number,
  progress: number,
  time: number,
): string {
  const amplitude = stringVibrationEnvelope(progress) * Math.sin((time / 1000) * SWING.hz * 2 * Math.PI);
  return Array.from({ length: SWING.segments + 1 }, (_, index) => {
    const t = index / SWING.segments;
    const at = point(x0 + (x1 - x0) * t, y + amplitude * Math.sin(Math.PI * t));
    return `${index === 0 ? "M" : "L"} ${at}`;
  }).join(" ");
}

const stringVibrationEnvelope = (progress: number): number =>
  SWING.px * Math.exp(-SWING.decay * clampProgress(progress));

const point = (x: number, y: number): string => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** The value of a bend or whammy curve at that progress, in its own unit. */
export function interpBendValue(points: readonly SoundingWhammyPoint[], progress: number): number {
  const at = clampProgress(progress) * BEND_AXIS;
  const last = points.at(-1);
  if (!last) return 0;
  if (at >= last.offset) return last.value;
  const next = points.findIndex(({ offset }) => offset >= at);
  const to = points[next]!;
  const from = points[next - 1] ?? to;
  const span = to.offset - from.offset;
  return span > 0 ? from.value + ((to.value - from.value) * (at - from.offset)) / span : to.value;
}

/** 0 also for what is no number. */
export const clampProgress = (progress: number): number =>
  Number.isNaN(progress) ? 0 : clamp(progress, 0, 1);

const quarterToSemitones = (quarterTones: number): number => quarterTones / 2;

const slideFret = (from: number, to: number, progress: number): number =>
  from + (to - from) * clampProgress(progress);

const vibratoOffsetPx = (vibrato: keyof typeof VIBRATO_PX, time: number): number =>
  VIBRATO_PX[vibrato] * Math.sin((time / 1000) * VIBRATO_HZ * 2 * Math.PI);

/** A bend up pushes the string up the screen. */
export const bendOffsetPx = (semitones: number, gap: number): number =>
  clamp(-semitones * BEND_GAIN, -BEND_LIMIT, BEND_LIMIT) * gap;

const BEND_AXIS = 60;
const VIBRATO_HZ = 5.5;
const VIBRATO_PX = { slight: 1.4, wide: 2.8 };
/** In string distances: for each semitone, and at most. */
const BEND_GAIN = 0.42;
const BEND_LIMIT = 1.8;
const ECHO_SPAN = 0.4;
const PULL_RISE = 6;
const SWING = { px: 3, decay: 4, hz: 11, segments: 24 };
