import {
  type BarModel,
  type BeatModel,
  beatStarts,
  isWholeRest,
  leadsToNext,
  type VoiceModel,
} from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { smallHeadsSpan } from "../bends/helper-heads.ts";
import { arrowsBehind } from "../bends/shapes.ts";
import { slideMarkWidth } from "../links/emit-connections.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { TiedNoteDisplay } from "../options.ts";
import { graceBeatsOf } from "../pitch/bar-steps.ts";
import { alignStaffPrefixes } from "../pitch/head-columns.ts";
import { emptyStaffBeat } from "../pitch/staff-beats.ts";
import { beamCount } from "../rhythm/beams.ts";
import { avoidBeams, avoidRestCollisions, restGlyph, restOffsetOf } from "../rhythm/rests.ts";
import { drawsNoteheads } from "../staves.ts";
import type { StaffGeometry } from "../types/context.ts";
import {
  type BeamEdge,
  type ColumnCell,
  type FretText,
  type MeasuredBar,
  type StaffBeat,
  staffBeatKey,
  type TickColumn,
} from "../types/measured.ts";
import { dotsShiftOf, dotsWidthOf } from "./cells.ts";
import { fretMainWidth, fretOffset, fretRunWidth, fretsOf, sideBySide } from "./frets.ts";

/** Merges the voices of a bar into columns, one for each tick at which something starts. */
export function buildColumns(bar: BarModel, options: ColumnOptions): readonly TickColumn[] {
  const { metrics, barTicks, pickupTicks } = options;
  const end = Math.max(0, ...bar.voices.map(endOf));
  const barEnd = Math.max(pickupTicks ?? barTicks, end);
  const lacksBeat = pickupTicks !== undefined && end > 0 && end < pickupTicks;
  const groups = groupByColumn(collectEvents(bar, options.staffBeats).sort(compareEvents));
  return groups.map((events, index) => {
    const { tick, graceIndex } = events[0]!;
    const built = buildCells(events, bar.voices.length, options);
    const cells = avoidBeams(
      avoidRestCollisions(built, options.staff, metrics),
      (cell) => options.beamEdges.get(staffBeatKey(cell.voiceIndex, cell.beatIndex)),
      options.staff,
      metrics,
    );
    let leading = 0;
    let width = 0;
    for (const cell of cells) {
      leading = Math.max(leading, cell.leadingWidth);
      width = Math.max(width, cellWidthOf(cell, metrics));
    }
    const next = groups[index + 1]?.[0]?.tick;
    const ticks = next === undefined ? Math.max(1, barEnd - tick) : next - tick;
    const hasRoomBehind = lacksBeat && next === undefined;
    return {
      tick,
      isGrace: graceIndex >= 0,
      graceIndex: Math.max(0, graceIndex),
      ticks: graceIndex >= 0 ? 0 : ticks,
      width: leading + width + (hasRoomBehind ? metrics.minColumnWidth : 0),
      leading,
      textRoom: hasRoomBehind ? ROOM_TO_WRITE : 0,
      cells,
    };
  });
}

/** From the last beat of a pickup to its end, where the cursor can write another. Staff spaces. */
const ROOM_TO_WRITE = 4.5;

/** A whole rest lasts as long as its bar, however long that is. */
const endOf = (voice: VoiceModel): number => (isWholeRest(voice) ? 0 : beatStarts(voice).at(-1)!);

export interface ColumnOptions {
  /** Its notes may take longer. */
  readonly barTicks: number;
  /** Undefined in other bars. */
  readonly pickupTicks: number | undefined;
  readonly metrics: EngraveMetrics;
  readonly tiedNoteDisplay: TiedNoteDisplay;
  /** By `staffBeatKey`; undefined on tablature. */
  readonly staffBeats: ReadonlyMap<string, StaffBeat> | undefined;
  /** By `staffBeatKey`. */
  readonly flaggedBeside: ReadonlySet<string>;
  /** By `staffBeatKey`: the beams that span rests. */
  readonly beamEdges: ReadonlyMap<string, BeamEdge>;
  /** The voices of which nothing is drawn, not even their rests. */
  readonly uselessRests: ReadonlySet<number>;
  /** By `staffBeatKey`: the dots of notes whose rhythm is not their own but that of a tablature's row. */
  readonly rowDots: ReadonlyMap<string, number> | undefined;
  readonly staff: StaffGeometry;
  readonly isPercussion: boolean;
}

