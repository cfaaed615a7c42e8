import {
  type BarModel,
  type BeatModel,
  clamp,
  DEFAULT_TIME_SIGNATURE,
  type Dynamics,
  isPickup,
  leadingBars,
  type PercussionArticulation,
  pickupTicks,
  remember,
  rememberPair,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SimileMark,
  type SongModel,
  simileMarkAt,
  type TimeSignature,
  type TrackModel,
  usualClef,
} from "@quavrelle/model";
import { resolveRightSign } from "./bar/bar-lines.ts";
import { becomesCommon } from "./bar/signatures.ts";
import {
  advanceBendCarryBar,
  bendCarryDigest,
  EMPTY_BEND_CARRY,
  isBent,
  isEmptyBendCarry,
} from "./bends/carry.ts";
import { Hash } from "./hash.ts";
import { type CarriedDynamics, dynamicsCarry, leadingDynamics } from "./marks/dynamics.ts";
import { underSimile } from "./marks/simile.ts";
import { type PedalCarry, pedalsUnder, sustainPedalCarry } from "./marks/sustain-pedal.ts";
import { tempoRampsOf, withInitialTempo } from "./marks/tempo.ts";
import { resolveEndings } from "./marks/volta.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";
import type { BendCarry } from "./types/bends.ts";
import type {
  ClefContext,
  EngraveStaff,
  MasterBarContext,
  MasterBarInput,
  StaffBarContext,
  TrackStaves,
  WrittenTimeSignature,
} from "./types/context.ts";

/** What the bar of that index inherits. */
export function contextAt(source: StaffSource, bar: number): StaffBarContext {
  const { song, track, songBars, carries, pedals, pickups, constants } = source;
  // Every edit does this for every bar of its track, and spreading the constants would take several times as long.
  return {
    staffKind: constants.staffKind,
    trackStaves: constants.trackStaves,
    hasSlashes: constants.hasSlashes,
    lineCount: constants.lineCount,
    tiedNoteDisplay: constants.tiedNoteDisplay,
    hideDynamics: constants.hideDynamics,
    hideUselessRests: constants.hideUselessRests,
    hideTupletBracket: constants.hideTupletBracket,
    chordDiagramsInScore: constants.chordDiagramsInScore,
    autoLetRing: constants.autoLetRing,
    widestText: constants.widestText,
    percussion: constants.percussion,
    percussionDigest: constants.percussionDigest,
    timeSignature: signatureAt(songBars, bar),
    pickupTicks: pickups.get(bar),
    beamingRule: song.masterBars[bar]?.beamingRule,
    isFirstBar: bar === 0,
    barNumberDigits: String(bar + 1).length,
    barNumberDisplay: track.bars[bar]?.barNumberDisplay ?? song.barNumberDisplay ?? "allBars",
    previousDynamics: carries.dynamics[bar],
    leadingDynamics: source.leadingDynamics?.[bar],
    bendCarry: source.bends[bar],
    sustainPedals: pedals?.[bar]?.sustainPedals,
    sustainPedalDown: pedals?.[bar]?.isDown ?? false,
    simileMark: carries.similes?.[bar],
    clefs: clefContextAt(source, bar),
    masterBar: songBars.inputs[bar]!,
  };
}

function clefContextAt(
  { track, songBars, carries, constants }: StaffSource,
  bar: number,
): ClefContext | undefined {
  const isPitched = constants.staffKind === "standard";
  if (!isPitched && constants.staffKind !== "percussion") return undefined;
  const keyAt = (index: number) => (isPitched ? (carries.keys[index] ?? songBars.keys[index] ?? 0) : 0);
  const current = track.bars[bar];
  const previous = track.bars[bar - 1];
  return {
    clef: current?.clef ?? usualClef(track),
    clefOttava: current?.clefOttava,
    previousClef: previous && (previous.clef ?? usualClef(track)),
    previousClefOttava: previous?.clefOttava,
    keySignature: keyAt(bar),
    previousKeySignature: bar === 0 ? 0 : keyAt(bar - 1),
    nextKeySignature: bar + 1 < songBars.inputs.length ? keyAt(bar + 1) : undefined,
    pitch: isPitched
      ? {
          tuning: track.tuning,
          capo: track.capo ?? 0,
          transposition: track.transposition ?? 0,
          displayTransposition: track.displayTransposition ?? 0,
        }
      : undefined,
  };
}

