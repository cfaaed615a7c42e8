import { leadingCount } from "@quavrelle/model";
import { wheelToSemitones } from "./pitch-wheel.ts";
import type { BendEvent, DrumHitEvent, NoteOnEvent, SequenceEvent } from "./sequence-document.ts";
import type { PlayedCurve, PlayedNote, PlayedTrack } from "./song-performance.ts";
import { roundSeconds, roundSemitones } from "./time.ts";

/** Turns ticks of the performance into rounded seconds. */
type SecondsAt = (tick: number) => number;

/** The sounds of a track that plays notes, not drums. `voiceIdOf` names a voice for each of its notes. */
export function voiceEvents(
  { notes, curves, slides }: PlayedTrack,
  trackIndex: number,
  secondsAt: SecondsAt,
  voiceIdOf: (note: PlayedNote) => string,
): readonly SequenceEvent[] {
  const events: SequenceEvent[] = [];
  for (const note of notes) {
    const { source, key, velocity, articulation, isPitchControlled } = note.notated;
    const voiceId = voiceIdOf(note);
    const noteOn: { -readonly [Name in keyof NoteOnEvent]: NoteOnEvent[Name] } = {
      kind: "noteOn",
      at: secondsAt(note.start),
      voiceId,
      trackIndex,
      source,
      key,
      velocity: normalizedVelocity(velocity),
    };
    if (articulation) noteOn.articulation = articulation;
    if (isPitchControlled) noteOn.pitchControl = true;
    events.push(noteOn, { kind: "noteOff", at: endOf(note, secondsAt), voiceId });
  }
  for (const curve of curves) {
    if (curve.notated.isWhammy || !curve.note) continue;
    const voiceId = voiceIdOf(curve.note);
    for (const { at, semitones } of pointsOf(curve, secondsAt)) {
      events.push({ kind: "bend", at, trackIndex, voiceId, semitones });
    }
  }
  for (const { tick, key, note } of slides) {
    const voiceId = voiceIdOf(note);
    events.push({ kind: "reexcite", at: secondsAt(tick), voiceId, intensity: REEXCITE_INTENSITY, key });
  }
  return events;
}

const REEXCITE_INTENSITY = 0.5;

/** The sounds of a drum track: hits, which nothing bends. */
export const drumEvents = (
  { notes }: PlayedTrack,
  trackIndex: number,
  secondsAt: SecondsAt,
): readonly DrumHitEvent[] =>
  notes.map((note) => {
    const { source, key: gmNumber, velocity } = note.notated;
    const at = secondsAt(note.start);
    const duration = roundSeconds(endOf(note, secondsAt) - at);
    return {
      kind: "drumHit",
      at,
      trackIndex,
      source,
      gmNumber,
      velocity: normalizedVelocity(velocity),
      duration,
    };
  });

/** Keeps the end of a note behind its start when the tempo squeezes it to nothing. */
const SHORTEST_SECONDS = 0.000001;

const endOf = ({ start, end }: PlayedNote, secondsAt: SecondsAt): number =>
  Math.max(secondsAt(end), roundSeconds(secondsAt(start) + SHORTEST_SECONDS));

const pointsOf = (
  { notated, shift }: PlayedCurve,
  secondsAt: SecondsAt,
): readonly { readonly at: number; readonly semitones: number }[] =>
  notated.points.map(({ tick, wheel }) => ({
    at: secondsAt(tick + shift),
    semitones: roundSemitones(wheelToSemitones(wheel)),
  }));

/** A MIDI velocity, 1 to 127, as events tell it: 0 to 1. */
const normalizedVelocity = (velocity: number): number => (velocity + 17) / 160;

/** The MIDI velocity of an event. */
export const midiVelocity = (normalized: number): number => Math.round(normalized * 160 - 17);

