import type { PlayedCurve, PlayedNote, PlayedTrack } from "../performance/played-track.ts";
import { wheelToSemitones } from "../techniques/pitch-wheel.ts";
import { roundSeconds, roundSemitones } from "../time/rounding.ts";
import { normalizedVelocity } from "./loudness.ts";
import type { BendEvent, DrumHitEvent, NoteOnEvent, SequenceEvent } from "./sequence-document.ts";
import { type WhammyPoint, whammyRedeclarations, whammyReleases } from "./whammy-holds.ts";

/** Turns ticks of the performance into rounded seconds. */
type SecondsAt = (tick: number) => number;

/** Keeps the end of a note behind its start when the tempo squeezes it to nothing. */
const SHORTEST_SECONDS = 0.000001;

const REEXCITE_INTENSITY = 0.5;

const endOf = ({ start, end }: PlayedNote, secondsAt: SecondsAt): number =>
  Math.max(secondsAt(end), roundSeconds(secondsAt(start) + SHORTEST_SECONDS));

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

/** The sounds of any other track. `voiceIdOf` names a voice for each of its notes. */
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

const pointsOf = (
  { notated, shift }: PlayedCurve,
  secondsAt: SecondsAt,
): readonly { readonly at: number; readonly semitones: number }[] =>
  notated.points.map(({ tick, wheel }) => ({
    at: secondsAt(tick + shift),
    semitones: roundSemitones(wheelToSemitones(wheel)),
  }));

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
      return pointsOf(curve, secondsAt).map((point) => ({ ...point, ...noteEnd }));
    })
    .sort((a, b) => a.at - b.at);
  if (written.length === 0) return [];
  const carried = notes
    .filter(({ notated }) => notated.isPitchControlled)
    .map((note) => ({ at: secondsAt(note.start), end: endOf(note, secondsAt) }));
  const releases = whammyReleases(trackIndex, written, carried);
  const held = [...releases, ...written].sort((a, b) => a.at - b.at);
  return [
    ...written.map(({ at, semitones }): BendEvent => ({ kind: "bend", at, trackIndex, semitones })),
    ...releases,
    ...whammyRedeclarations(trackIndex, held, barStarts),
  ];
}
