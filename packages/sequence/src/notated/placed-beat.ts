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
  /** Where it stands by the notes before it. */
  readonly rawStartTick: number;
  /** Its written length, less what grace notes take of it. */
  readonly playbackTicks: number;
  /** Where and how long it is played, with the bar's triplet feel. */
  readonly onsetTick: number;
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
        rawStartTick: barStart,
        playbackTicks: barDurationTicks,
        onsetTick: barStart,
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
        rawStartTick: barStart + offset,
        playbackTicks: ticks,
        onsetTick: barStart + played.onsetTick,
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
  const { rawStartTick, onsetTick } = placed;
  const { size, perBeat, total } = graceGroupTicksOf(grace);
  const isBefore = grace.type === "beforeBeat";
  const previous = line.at(-1);
  if (isBefore && previous) line[line.length - 1] = shortenedBy(previous, total);

  const start = isBefore ? rawStartTick - total : rawStartTick;
  for (let step = 0; step < size; step += 1) {
    line.push(graceStep(placed, grace, step, start + step * perBeat, perBeat));
  }
  if (isBefore) line.push(placed);
  else {
    const later = { rawStartTick: rawStartTick + total, onsetTick: onsetTick + total };
    line.push({ ...shortenedBy(placed, total), ...later });
  }
}

const graceStep = (
  { beat, address, barDurationTicks }: PlacedBeat,
  grace: GraceModel,
  step: number,
  startTick: number,
  ticks: number,
): PlacedBeat => ({
  beat: {
    duration: grace.duration,
    notes: graceStepNotes(grace, step),
    ...(beat.dynamics && { dynamics: beat.dynamics }),
  },
  address: { ...address, isGrace: true, ...(step > 0 && { graceIndex: step }) },
  rawStartTick: startTick,
  playbackTicks: ticks,
  onsetTick: startTick,
  playTicks: ticks,
  barDurationTicks,
});

const shortenedBy = (placed: PlacedBeat, ticks: number): PlacedBeat => ({
  ...placed,
  playbackTicks: Math.max(0, placed.playbackTicks - ticks),
  playTicks: Math.max(0, placed.playTicks - ticks),
});