/** A beat or grace step on its way into its column. */
interface Event {
  readonly beat: BeatModel;
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** −1 for the beat itself. */
  readonly graceIndex: number;
  readonly isAcciaccatura: boolean;
  readonly tick: number;
  readonly staffBeat: StaffBeat | undefined;
  readonly nextStaffBeat: StaffBeat | undefined;
  /** Shows a tie to the next beat of its voice. */
  readonly isTiedToNext: boolean;
}

function collectEvents(bar: BarModel, staffBeats: ColumnOptions["staffBeats"]): Event[] {
  const events: Event[] = [];
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    const starts = beatStarts(voice);
    for (const [beatIndex, beat] of voice.beats.entries()) {
      const tick = starts[beatIndex]!;
      const graceBeats = graceBeatsOf(beat.grace);
      for (const [graceIndex, graceBeat] of graceBeats.entries()) {
        events.push({
          beat: graceBeat,
          voiceIndex,
          beatIndex,
          graceIndex,
          isAcciaccatura: beat.grace?.type === "beforeBeat" && graceBeats.length === 1,
          tick,
          staffBeat: staffBeats?.get(staffBeatKey(voiceIndex, beatIndex, true, graceIndex)),
          nextStaffBeat: undefined,
          isTiedToNext: false,
        });
      }
      events.push({
        beat,
        voiceIndex,
        beatIndex,
        graceIndex: -1,
        isAcciaccatura: false,
        tick,
        staffBeat: staffBeats?.get(staffBeatKey(voiceIndex, beatIndex)),
        nextStaffBeat: staffBeats?.get(staffBeatKey(voiceIndex, beatIndex + 1)),
        isTiedToNext: staffBeats !== undefined && isTied(voice.beats[beatIndex + 1]),
      });
    }
  }
  return events;
}

const isTied = (beat: BeatModel | undefined): boolean =>
  beat?.notes.some((note) => note.tiedToPrevious) === true;

function groupByColumn(events: readonly Event[]): Event[][] {
  const groups: Event[][] = [];
  for (const event of events) {
    const last = groups.at(-1);
    if (last && compareEvents(last[0]!, event) === 0) last.push(event);
    else groups.push([event]);
  }
  return groups;
}

function compareEvents(a: Event, b: Event): number {
  if (a.tick !== b.tick) return a.tick - b.tick;
  if (a.graceIndex === b.graceIndex) return 0;
  return orderInTick(a) < orderInTick(b) ? -1 : 1;
}

/** Grace steps stand before the beats of their tick. */
const orderInTick = (event: Event) => (event.graceIndex < 0 ? Number.POSITIVE_INFINITY : event.graceIndex);

