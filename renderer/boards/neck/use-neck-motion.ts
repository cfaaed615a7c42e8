import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { BeatWindow, SequencePort, SoundingNote, SoundingWhammyPoint } from "../../contracts/index.ts";
import { clampScroll, type FretboardGeometry, scrollToShow } from "./geometry.ts";
import {
  clampProgress,
  interpBendValue,
  type Moment,
  quarterToSemitones,
  whammyDeflection,
} from "./motion.ts";
import { tremoloTilt } from "./tremolo-device.tsx";

/** The part of the remaining way that the neck scrolls in each frame to keep up with the music. */
const FOLLOW = 0.12;

/** Puts one drawn thing where it belongs at a moment; null is its place at rest. */
export type Mover = (moment: Moment | null) => void;

interface NeckMotion {
  readonly geometry: FretboardGeometry;
  readonly soundingNotes: readonly SoundingNote[];
  readonly whammy: readonly SoundingWhammyPoint[];
  readonly beatWindow: BeatWindow | null;
  readonly tremoloRef: RefObject<SVGGElement | null> | undefined;
  readonly scroll: { readonly position: RefObject<number>; readonly scrollTo: (x: number) => void };
}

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
