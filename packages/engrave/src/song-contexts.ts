/*
 * Works out, bar by bar, what engraving a bar needs to know from other bars. The song-wide part
 * turns the master bars and the song's tempo into time signatures, key accidentals and one input
 * record for each bar, which also takes in values of its neighbours. The track part walks from the
 * first bar to the last, handing each bar the dynamics and bends that the bars before it left. The
 * song-wide result is cached by the identity of the master bar list, so an edit must replace that
 * list and not write into it.
 */
import {
  type BarModel,
  type BeatModel,
  DEFAULT_TIME_SIGNATURE,
  type Dynamics,
  remember,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SongModel,
  type TimeSignature,
  type TrackModel,
} from "@quavrelle/model";
import { resolveRightSign } from "./bar/bar-lines.ts";
import { masterBarInput, percussionDigest } from "./bar/keys.ts";
import { advanceBendCarryBar, EMPTY_BEND_CARRY, isBent, isEmptyBendCarry } from "./bends/carry.ts";
import { sustainPedalCarry } from "./effects/sustain-pedal.ts";
import { withInitialTempo } from "./effects/tempo.ts";
import { tempoRampsOf } from "./system/tempo-ramps.ts";
import type { BendCarry } from "./types/bends.ts";
import type { MasterBarContext, MasterBarInput } from "./types/context.ts";

/*
 * What bars inherit from the bars before them, computed once for each list of master bars and each track record
 * and then remembered with it: after an edit only what changed is looked through again.
 */

/** What all staves share, by bar. */
export interface SongBars {
  readonly timeSignatures: readonly TimeSignature[];
  /** Accidentals of the song's key. */
  readonly keys: readonly number[];
  readonly inputs: readonly MasterBarInput[];
}

/**
 * Bars are compared with the one before. After 4/4 another 4/4 shows nothing, 3/4 is shown, and a
 * 4/4 bar that begins free time is shown although its numbers are equal.
 */
function showsTimeSignature(song: SongModel, signatures: readonly TimeSignature[], bar: number): boolean {
  // The first bar has no predecessor, so this must come before the reads at `bar - 1`.
  if (bar === 0) return true;
  const current = signatures[bar]!;
  const previous = signatures[bar - 1]!;
  return (
    current.numerator !== previous.numerator ||
    current.denominator !== previous.denominator ||
    (song.masterBars[bar]!.isFreeTime === true && song.masterBars[bar - 1]!.isFreeTime !== true)
  );
}

function buildSongBars(song: SongModel): SongBars {
  const timeSignatures = resolveTimeSignatures(song.masterBars);
  // The first bar is copied with the song's tempo worked into its changes, while `song.masterBars`
  // stays untouched, as it is the cache key. The ramps and the inputs below both read this list,
  // so it has to be built before them.
  const masterBars = song.masterBars.map((bar, index) =>
    index === 0
      ? { ...bar, tempoChanges: withInitialTempo(bar.tempoChanges, song.tempoBpm, song.tempoLabel) }
      : bar,
  );
  const ramps = tempoRampsOf(masterBars);
  // For index -1 there is no bar and the result is undefined, which is what the first bar gets as
  // its previous sign. `isLast` can be false throughout because only bars that another bar follows
  // are asked for.
  const rightSignOf = (index: number) => {
    const bar = masterBars[index];
    return (
      bar &&
      resolveRightSign({
        barLineRight: bar.barLineRight,
        repeatCount: bar.repeatEnd?.count ?? 0,
        isLast: false,
        isFreeTime: bar.isFreeTime === true,
        isDoubleBar: bar.isDoubleBar === true,
      })
    );
  };
  const inputs = masterBars.map((bar, index) => {
    const context: MasterBarContext = {
      showTimeSignature: showsTimeSignature(song, timeSignatures, index),
      timeSignatureCommon: bar.timeSignatureCommon === true,
      isFreeTime: bar.isFreeTime === true,
      repeatStart: bar.repeatStart === true,
      repeatCount: bar.repeatEnd?.count ?? 0,
      isDoubleBar: bar.isDoubleBar === true,
      isLast: index === masterBars.length - 1,
      barLineLeft: bar.barLineLeft,
      barLineRight: bar.barLineRight,
      previousBarLineRight: rightSignOf(index - 1),
      alternateEndings: bar.alternateEndings,
      previousAlternateEndings: masterBars[index - 1]?.alternateEndings,
      nextAlternateEndings: masterBars[index + 1]?.alternateEndings,
      fermata: bar.fermata,
      section: bar.section,
      tempoChanges: bar.tempoChanges,
      tempoRamps: ramps.get(index),
      directions: bar.directions,
      displayScale: bar.displayScale,
    };
    return masterBarInput(context);
  });
  const keys = resolveKeySignatures(song.masterBars).map((key) => key.accidentals);
  return { timeSignatures, keys, inputs };
}