function buildCells(events: readonly Event[], voiceCount: number, options: ColumnOptions): ColumnCell[] {
  const { metrics, staff } = options;
  const texts = events.map(({ beat, beatIndex, graceIndex }) =>
    drawsNoteheads(staff.kind) || beat.isRest
      ? NO_FRETS
      : fretsOf(beat, beatIndex, graceIndex < 0 ? options.tiedNoteDisplay : "hidden"),
  );
  const isSlapped = events.some(({ beat }) => beat.deadSlapped);
  let fretAxisWidth = isSlapped && !drawsNoteheads(staff.kind) ? metrics.deadSlapWidth : 0;
  for (const fret of texts.flat()) fretAxisWidth = Math.max(fretAxisWidth, fretMainWidth(fret, metrics));
  const frets = sideBySide(texts, fretAxisWidth, metrics);
  // Keeps a note with an accidental off the next one, also where a system has no width to spare.
  const clearance = 2 * metrics.tabNumberGap;
  const staffBeats = alignStaffPrefixes(
    events.map((event) => event.staffBeat),
    options.isPercussion,
  );
  // Rests stand under the heads of the other voices, not under their accidentals.
  const restPrefix = Math.max(
    0,
    ...staffBeats.map((beat) =>
      beat && beat.heads.length > 0 ? beat.prefixWidth + beat.accidentalWidth : 0,
    ),
  );
  const bodyWidths = events.map(({ beat, graceIndex }, index) => {
    const width = bodyWidthOf(beat.isRest === true, frets[index]!, fretAxisWidth, staffBeats[index], metrics);
    if (beat.isRest) return Math.max(width, restPrefix + glyphAdvance(restGlyph(beat.duration)));
    return width * (graceIndex < 0 ? 1 : metrics.graceScale);
  });
  const isLone = events.reduce((sum, { beat }) => sum + beat.notes.length, 0) === 1;
  const shownVoices = voiceCount - options.uselessRests.size;
  const notesWidth = Math.max(0, ...bodyWidths.filter((_, index) => !events[index]!.beat.isRest));

  return events.map((event, index) => {
    const { beat, voiceIndex } = event;
    const isGrace = event.graceIndex >= 0;
    const isRest = beat.isRest === true;
    const staffBeat = staffBeats[index];
    const heads = (!isRest && staffBeat) || NO_HEADS;
    const scale = isGrace ? metrics.graceScale : 1;
    const hasNotes = heads.heads.length > 0 || frets[index]!.length > 0;
    const bodyWidth = bodyWidths[index]!;
    return {
      voiceIndex,
      beatIndex: event.beatIndex,
      isGrace,
      graceIndex: Math.max(0, event.graceIndex),
      isRest,
      deadSlapped: beat.deadSlapped === true,
      uselessRest: isRest && options.uselessRests.has(voiceIndex),
      duration: beat.duration,
      dots: isGrace ? 0 : dotsOf(event, options.rowDots),
      frets: frets[index]!,
      fretAxisWidth,
      heads: heads.heads,
      accidentals: heads.accidentals,
      accidentalWidth: heads.accidentalWidth,
      fingerings: heads.fingerings,
      ghostSteps: heads.ghostSteps,
      prefixWidth: isRest ? restPrefix : heads.prefixWidth,
      articulations: heads.articulations,
      stemEnd: heads.stemEnd,
      bendHeads: heads.bendHeads,
      whammyHeads: heads.whammyHeads,
      techniques: heads.techniques,
      stemDirection: staffBeat?.direction ?? "down",
      isAcciaccatura: event.isAcciaccatura,
      hasFlagBeside: isGrace
        ? hasNotes && staffBeat?.direction === "up" && beamCount(beat.duration) > 0
        : options.flaggedBeside.size > 0 &&
          options.flaggedBeside.has(staffBeatKey(voiceIndex, event.beatIndex)),
      contentWidth: Math.max(metrics.minColumnWidth * scale, bodyWidth + (hasNotes ? clearance : 0)),
      bodyWidth,
      notesWidth: isRest ? bodyWidth : notesWidth,
      leadingWidth: isGrace ? 0 : leadingWidthOf(beat, metrics),
      linkWidth: isRest
        ? 0
        : Math.max(
            linkWidthOf(event, isLone, metrics) * scale,
            besideRoom(frets[index]!) * scale,
            staff.kind === "tab" ? arrowsWidthOf(beat, isGrace) : 0,
          ),
      restOffset: isRest ? restOffsetOf(voiceIndex, shownVoices, metrics) : 0,
      restAvoided: false,
    };
  });
}

const dotsOf = ({ beat, voiceIndex, beatIndex }: Event, rowDots: ColumnOptions["rowDots"]): number =>
  (rowDots && !beat.isRest ? rowDots.get(staffBeatKey(voiceIndex, beatIndex)) : beat.dots) ?? 0;

/** Frets side by side stand nearer to each other than to the next ones. Staff spaces. */
const besideRoom = (frets: readonly FretText[]) => (frets.some(({ beside }) => beside) ? 1 : 0);

const NO_FRETS: readonly FretText[] = [];

/** What lends a cell its heads where the staff has none. */
const NO_HEADS = emptyStaffBeat(0, 0, false);

/** The room that a beat's notes take themselves, in staff spaces. */
function bodyWidthOf(
  isRest: boolean,
  frets: readonly FretText[],
  axisWidth: number,
  staffBeat: StaffBeat | undefined,
  metrics: EngraveMetrics,
): number {
  if (isRest) return metrics.minColumnWidth;
  if (staffBeat) {
    const { prefixWidth, accidentalWidth, headWidth, suffixWidth } = staffBeat;
    return prefixWidth + accidentalWidth + headWidth + suffixWidth || metrics.minColumnWidth;
  }
  if (frets.length === 0) return metrics.minColumnWidth;
  let width = 0;
  for (const fret of frets) {
    width = Math.max(width, fretOffset(fret, axisWidth, metrics) + fretRunWidth(fret, metrics));
  }
  return width;
}

/** Room for a strum, or for a slide into the notes, before the beat. */
function leadingWidthOf(beat: BeatModel, metrics: EngraveMetrics): number {
  const strum = beat.strum ? metrics.strumArrowSize + metrics.preNoteGap : 0;
  const slidesIn = beat.notes.some((note) => note.slide?.in);
  return slidesIn ? strum + metrics.slideWidth : strum;
}

/**
 * Room for what leads on from the notes of a beat: for its ties and slurs, and for a slide that ends before the next
 * beat, at its accidentals or in the air.
 */
