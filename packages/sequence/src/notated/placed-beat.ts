import {
  type BeatModel,
  createRestBeat,
  type GraceModel,
  graceStepNotes,
  type SongModel,
} from "@quavrelle/model";
import type { SoundingAddress } from "../document/sequence-document.ts";
import type { BarGeometry } from "../time/bar-geometry.ts";
import { beatTicks, graceGroupTicksOf } from "../time/lengths.ts";
import { tripletFeelPlacement } from "../time/triplet-feel.ts";

/** A beat, or one step of its grace notes, on the time axis of the song as it is written. */
export interface PlacedBeat {
  /** For a step of grace notes a beat of its own; for an empty voice a whole rest. */
  readonly beat: BeatModel;
  /** Its beat index is −1 for the rest of an empty voice. */
  readonly address: SoundingAddress;
  /** Where and how long it is played: with the bar's triplet feel, and without the time of grace notes. */
  readonly startTick: number;
  readonly playTicks: number;
  readonly barDurationTicks: number;
}

/** All beats of one voice of a track, with their grace notes, in the order of time. */
export function placeVoiceLine(
  { masterBars, tracks }: SongModel,
  trackIndex: number,
  voiceIndex: number,
  geometry: BarGeometry,
): readonly PlacedBeat[] {
  const line: PlacedBeat[] = [];
  tracks[trackIndex]!.bars.forEach(({ voices }, barIndex) => {
    const barStart = geometry.startTicks[barIndex]!;
    const barDurationTicks = geometry.durationTicks[barIndex]!;
    const beats = voices[voiceIndex]?.beats ?? [];
    if (beats.length === 0) {
      line.push({
        beat: createRestBeat("whole"),
        address: { trackIndex, barIndex, voiceIndex, beatIndex: -1 },
        startTick: barStart,
        playTicks: barDurationTicks,
        barDurationTicks,
      });
    }
    let offset = 0;
    beats.forEach((beat, beatIndex) => {
      const ticks = beatTicks(beat);
      const played = tripletFeelPlacement(masterBars[barIndex]?.tripletFeel, offset, ticks);
      const placed: PlacedBeat = {
        beat,
        address: { trackIndex, barIndex, voiceIndex, beatIndex },
        startTick: barStart + played.onsetTick,
        playTicks: played.playTicks,
        barDurationTicks,
      };
      if (beat.grace) placeWithGrace(line, placed, beat.grace);
      else line.push(placed);
      offset += ticks;
    });
  });
  return line;
}

/** Grace notes take their time from the beat before, or from their own when they are played on the beat. */
function placeWithGrace(line: PlacedBeat[], placed: PlacedBeat, grace: GraceModel): void {
  const { startTick } = placed;
  const { size, perBeat, total } = graceGroupTicksOf(grace);
  const isBefore = grace.type === "beforeBeat";
  const previous = line.at(-1);
  if (isBefore && previous) line[line.length - 1] = shortenedBy(previous, total);

  const start = isBefore ? startTick - total : startTick;
  for (let step = 0; step < size; step += 1) {
    line.push(graceStep(placed, grace, step, start + step * perBeat, perBeat));
  }
  line.push(isBefore ? placed : { ...shortenedBy(placed, total), startTick: startTick + total });
}

const graceStep = (
  { beat, address, barDurationTicks }: PlacedBeat,
  grace: GraceModel,
  step: number,
  startTick: number,
  playTicks: number,
): PlacedBeat => ({
  beat: {
    duration: grace.duration,
    notes: graceStepNotes(grace, step),
    ...(beat.dynamics && { dynamics: beat.dynamics }),
  },
  address: { ...address, isGrace: true, ...(step > 0 && { graceIndex: step }) },
  startTick,
  playTicks,
  barDurationTicks,
});

const shortenedBy = (placed: PlacedBeat, ticks: number): PlacedBeat => ({
  ...placed,
  playTicks: Math.max(0, placed.playTicks - ticks),
});