/** How a track's whammy bar moves, where it is let go, and where it stands at the start of each bar. */
export function whammyEvents(
  { notes, curves }: PlayedTrack,
  trackIndex: number,
  secondsAt: SecondsAt,
  barStarts: readonly number[],
): readonly BendEvent[] {
  const written = curves
    .filter(({ notated }) => notated.isWhammy)
    .flatMap((curve): readonly WhammyPoint[] => {
      const noteEnd = curve.note && { noteEnd: endOf(curve.note, secondsAt) };
      const start = secondsAt(curve.notated.points[0]!.tick + curve.shift);
      return pointsOf(curve, secondsAt).map((point) => ({
        ...point,
        ...noteEnd,
        isStart: point.at === start,
      }));
    })
    .sort((a, b) => a.at - b.at);
  if (written.length === 0) return [];
  const carried = notes
    .filter(({ notated }) => notated.isPitchControlled)
    .map((note) => ({ at: secondsAt(note.start), end: endOf(note, secondsAt) }));
  const releases = whammyReleases(trackIndex, written, carried);
  const held = [...written, ...releases].sort((a, b) => a.at - b.at);
  return [
    ...written.map(({ at, semitones }): BendEvent => ({ kind: "bend", at, trackIndex, semitones })),
    ...releases,
    ...whammyRedeclarations(trackIndex, held, barStarts),
  ];
}

/** Where a track's whammy bar stands from a moment on. */
interface HeldWhammy {
  readonly at: number;
  readonly semitones: number;
}

/** Where the score moves it to. */
interface WhammyPoint extends HeldWhammy {
  /** Its beat begins here. */
  readonly isStart: boolean;
  /** When the note sounds out that it was written for; absent when there was none. */
  readonly noteEnd?: number;
}

/** The time in which a note sounds that follows the whammy bar. */
interface CarriedNote {
  readonly at: number;
  readonly end: number;
}

/**
 * Lets go of a whammy bar that the score leaves pressed: when the last note that follows it has ended, and before
 * one that starts after its own note. The points ascend by time.
 */
function whammyReleases(
  trackIndex: number,
  points: readonly WhammyPoint[],
  notes: readonly CarriedNote[],
): readonly BendEvent[] {
  const releases: BendEvent[] = [];
  const turns = notes
    .flatMap(({ at, end }) => [
      { at, change: 1 },
      { at: end, change: -1 },
    ])
    .sort((a, b) => a.at - b.at || a.change - b.change);
  let sounding = 0;
  turns.forEach(({ at, change }, index) => {
    sounding += change;
    if (turns[index + 1]?.at === at) return;
    const held = points[leadingCount(points, (point) => point.at <= at) - 1];
    if (!isOffCentre(held) || held.at <= (releases.at(-1)?.at ?? Number.NEGATIVE_INFINITY)) return;
    if (held.isStart && held.at === at) return;
    const isOutlived = held.noteEnd !== undefined && held.noteEnd <= at;
    if (sounding === 0 || (change > 0 && isOutlived))
      releases.push({ kind: "bend", at, trackIndex, semitones: 0, supply: "release" });
  });
  return releases;
}

/** Says again at the start of each bar where the whammy bar stands, for those who begin to play there. */
function whammyRedeclarations(
  trackIndex: number,
  points: readonly HeldWhammy[],
  barStarts: readonly number[],
): readonly BendEvent[] {
  const times = new Set(points.map(({ at }) => at));
  return barStarts.flatMap((at): BendEvent[] => {
    const held = times.has(at) ? undefined : points[leadingCount(points, (point) => point.at < at) - 1];
    if (!isOffCentre(held)) return [];
    const semitones = roundSemitones(held.semitones);
    return [{ kind: "bend", at, trackIndex, semitones, supply: "redeclare" }];
  });
}

const AUDIBLE_SEMITONES = 0.01;

const isOffCentre = <Held extends HeldWhammy>(held: Held | undefined): held is Held =>
  held !== undefined && Math.abs(held.semitones) > AUDIBLE_SEMITONES;