/** All from which the contexts of a staff's bars are made. */
interface StaffSource {
  readonly song: SongModel;
  readonly track: TrackModel;
  readonly songBars: SongBars;
  readonly carries: TrackCarries;
  /** Undefined where nothing is bent. */
  readonly bends: readonly (BendCarry | undefined)[];
  readonly pedals: PedalCarry | undefined;
  readonly leadingDynamics: readonly (Dynamics | undefined)[] | undefined;
  /** The lengths of pickups by bar. */
  readonly pickups: ReadonlyMap<number, number | undefined>;
  readonly constants: StaffConstants;
  /** Equal keys mean equal constants. */
  readonly constantsKey: string;
}

export function staffSourceOf(
  song: SongModel,
  options: EngraveOptions,
  staff: EngraveStaff,
  staves: readonly EngraveStaff[],
): StaffSource {
  const { track } = staff;
  const carries = resolveTrackCarries(track);
  const constants = constantsOf(song, options, staff, staves, carries);
  const pedals = pedalsUnder(staff, staves, carries.pedals);
  // Its own pedals stay the same for as long as the track does.
  const leading = leadingDynamics(song, staff.trackIndex, carries.dynamics);
  const shownPedals = pedals === carries.pedals ? "own" : pedals;
  const songBars = resolveSongBars(song);
  const pickups = new Map(songBars.pickups.map((bar) => [bar, pickupTicks(song, bar)]));
  return {
    song,
    track,
    songBars,
    carries,
    bends: bendCarries(track, song.masterBars),
    pedals,
    leadingDynamics: leading,
    pickups,
    constants,
    constantsKey: JSON.stringify([
      { ...constants, percussion: undefined },
      song.barNumberDisplay,
      shownPedals,
      leading,
      [...pickups.values()],
    ]),
  };
}

/** The part of a bar's context that is the same along the whole staff. */
type StaffConstants = Pick<
  StaffBarContext,
  | "staffKind"
  | "trackStaves"
  | "hasSlashes"
  | "lineCount"
  | "tiedNoteDisplay"
  | "hideDynamics"
  | "hideUselessRests"
  | "hideTupletBracket"
  | "chordDiagramsInScore"
  | "autoLetRing"
  | "widestText"
  | "percussion"
  | "percussionDigest"
>;

function constantsOf(
  song: SongModel,
  options: EngraveOptions,
  staff: EngraveStaff,
  staves: readonly EngraveStaff[],
  carries: TrackCarries,
): StaffConstants {
  const isPercussion = staff.kind === "percussion";
  return {
    staffKind: staff.kind,
    trackStaves: trackStavesOf(staves, staff.trackIndex),
    hasSlashes: staves.some(({ kind, trackIndex }) => kind === "slash" && trackIndex === staff.trackIndex),
    lineCount: staff.lineCount,
    tiedNoteDisplay: options.tiedNoteDisplay,
    hideDynamics: song.hideDynamics === true,
    hideUselessRests: song.hideUselessRests === true,
    hideTupletBracket: song.hideTupletBracket === true,
    chordDiagramsInScore: song.chordDiagramsInScore === true,
    autoLetRing: staff.track.autoLetRing === true,
    widestText: carries.hasLongText ? widestTextOf(options) : WIDEST_TEXT,
    percussion: isPercussion ? { articulations: staff.track.percussionArticulations ?? [] } : undefined,
    percussionDigest: isPercussion ? carries.percussionDigest : "",
  };
}

/**
 * Little more than half of the page, so that a text fits beside others. In steps: each width measures the bars of
 * a track with long texts anew.
 */
function widestTextOf(options: EngraveOptions): number {
  if (options.layoutMode === "horizontal") return WIDEST_TEXT;
  const page = options.width / pixelsPerSpace(options) - 2 * options.metrics.pageMargin;
  return clamp(10 * Math.floor(0.06 * page), 20, WIDEST_TEXT);
}

/** As wide as a text ever gets before it takes another line, in staff spaces. */
const WIDEST_TEXT = 70;

