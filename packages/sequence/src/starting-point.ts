import { leadingCount } from "@quavrelle/model";
import type { EngineMessage } from "./scheduler.ts";
import type {
  BendEvent,
  NoteOnEvent,
  SequenceDocument,
  SequenceEvent,
  SequenceMarker,
} from "./sequence-document.ts";

/** The clicks of a bar before the music starts. */
interface CountIn {
  /** How long the whole bar takes. */
  readonly seconds: number;
  readonly clicks: readonly { readonly offsetSeconds: number; readonly isDownbeat: boolean }[];
}

/**
 * Counts the bar in which the time lies, from its head; null when the song has no beats. Before a pickup the bar after
 * it is counted, and the part of a beat that its first note comes late.
 */
export function countInAt({ markers, beatGrid, duration }: SequenceDocument, time: number): CountIn | null {
  const heads = markers.filter(({ barOffset }) => barOffset === 0).map(({ at }) => at);
  const head = heads[Math.max(0, leadingCount(heads, (at) => at <= time) - 1)];
  if (head === undefined) return null;
  const start = beatGrid.find(({ at, isDownbeat }) => isDownbeat && at >= head)?.at ?? head;
  const end = heads.find((at) => at > start) ?? duration;
  const clicks = beatGrid
    .filter(({ at }) => at >= start && at < end)
    .map(({ at, isDownbeat }) => ({ offsetSeconds: at - start, isDownbeat }));
  const seconds = Math.max(0, end - start);
  const beat = clicks[1]?.offsetSeconds ?? seconds;
  const share = ((start - head) / beat) % 1;
  if (!(share > 0.001 && share < 0.999)) return { seconds, clicks };
  return {
    seconds: seconds + (1 - share) * beat,
    clicks: [...clicks, { offsetSeconds: seconds, isDownbeat: false }],
  };
}

/**
 * The sounds that the tracks have changed to before a time, for whoever starts to play there. Tracks that never
 * change theirs are left out.
 */
export function trackSoundsAt({ tracks, events }: SequenceDocument, time: number): readonly EngineMessage[] {
  const programs = new Map<number, number>();
  for (const event of events) {
    if (event.kind !== "soundChange") continue;
    const { trackIndex, midiProgram } = event;
    if (event.at < time) programs.set(trackIndex, midiProgram);
    else if (!programs.has(trackIndex)) programs.set(trackIndex, tracks[trackIndex]!.program);
  }
  return [...programs].map(([trackIndex, program]) => ({ kind: "trackSound", trackIndex, program }));
}

/** A note that ends so soon isn't begun any more. */
const SHORTEST_REMAINDER_SECONDS = 0.05;

/**
 * The notes that sound on at a time, of those before it that `hasBegun` tells of: as if they began there, at the keys that they
 * have slid to, and bent as they are by then.
 */
export function soundsUnderWay(
  { events }: Pick<SequenceDocument, "events">,
  time: number,
  hasBegun: (event: NoteOnEvent) => boolean,
): readonly SequenceEvent[] {
  const count = leadingCount(events, ({ at }) => at < time);
  let sounding = 0;
  /** How the whammy bar of each track was moved last. */
  const whammies = new Map<number, BendEvent>();
  for (let index = 0; index < count; index += 1) {
    const event = events[index]!;
    if (event.kind === "noteOn") sounding += 1;
    else if (event.kind === "noteOff") sounding -= 1;
    else if (event.kind === "bend" && event.voiceId === undefined) whammies.set(event.trackIndex, event);
  }
  const soon = leadingCount(events, ({ at }) => at < time + SHORTEST_REMAINDER_SECONDS);
  const soonOver = new Set(
    events.slice(count, soon).map((event) => (event.kind === "noteOff" ? event.voiceId : undefined)),
  );
  // Back to the first of them, and no further: to tell all notes of a long song apart takes too long.
  const ended = new Set<string>();
  const bends = new Map<string, BendEvent>();
  const keys = new Map<string, number>();
  const notes: NoteOnEvent[] = [];
  for (let index = count - 1; sounding > 0; index -= 1) {
    const event = events[index]!;
    if (event.kind === "noteOff") ended.add(event.voiceId);
    else if (event.kind === "reexcite") keys.set(event.voiceId, keys.get(event.voiceId) ?? event.key);
    else if (event.kind === "bend" && event.voiceId !== undefined)
      bends.set(event.voiceId, bends.get(event.voiceId) ?? event);
    else if (event.kind === "noteOn" && !ended.has(event.voiceId)) {
      sounding -= 1;
      if (hasBegun(event) && !soonOver.has(event.voiceId))
        notes.push({ ...event, key: keys.get(event.voiceId) ?? event.key });
    }
  }
  return notes.reverse().flatMap((note) => {
    const moves = [bends.get(note.voiceId), note.pitchControl && whammies.get(note.trackIndex)];
    return [note, ...moves].flatMap((event) => (event ? [{ ...event, at: time }] : []));
  });
}

/** The last marker at or before a time; −1 when there is none. */
export const markerIndexAt = (markers: readonly SequenceMarker[], time: number): number =>
  leadingCount(markers, ({ at }) => at <= time) - 1;

/** The tracks whose grace notes sound in the last seconds before a time. Drums are left out: nothing ends for them. */
export function graceTracksBefore({ events }: SequenceDocument, time: number, seconds: number): Set<number> {
  const tracks = new Set<number>();
  for (let index = leadingCount(events, ({ at }) => at < time - seconds); index < events.length; index += 1) {
    const event = events[index]!;
    if (event.at >= time) break;
    if (event.kind === "noteOn" && event.source.address.isGrace) tracks.add(event.trackIndex);
  }
  return tracks;
}
