/*
 * Builds drive pedals from a design that brings its knob ranges and its own clipper nodes. The
 * signal runs through drive gain, clipper, lowpass tone filter and level gain in a row, and each
 * knob moves one parameter of these nodes.
 */
import { connectInLine, cut, delayOf, gain } from "./nodes.ts";
import { knob } from "./param-spec.ts";
import { definePedal, type PedalModule } from "./pedal-module.ts";

type Range = readonly [min: number, max: number, initial: number];

interface DriveDesign {
  readonly category: "overdrive" | "distortion";
  readonly model: string;
  readonly color: 2 | 3 | 4;
  /**
   * Its knob turns by equal ratios, so the minimum must stay above 0; the same holds for `tone`.
   */
  readonly drive: Range;
  readonly tone: Range;
  readonly level: Range;
  /** What the driven signal runs through, in order. */
  readonly createClipper: (context: BaseAudioContext) => readonly AudioNode[];
}

/** The pedal with three knobs: drive into a clipper, tone behind it, level at the end. */
export const createDrivePedal = ({ drive, tone, level, createClipper, ...rest }: DriveDesign): PedalModule =>
  definePedal({
    ...rest,
    paramSpec: [
      knob("drive", drive, { curve: "log" }),
      knob("tone", tone, { unit: "Hz", curve: "log" }),
      knob("level", level),
    ],
    build(context, wetInput, wetOutput) {
      const clipper = createClipper(context);
      const driven = gain(context);
      const toneFilter = cut(context, "lowpass");
      const volume = gain(context);
      connectInLine(wetInput, driven, ...clipper, toneFilter, volume, wetOutput);
      return {
        delay: delayOf(context, clipper),
        // Drive acts before the clipper and so decides how hard the wave is clipped; level acts
        // behind it and changes only the loudness.
        set({ drive, tone, level }, turn) {
          turn(driven.gain, drive);
          turn(toneFilter.frequency, tone);
          turn(volume.gain, level);
        },
      };
    },
  });
