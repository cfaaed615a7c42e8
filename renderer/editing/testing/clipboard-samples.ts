import { type BeatModel, NOTE_VALUES, SLIDE_OUTS, type TimeSignature } from "@quavrelle/model";
import * as fc from "fast-check";
import { clearBeats } from "../clipboard.ts";
import type { BeatClipboardPayload } from "../clipboard-payload.ts";
import { pasteBeats } from "../paste.ts";
import type { CommandSamples } from "./samples.ts";

const sourceTimeSignature: TimeSignature = { numerator: 4, denominator: 4 };

const notes = fc.oneof(
  fc.record({
    string: fc.integer({ min: 1, max: 8 }),
    fret: fc.nat(40),
    slide: fc.constantFrom(...SLIDE_OUTS),
  }),
  fc.record({ octave: fc.nat(9), tone: fc.nat(11) }),
  fc.record({ articulation: fc.nat(3) }),
);

const payload = fc
  .tuple(
    notes,
    fc.array(fc.tuple(fc.constantFrom(...NOTE_VALUES), fc.boolean()), { maxLength: 12 }),
    fc.boolean(),
  )
  .map(([note, copied, isWholeBars]): BeatClipboardPayload => {
    const own = "slide" in note ? { ...note, slide: { out: note.slide } } : note;
    const beats = copied.map(
      ([duration, isRest]): BeatModel =>
        isRest ? { duration, isRest: true, notes: [] } : { duration, notes: [own] },
    );
    return {
      kind: "quavrelle-beats",
      formatVersion: 1,
      sourceTimeSignature,
      beats,
      ...(isWholeBars && {
        bars: [{ ticks: 1920, voices: [beats, beats.toReversed()] }, { voices: [beats] }],
      }),
    };
  });

export const samples = {
  pasteBeats: payload.map(pasteBeats),
  clearBeats: fc.constant(clearBeats()),
} satisfies CommandSamples;