/** Letters that fit in any line. */
const SHORT_TEXT = 16;

function trackStavesOf(staves: readonly EngraveStaff[], trackIndex: number): TrackStaves {
  const kinds = new Set(staves.filter((staff) => staff.trackIndex === trackIndex).map((staff) => staff.kind));
  if (kinds.has("standard") && kinds.has("tab")) return "both";
  return (["standard", "tab", "slash"] as const).find((kind) => kinds.has(kind)) ?? "percussion";
}

/*
 * What bars inherit from the bars before them, computed once for each list of master bars and each track record
 * and then remembered with it: after an edit only what changed is looked through again.
 */

/** What all staves share, by bar. */
interface SongBars {
  readonly timeSignatures: readonly TimeSignature[];
  /** Accidentals of the song's key. */
  readonly keys: readonly number[];
  readonly inputs: readonly MasterBarInput[];
  readonly pickups: readonly number[];
}

/** The same record for as long as the master bars and the song's tempo stay the same. */
function resolveSongBars(song: SongModel): SongBars {
  const tempo = `${song.tempoBpm} ${song.tempoLabel ?? ""}`;
  const known = songBarsOf.get(song.masterBars);
  if (known?.tempo === tempo) return known.bars;
  const bars = buildSongBars(song);
  songBarsOf.set(song.masterBars, { tempo, bars });
  return bars;
}

const songBarsOf = new WeakMap<
  SongModel["masterBars"],
  { readonly tempo: string; readonly bars: SongBars }
>();