/**
 * Weak keys let an entry go together with its list of master bars. Each list holds one entry, so
 * another tempo on the same list replaces it.
 */
const songBarsOf = new WeakMap<
  SongModel["masterBars"],
  { readonly tempo: string; readonly bars: SongBars }
>();

/** The same record for as long as the master bars and the song's tempo stay the same. */
export function resolveSongBars(song: SongModel): SongBars {
  // The tempo lives on the song, not in the master bars, so the list alone would not reveal that
  // it changed.
  const tempo = `${song.tempoBpm} ${song.tempoLabel ?? ""}`;
  const known = songBarsOf.get(song.masterBars);
  if (known?.tempo === tempo) return known.bars;
  const bars = buildSongBars(song);
  songBarsOf.set(song.masterBars, { tempo, bars });
  return bars;
}

/** What a track's bars inherit, by bar; undefined where a track has nothing of the kind. */
export interface TrackCarries {
  /**
   * By bar, then by voice. A voice without a dynamic so far is undefined.
   */
  readonly dynamics: readonly (readonly (Dynamics | undefined)[] | undefined)[] | undefined;
  readonly bends: readonly (BendCarry | undefined)[] | undefined;
  readonly pedals: readonly boolean[] | undefined;
  /** Accidentals of the track's own key, undefined before it sets one. */
  readonly keys: readonly (number | undefined)[];
  readonly percussionDigest: string;
}

const hasBeat = (bars: readonly BarModel[], isMeant: (beat: BeatModel) => boolean): boolean =>
  bars.some((bar) => bar.voices.some((voice) => voice.beats.some(isMeant)));

/**
 * Gives the dynamics in force before each bar's first beat. With f in bar 0 and p in bar 2 of
 * voice 0, bars 0 to 3 get undefined, [f], [f] and [p].
 */
function dynamicsCarry(bars: readonly BarModel[]): TrackCarries["dynamics"] {
  if (!hasBeat(bars, (beat) => beat.dynamics !== undefined)) return undefined;
  let current: readonly (Dynamics | undefined)[] | undefined;
  return bars.map((bar) => {
    // Taken before the bar's own beats are read, since they count only from the next bar on.
    const atStart = current;
    bar.voices.forEach((voice, voiceIndex) => {
      const last = voice.beats.findLast((beat) => !beat.isRest && beat.dynamics)?.dynamics;
      if (last && last !== current?.[voiceIndex]) {
        // A copy, because earlier bars already hold the old array. Bars without a change go on
        // sharing one array.
        const next = [...(current ?? [])];
        next[voiceIndex] = last;
        current = next;
      }
    });
    return atStart;
  });
}

function bendCarry(bars: readonly BarModel[]): TrackCarries["bends"] {
  if (!hasBeat(bars, isBent)) return undefined;
  let carry = EMPTY_BEND_CARRY;
  return bars.map((bar) => {
    // Read before the carry advances over this bar. An empty carry is given as undefined.
    const atStart = isEmptyBendCarry(carry) ? undefined : carry;
    carry = advanceBendCarryBar(carry, bar);
    return atStart;
  });
}

function inheritedStaffKeys(bars: readonly BarModel[]): readonly (number | undefined)[] {
  let current: number | undefined;
  return bars.map((bar) => {
    // Unlike dynamics, a key counts in the very bar that sets it. `??` keeps a key of 0
    // accidentals as a change: undefined, 2, undefined, 0 becomes undefined, 2, 2, 0.
    current = bar.keySignature?.accidentals ?? current;
    return current;
  });
}

/** The same record for as long as the track record stays the same. */
export const resolveTrackCarries = remember(
  ({ bars, isPercussion, percussionArticulations = [] }: TrackModel): TrackCarries => ({
    dynamics: dynamicsCarry(bars),
    bends: bendCarry(bars),
    pedals: bars.some((bar) => bar.sustainPedals) ? sustainPedalCarry(bars) : undefined,
    keys: inheritedStaffKeys(bars),
    percussionDigest: isPercussion ? percussionDigest(percussionArticulations) : "",
  }),
);

/** The time signature of a bar, 4/4 beyond the master bars. */
export const signatureAt = (bars: SongBars, bar: number): TimeSignature =>
  bars.timeSignatures[bar] ?? DEFAULT_TIME_SIGNATURE;
