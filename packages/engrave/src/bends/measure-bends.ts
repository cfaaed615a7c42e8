import { type BarModel, type BeatModel, graceStepsOf, isStringNote, type VoiceModel } from "@quavrelle/model";
import type { BendCarry, BendEntry, BendGraph, WhammyGraph } from "../types/bends.ts";
import { advanceBendCarryBeat, carriedWhammyOf, EMPTY_BEND_CARRY, isBent } from "./carry.ts";
import { bendRender, whammyPointsOf } from "./shapes.ts";

interface BendOptions {
  /** Tablature draws bends between fixed offsets, whatever their points. */
  readonly normalizeOffsets: boolean;
  readonly drawsWhammy: boolean;
  readonly carry: BendCarry | undefined;
}

/** Shared by every bar without bends. */
const NO_BENDS: readonly BendEntry[] = Object.freeze([]);

/** The bent notes struck together, from the highest string down. */
function stepBends(
  notes: BeatModel["notes"],
  place: Pick<BendGraph, "voiceIndex" | "beatIndex" | "graceIndex">,
  normalizeOffsets: boolean,
): readonly BendGraph[] {
  if (!notes.some((note) => note.bend)) return [];
  const strings = notes.filter(isStringNote).sort((a, b) => a.string - b.string);
  return strings.flatMap(({ string, bend, tiedToPrevious }) => {
    const render = bend && bendRender(bend, tiedToPrevious === true, normalizeOffsets);
    return render
      ? [{ kind: "bend" as const, ...place, string, ...render, topString: strings[0]!.string }]
      : [];
  });
}

/** What follows a whammy in its voice. */
function whammyNextOf({ beats }: VoiceModel, beatIndex: number): WhammyGraph["next"] {
  const next = beats[beatIndex + 1];
  if (!next) return undefined;
  return next.grace || !whammyPointsOf(next) ? "plain" : "whammy";
}

function measureVoiceBends(
  voice: VoiceModel,
  voiceIndex: number,
  options: BendOptions,
): readonly BendEntry[] {
  const { normalizeOffsets } = options;
  const hasWhammy = options.drawsWhammy && voice.beats.some((beat) => beat.whammy);
  let carry = options.carry ?? EMPTY_BEND_CARRY;
  return voice.beats.flatMap((beat, beatIndex) => {
    const enter = beat.grace ? 0 : carriedWhammyOf(carry, voiceIndex);
    if (hasWhammy) carry = advanceBendCarryBeat(carry, voiceIndex, beat);
    if (beat.isRest) return [];
    const place = { voiceIndex, beatIndex };
    const entries: BendEntry[] = graceStepsOf(beat.grace).flatMap((notes, graceIndex) =>
      stepBends(notes, { ...place, graceIndex }, normalizeOffsets),
    );
    entries.push(...stepBends(beat.notes, { ...place, graceIndex: undefined }, normalizeOffsets));
    const points = hasWhammy ? whammyPointsOf(beat) : undefined;
    if (points) {
      const next = whammyNextOf(voice, beatIndex);
      entries.push({ kind: "whammy", ...place, points, enter, next, afterGrace: beat.grace !== undefined });
    }
    return entries;
  });
}

/**
 * The bends and whammies of a bar in the order of its voices, beats and strings: those of grace notes before
 * those of their beat, and its whammy last.
 */
export function measureBarBends(bar: BarModel, options: BendOptions): readonly BendEntry[] {
  const entries = bar.voices.flatMap((voice, voiceIndex) =>
    voice.beats.some(isBent) ? measureVoiceBends(voice, voiceIndex, options) : NO_BENDS,
  );
  return entries.length > 0 ? entries : NO_BENDS;
}