function linkWidthOf(
  { beat, graceIndex, isTiedToNext, nextStaffBeat }: Event,
  isLone: boolean,
  metrics: EngraveMetrics,
): number {
  const endsAtSigns = nextStaffBeat && nextStaffBeat.prefixWidth + nextStaffBeat.accidentalWidth > 0;
  const isBetweenLoneNotes = isLone && graceIndex < 0 && (nextStaffBeat?.heads.length ?? 1) === 1;
  const loneArc = endsAtSigns ? ARC_TO_SIGNS : LONE_ARC;
  const arc = isBetweenLoneNotes ? loneArc : LEAST_LINK;
  let width = isTiedToNext ? arc : 0;
  for (const { slide, hammerPullToNext } of beat.notes) {
    if (hammerPullToNext) width = Math.max(width, arc);
    if (!slide?.out) continue;
    if (!leadsToNext(slide.out))
      width = Math.max(width, slideMarkWidth(slide.out, metrics) + 2 * metrics.onNoteGap);
    else width = Math.max(width, endsAtSigns ? metrics.slideWidth : LEAST_LINK);
  }
  return width;
}

/** Room on tablature for the arrows of bends, which stand side by side, and are no smaller at grace notes. */
const arrowsWidthOf = ({ notes }: BeatModel, isGrace: boolean): number =>
  Math.max(
    0,
    ...notes.map(({ bend, tiedToPrevious }) =>
      bend ? ARROW_WIDTH * arrowsBehind(bend, tiedToPrevious === true, isGrace) : 0,
    ),
  );

/** Staff spaces. */
const ARROW_WIDTH = 1.2;

/** What must be seen of a tie, a slur or a slide between its notes, in staff spaces. */
const LEAST_LINK = 1.7;

/** An arc between two lone notes needs less: it may reach over them, but not over accidentals. */
const LONE_ARC = 0.6;
const ARC_TO_SIGNS = 0.9;

/** All that a cell needs from where its body begins. */
function cellWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  const dotted = cell.notesWidth + dotsShiftOf(cell, metrics) + dotsWidthOf(cell, metrics);
  return Math.max(
    cell.contentWidth,
    dotted + cell.linkWidth,
    flaggedWidthOf(cell, metrics),
    smallHeadsSpan(cell, metrics),
  );
}

/** The part of it that is drawn on: the least that keeps the next beat off. */
export const cellInkWidthOf = (cell: ColumnCell, metrics: EngraveMetrics): number =>
  Math.max(
    cellNotesWidthOf(cell) + dotsShiftOf(cell, metrics) + dotsWidthOf(cell, metrics) + cell.linkWidth,
    // The slur of a grace note has a label, which often stands beside a chord.
    cell.isRest ? 0 : flaggedWidthOf(cell, metrics) + (cell.isGrace ? cell.linkWidth : 0),
    smallHeadsSpan(cell, metrics),
  );

/** The part of that which its notes or its rest take. */
export const cellNotesWidthOf = (cell: ColumnCell): number =>
  cell.isRest ? cell.prefixWidth + glyphAdvance(restGlyph(cell.duration)) : cell.notesWidth;

/** The notes with a flag that stands right of them. */
function flaggedWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  if (!cell.hasFlagBeside) return cell.bodyWidth;
  const scale = cell.isGrace ? metrics.graceScale : 1;
  return cell.bodyWidth + glyphAdvance("flag8thUp") * scale + FLAG_GAP;
}

/** After a flag, in staff spaces. */
const FLAG_GAP = 0.15;

/** The share of spare width that columns ask for: longer ones ask for more. */
export function stretchWeight(columns: readonly TickColumn[], metrics: EngraveMetrics): number {
  let weight = 0;
  for (const column of columns) weight += column.ticks ** metrics.rhythmPower;
  return weight;
}

/** The room that a bar needs when all its staves start and end their notes together. */
export function stackedBarMinWidth(measurements: readonly MeasuredBar[]): number {
  let left = 0;
  let right = 0;
  let width = 0;
  for (const bar of measurements) {
    left = Math.max(left, bar.leftPad);
    right = Math.max(right, bar.rightPad);
    width = Math.max(width, bar.minWidth);
  }
  for (const bar of measurements) {
    const padded = bar.minWidth + (left - bar.leftPad) + (right - bar.rightPad);
    if (padded > width + TOLERANCE) width = padded;
  }
  return width;
}

/** A gain below this is a rounding error. */
const TOLERANCE = 1e-9;