function buildSongBars(song: SongModel): SongBars {
  const timeSignatures = resolveTimeSignatures(song.masterBars);
  const masterBars = song.masterBars.map((bar, index) =>
    index === 0
      ? { ...bar, tempoChanges: withInitialTempo(bar.tempoChanges, song.tempoBpm, song.tempoLabel) }
      : bar,
  );
  const ramps = tempoRampsOf(masterBars);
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
  const becomingCommon = becomesCommon(masterBars, timeSignatures);
  const isWritten = (index: number) =>
    becomingCommon[index]! || showsTimeSignature(song, timeSignatures, index);
  const writtenAt = (index: number): WrittenTimeSignature | undefined => {
    const bar = masterBars[index];
    if (!bar || !isWritten(index)) return undefined;
    return {
      timeSignature: timeSignatures[index]!,
      isCommon: bar.timeSignatureCommon === true,
      isFreeTime: bar.isFreeTime === true,
    };
  };
  const endings = resolveEndings(masterBars);
  const leading = leadingBars(song.masterBars);
  const inputs = masterBars.map((bar, index) => {
    const context: MasterBarContext = {
      showTimeSignature: isWritten(index),
      timeSignatureCommon: bar.timeSignatureCommon === true,
      nextTimeSignature: writtenAt(index + 1),
      isFreeTime: bar.isFreeTime === true,
      repeatStart: bar.repeatStart === true,
      repeatCount: bar.repeatEnd?.count ?? 0,
      isDoubleBar: bar.isDoubleBar === true,
      isLast: index === masterBars.length - 1,
      barLineLeft: bar.barLineLeft,
      barLineRight: bar.barLineRight,
      previousBarLineRight: rightSignOf(index - 1),
      alternateEndings: endings[index],
      previousAlternateEndings: endings[index - 1],
      nextAlternateEndings: endings[index + 1],
      isJumpedTo: index > 0 && leading[index] !== index - 1,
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
  const pickups = [...masterBars.keys()].filter((index) => isPickup(masterBars[index]));
  return { timeSignatures, keys, inputs, pickups };
}

function showsTimeSignature(song: SongModel, signatures: readonly TimeSignature[], bar: number): boolean {
  if (bar === 0) return true;
  const current = signatures[bar]!;
  const previous = signatures[bar - 1]!;
  return (
    current.numerator !== previous.numerator ||
    current.denominator !== previous.denominator ||
    (song.masterBars[bar]!.isFreeTime === true && song.masterBars[bar - 1]!.isFreeTime !== true)
  );
}

/** The time signature of a bar, 4/4 beyond the master bars. */
const signatureAt = (bars: SongBars, bar: number): TimeSignature =>
  bars.timeSignatures[bar] ?? DEFAULT_TIME_SIGNATURE;

/** What a track's bars inherit, by bar; undefined where a track has nothing of the kind. */
interface TrackCarries {
  readonly dynamics: readonly (CarriedDynamics | undefined)[];
  readonly pedals: PedalCarry | undefined;
  readonly similes: readonly (SimileMark | undefined)[] | undefined;
  /** Accidentals of the track's own key, undefined before it sets one. */
  readonly keys: readonly (number | undefined)[];
  readonly percussionDigest: string;
  readonly hasLongText: boolean;
}

/** The same record for as long as the track record stays the same. */
const resolveTrackCarries = remember(
  ({ bars, isPercussion, percussionArticulations = [] }: TrackModel): TrackCarries => {
    const similes = bars.some((bar) => bar.simileMark)
      ? bars.map((_, index) => simileMarkAt(bars, index))
      : undefined;
    return {
      dynamics: dynamicsCarry(heardBars(bars)),
      pedals: sustainPedalCarry(bars.map((bar) => bar.sustainPedals)),
      similes,
      keys: inheritedStaffKeys(bars),
      percussionDigest: isPercussion ? percussionDigest(percussionArticulations) : "",
      hasLongText: hasBeat(bars, ({ text }) => text !== undefined && text.length > SHORT_TEXT),
    };
  },
);

/** The bars without what simile marks cover. */
const heardBars = remember((bars: readonly BarModel[]) =>
  bars.some((bar) => bar.simileMark)
    ? bars.map((bar, index) => (simileMarkAt(bars, index) ? underSimile(bar) : bar))
    : bars,
);

/** What is bent as each bar begins, in the order in which they are played. */
const bendCarries = rememberPair(
  ({ bars }: TrackModel, masterBars: SongModel["masterBars"]): readonly (BendCarry | undefined)[] => {
    if (!hasBeat(bars, isBent)) return [];
    const leading = leadingBars(masterBars);
    const ends: BendCarry[] = [];
    return heardBars(bars).map((bar, index) => {
      const carry = ends[leading[index] ?? index - 1] ?? EMPTY_BEND_CARRY;
      ends.push(advanceBendCarryBar(carry, bar));
      return isEmptyBendCarry(carry) ? undefined : carry;
    });
  },
);

function inheritedStaffKeys(bars: readonly BarModel[]): readonly (number | undefined)[] {
  let current: number | undefined;
  return bars.map((bar) => {
    current = bar.keySignature?.accidentals ?? current;
    return current;
  });
}

const hasBeat = (bars: readonly BarModel[], isMeant: (beat: BeatModel) => boolean): boolean =>
  bars.some((bar) => bar.voices.some((voice) => voice.beats.some(isMeant)));

/*
 * Reuse keys: a measurement is taken over when the bar record is the same and these texts are equal. Whatever a
 * bar inherits must therefore stand in them. They are built for every bar after every edit, so they are cheap.
 */

export function barContextKey(context: StaffBarContext): string {
  const { timeSignature, beamingRule, masterBar } = context;
  const flags =
    flag(context.hideDynamics, "H") +
    flag(context.chordDiagramsInScore, "D") +
    flag(context.autoLetRing, "R") +
    flag(context.hideUselessRests, "U") +
    flag(context.hideTupletBracket, "T") +
    flag(context.hasSlashes, "S") +
    flag(context.isFirstBar, "1");
  return `${timeSignature.numerator}/${timeSignature.denominator}|${context.pickupTicks ?? ""}|${
    beamingRule ? `${beamingRule.duration}:${beamingRule.groups.join("-")}` : ""
  }|${context.tiedNoteDisplay}|${context.widestText}|${context.lineCount}|${context.barNumberDigits}:${context.barNumberDisplay}|${
    context.staffKind
  }:${context.trackStaves}:${clefsKey(context.clefs)}:${context.percussionDigest}|${masterBar.key}|${
    flags + dynamicsKey(context)
  }|${context.bendCarry ? bendCarryDigest(context.bendCarry) : ""}${
    context.sustainPedals?.map(({ position, type }) => position + type).join("-") ?? ""
  }${flag(context.sustainPedalDown, "P")}${context.simileMark ?? ""}`;
}

/** A voice that leads and is *f* is as good as one that has named no level. */
function dynamicsKey({ previousDynamics: carried, leadingDynamics: leading }: StaffBarContext): string {
  let key: string = leading ?? "";
  if (!carried) return key;
  key += carried.leader;
  for (const [index, voice] of carried.voices.entries()) {
    const isUsual = voice?.level === "f" && index === carried.leader && !leading;
    key += `${voice?.isInHairpin ? "<" : "."}${isUsual ? "" : (voice?.level ?? "")}`;
  }
  return key;
}

function clefsKey(clefs: ClefContext | undefined): string {
  if (!clefs) return "";
  const { pitch } = clefs;
  return `${clefs.clef},${clefs.clefOttava ?? ""},${clefs.previousClef ?? ""},${
    clefs.previousClefOttava ?? ""
  },${clefs.keySignature},${clefs.previousKeySignature},${clefs.nextKeySignature ?? ""},${
    pitch?.tuning?.join(".") ?? ""
  },${pitch ? `${pitch.capo},${pitch.transposition},${pitch.displayTransposition}` : ""}`;
}

export const masterBarInput = (context: MasterBarContext): MasterBarInput => ({
  context,
  key: masterBarKey(context),
});

export function masterBarKey(bar: MasterBarContext): string {
  const { section } = bar;
  return [
    flag(bar.showTimeSignature, "T"),
    flag(bar.timeSignatureCommon, "C"),
    writtenSignatureKey(bar.nextTimeSignature),
    flag(bar.isFreeTime, "F"),
    flag(bar.repeatStart, "S"),
    bar.repeatCount > 0 ? `E${bar.repeatCount}` : "",
    flag(bar.isDoubleBar, "D"),
    flag(bar.isLast, "L"),
    bar.barLineLeft ?? "",
    bar.barLineRight ?? "",
    bar.previousBarLineRight ?? "",
    endingsKey(bar.alternateEndings),
    endingsKey(bar.previousAlternateEndings),
    endingsKey(bar.nextAlternateEndings),
    flag(bar.isJumpedTo, "J"),
    bar.fermata?.map(({ offset, type }) => `${offset}${type}`).join("-") ?? "",
    section ? `${freeText(section.marker)}/${freeText(section.text)}` : "",
    bar.tempoChanges?.map(({ position, bpm, label }) => `${position}@${bpm}${freeText(label)}`).join("-") ??
      "",
    bar.tempoRamps
      ?.map(
        (ramp) =>
          `${ramp.markIndex ?? ""}${ramp.word ?? ""}${ramp.from}>${ramp.to}${flag(ramp.continues, "+")}`,
      )
      .join("-") ?? "",
    bar.directions?.join("-") ?? "",
    bar.displayScale === undefined ? "" : `W${bar.displayScale}`,
  ].join(",");
}

const writtenSignatureKey = (next: WrittenTimeSignature | undefined): string =>
  next
    ? `${next.timeSignature.numerator}/${next.timeSignature.denominator}${flag(next.isCommon, "C")}${flag(next.isFreeTime, "F")}`
    : "";

const flag = (isSet: boolean, letter: string) => (isSet ? letter : "");

/** A free text as part of a key: with its length in front when it could be taken for something else. */
const freeText = (text = "") => (/^\d|[',/:|@-]/.test(text) ? `${text.length}'${text}` : text);

const endingsKey = (endings: readonly number[] | undefined) => endings?.join("-") ?? "";

/** A short text that changes with a drum kit. */
export function percussionDigest(articulations: readonly PercussionArticulation[]): string {
  const hash = new Hash();
  hash.word(articulations.length);
  for (const articulation of articulations) {
    hash.word(articulation.staffLine);
    hash.text(articulation.noteHeadDefault ?? "");
    hash.text(articulation.noteHeadHalf ?? "");
    hash.text(articulation.noteHeadWhole ?? "");
    hash.text(articulation.techniqueSymbol ?? "");
    hash.text(articulation.techniqueSymbolPlacement ?? "");
  }
  return hash.state().join(".");
}
