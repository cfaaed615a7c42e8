import {
  type BarModel,
  type BeatModel,
  groupHeadIndex,
  HELD_FIELDS,
  isPlainRest,
  type KeySignature,
  type MasterBarModel,
  PLAYING_FIELDS,
  remember,
  resolveTimeSignatures,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  usualClef,
} from "@quavrelle/model";
import { type GlyphName, glyphAdvance, glyphMetrics, type Primitive } from "@quavrelle/paint";
import { becomesCommon, emitDigits } from "../bar/signatures.ts";
import { glyph } from "../draw.ts";
import { resolveEndings } from "../marks/volta.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BarRange } from "../options.ts";
import { staffCenter } from "../staves.ts";
import type { AlignedBar, AlignedStaff, MultiRestGroup, MultiRestPlan } from "../types/aligned.ts";
import type { EngraveStaff } from "../types/context.ts";
import type { UnsupportedCollector } from "../unsupported.ts";

/** The runs of two or more bars that collapse into one rest, none of which hides anything that must show. */
export function resolveMultiRest(song: SongModel, staves: readonly EngraveStaff[]): MultiRestPlan {
  if (!isMultiRestEnabled(song, staves)) return NO_MULTI_REST;
  const tracks = tracksOf(staves);
  const { masterBars } = song;
  const keys = tracks.map((track) => resolveTrackKeys(masterBars, track));
  const tempoChanges = tempoChangesOf(song);
  const metreChanges = metreChangesOf(song);
  const endings = resolveEndings(masterBars);
  const groups: MultiRestGroup[] = [];
  let start: number | undefined;
  const close = (lastBar: number) => {
    if (start !== undefined && lastBar > start) groups.push({ startBar: start, lastBar });
    start = undefined;
  };
  for (const [bar, masterBar] of masterBars.entries()) {
    const fits =
      !endings[bar] &&
      !hasMarks(masterBar) &&
      !metreChanges[bar] &&
      tracks.every((track, index) => canHide(track, keys[index]!, bar));
    if (!fits || startsPassage(masterBar) || tempoChanges[bar]) close(bar - 1);
    if (!fits) continue;
    start ??= bar;
    if (endsPassage(masterBar)) close(bar);
  }
  close(masterBars.length - 1);
  return planOf(groups, masterBars.length);
}

function planOf(groups: readonly MultiRestGroup[], barCount: number): MultiRestPlan {
  if (groups.length === 0) return NO_MULTI_REST;
  const groupOf = new Array<MultiRestGroup | undefined>(barCount).fill(undefined);
  for (const group of groups) groupOf.fill(group, group.startBar, group.lastBar + 1);
  return { groups, groupOf };
}

/** Whether a track's bar can go without being shown: an empty one, in the clef and key of the bar before. */
function canHide(track: TrackModel, keys: readonly KeySignature[], bar: number): boolean {
  const current = track.bars[bar];
  if (!current || !isPlainRestBar(current)) return false;
  const previous = track.bars[bar - 1];
  return (
    !previous ||
    (isSameKey(keys[bar]!, keys[bar - 1]!) &&
      (current.clef ?? usualClef(track)) === (previous.clef ?? usualClef(track)) &&
      current.clefOttava === previous.clefOttava)
  );
}

const NO_MULTI_REST: MultiRestPlan = { groups: [], groupOf: [] };

const SYMBOL: readonly GlyphName[] = [
  "restHBarLeft",
  "restHBarMiddle",
  "restHBarMiddle",
  "restHBarMiddle",
  "restHBarRight",
];

const SYMBOL_WIDTH = SYMBOL.reduce((width, name) => width + glyphAdvance(name), 0);

/** The count stands this many line gaps above the staff. */
const COUNT_DISTANCE = 1.5;

/** A song has one setting for several instruments together, and one for each that is shown alone, by its first staff. */
function isMultiRestEnabled(song: SongModel, staves: readonly EngraveStaff[]): boolean {
  const [first, ...others] = new Set(staves.map(({ trackIndex }) => groupHeadIndex(song, trackIndex)));
  if (first === undefined) return false;
  return others.length === 0
    ? song.perTrackMultiBarRest?.includes(first) === true
    : song.multiTrackMultiBarRest === true;
}

/** The shown tracks, each once. */
const tracksOf = (staves: readonly EngraveStaff[]): readonly TrackModel[] => [
  ...new Set(staves.map((staff) => staff.track)),
];

/** Nothing sounds: neither a note nor a slap, nor what a simile mark repeats. */
const isSilent = (bar: BarModel | undefined): boolean =>
  bar !== undefined &&
  !bar.simileMark &&
  bar.voices.every(({ beats }) => beats.every((beat) => beat.isRest && !beat.deadSlapped));

/** Silent, and without texts, chords, pedals or anything else that a multi-bar rest would swallow. */
const isPlainRestBar = remember(
  (bar: BarModel): boolean =>
    isSilent(bar) &&
    !bar.sustainPedals &&
    !bar.soundChanges &&
    bar.voices.every(({ beats }) => beats.every((beat) => isPlainRest(beat) && !hasSigns(beat))),
);

/** Whether signs stand at a rest that say something of notes alone. */
const hasSigns = (beat: BeatModel): boolean =>
  [...PLAYING_FIELDS, ...HELD_FIELDS].some((field) => beat[field] !== undefined);

const isSameKey = (a: KeySignature, b: KeySignature): boolean =>
  a.accidentals === b.accidentals && a.mode === b.mode;

/** Whether a bar carries marks that must not be drawn over a rest of several bars. */
const hasMarks = (bar: MasterBarModel): boolean =>
  Boolean(bar.isFreeTime || bar.isAnacrusis || bar.section || bar.fermata?.length || bar.directions?.length);

/** Whether a bar ends in a line that must be seen. */
const endsPassage = ({ repeatEnd, isDoubleBar, barLineRight = "regular" }: MasterBarModel): boolean =>
  repeatEnd !== undefined || isDoubleBar === true || barLineRight !== "regular";

/** Whether a bar may open a rest of several bars but not continue one. */
const startsPassage = ({ repeatStart, barLineLeft = "regular" }: MasterBarModel): boolean =>
  repeatStart === true || barLineLeft !== "regular";

/** By bar: whether it brings a tempo that is not in force already, or words about it. */
function tempoChangesOf(song: SongModel): readonly boolean[] {
  let tempo = song.tempoBpm;
  return song.masterBars.map(({ tempoChanges = [] }) => {
    let isChanged = false;
    for (const { bpm, label } of tempoChanges) {
      isChanged ||= bpm !== tempo || Boolean(label?.trim());
      tempo = bpm;
    }
    return isChanged;
  });
}

/** By bar: whether its metre differs from that of the bar before. */
function metreChangesOf({ masterBars }: SongModel): readonly boolean[] {
  const signatures = resolveTimeSignatures(masterBars);
  const becomingCommon = becomesCommon(masterBars, signatures);
  return masterBars.map((bar, index) => {
    const previous = masterBars[index - 1];
    if (!previous) return false;
    const [before, now] = [signatures[index - 1]!, signatures[index]!];
    return (
      becomingCommon[index]! ||
      now.numerator !== before.numerator ||
      now.denominator !== before.denominator ||
      bar.tripletFeel !== previous.tripletFeel
    );
  });
}

/** Reports runs of rests that stay as they are though multi-bar rests are asked for. */
export function countUncollapsedMultiBarRest(
  song: SongModel,
  staves: readonly EngraveStaff[],
  multiRest: MultiRestPlan,
  collector: UnsupportedCollector,
): void {
  if (!isMultiRestEnabled(song, staves)) return;
  const tracks = tracksOf(staves);
  let length = 0;
  let isCollapsed = false;
  for (let bar = 0; bar <= song.masterBars.length; bar += 1) {
    if (tracks.every(({ bars }) => isSilent(bars[bar]))) {
      length += 1;
      isCollapsed ||= multiRest.groupOf[bar] !== undefined;
      continue;
    }
    if (length > 1 && !isCollapsed) collector.add("multi-bar-rest");
    length = 0;
    isCollapsed = false;
  }
}

/** The plan without the groups that a bar range cuts. */
export function clipMultiRest(plan: MultiRestPlan, { firstBar, lastBar }: BarRange): MultiRestPlan {
  const groups = plan.groups.filter((group) => group.startBar >= firstBar && group.lastBar <= lastBar);
  return groups.length === plan.groups.length ? plan : planOf(groups, plan.groupOf.length);
}

/** Whether a bar is hidden by the multi-bar rest that an earlier one shows. */
export function isHiddenByMultiRest(plan: MultiRestPlan, bar: number): boolean {
  const group = plan.groupOf[bar];
  return group !== undefined && group.startBar !== bar;
}

/** The bar whose end is seen where a shown bar ends: a multi-bar rest ends like its last bar. */
export const closingBar = (plan: MultiRestPlan, bar: number): number => plan.groupOf[bar]?.lastBar ?? bar;

/** Room that the sign keeps to signatures and repeat signs, on both sides together. */
const CLEARANCE = 0.8;

/** The least room of a bar that shows a multi-bar rest between the given pads, in staff spaces. */
export function multiRestBodyWidth(leftPad: number, rightPad: number, metrics: EngraveMetrics): number {
  const { marginBeforeFirstNote, marginAfterLastNote } = metrics;
  return SYMBOL_WIDTH + Math.max(marginBeforeFirstNote + marginAfterLastNote, leftPad + CLEARANCE + rightPad);
}

/** The height that the count needs above a staff, in staff spaces. */
export const multiRestNumberBand = (lineGap: number): number =>
  COUNT_DISTANCE * lineGap - glyphMetrics("timeSig0").bbox.y0;

/** The sign of a multi-bar rest with its count, on one staff. */
export function emitMultiRest(
  { middleX: center, restBars }: AlignedBar,
  staff: AlignedStaff,
  pxPerSpace: number,
): readonly Primitive[] {
  const middle = staffCenter(staff);
  let x = center - (SYMBOL_WIDTH / 2) * pxPerSpace;
  const symbol = SYMBOL.map((name) => {
    const piece = glyph(name, x, middle, pxPerSpace);
    x += glyphAdvance(name) * pxPerSpace;
    return piece;
  });
  const countY = staff.top - COUNT_DISTANCE * staff.lineGap;
  return [...symbol, ...emitDigits(String(restBars), center, 0, countY, pxPerSpace)];
}
