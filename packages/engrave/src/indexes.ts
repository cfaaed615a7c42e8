import { leadingCount } from "@quavrelle/model";
import { glyphAdvance, type Rect } from "@quavrelle/paint";
import { bodyX, headCenterX, headStartX } from "./heads.ts";
import { restGlyph, restSpan } from "./rhythm/rests.ts";
import { staffBottomOf } from "./staves.ts";
import type { AlignedStaff, AlignedSystem, PlacedBar, PlacedColumn } from "./types/aligned.ts";
import type {
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  DrawnNote,
  EngravedAddress,
  HitBar,
  HitBeat,
  HitStaff,
  HitStaffBar,
  HitSystem,
} from "./types/document.ts";
import type { ColumnCell } from "./types/measured.ts";

/**
 * Where every beat of the systems stands in the document. Every edit moves many, and a view asks for few, so they are
 * looked for only then.
 */
export function buildAddressIndex(
  systems: readonly AlignedSystem[],
  trackCount: number,
  pxPerSpace: number,
): AddressIndex {
  const addressStaff = ({ kind }: AlignedStaff, staffIndex: number): AddressStaff => {
    const located = new Map<number, readonly AddressVoice[]>();
    return {
      kind,
      voicesIn(barIndex) {
        const voices = located.get(barIndex) ?? locateVoices(systems, staffIndex, barIndex, pxPerSpace);
        located.set(barIndex, voices);
        return voices;
      },
    };
  };
  // All systems have the same staves.
  const staves = systems[0]?.staves ?? [];
  const tracks = Array.from({ length: trackCount }, (): AddressStaff[] => []);
  for (const [index, staff] of staves.entries()) tracks[staff.trackIndex]!.push(addressStaff(staff, index));
  return { tracks: tracks.map((staves) => ({ staves })) };
}

interface GrowingVoice extends AddressVoice {
  readonly beats: BeatGeometry[];
  readonly graceBeats: BeatGeometry[][];
}

function locateVoices(
  systems: readonly AlignedSystem[],
  staffIndex: number,
  barIndex: number,
  pxPerSpace: number,
): readonly AddressVoice[] {
  const system = systems[leadingCount(systems, ({ lastBar }) => lastBar < barIndex)];
  const bars = system?.bars ?? [];
  const bar = bars[leadingCount(bars, (each) => each.barIndex <= barIndex) - 1];
  if (!system || !bar) return [];
  const staff = system.staves[staffIndex]!;
  const y = system.y + staff.top;
  const height = staffBottomOf(staff) - staff.top;
  const { trackIndex, columns: own, hiddenBars } = bar.staffAt(staffIndex);
  // Within a multi-bar rest.
  const offset = barIndex - bar.barIndex;
  const columns = (offset === 0 ? own : hiddenBars[offset - 1]) ?? [];
  if (columns.length === 0) {
    // A bar without beats shows a rest all the same, which stands for its first one.
    const address = { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 };
    const rect = { x: bar.contentX, y, width: bar.contentWidth, height };
    const width = glyphAdvance("restWhole") * pxPerSpace;
    const bodyRect = { ...rect, x: bar.middleX - width / 2, width };
    return [{ beats: [{ address, rect, bodyRect, notes: [], tick: 0 }], graceBeats: [] }];
  }
  const voices: GrowingVoice[] = [];
  for (const placed of columns) {
    const { cells, tick } = placed.column;
    const rect: Rect = { x: placed.x, y, width: placed.width, height };
    const x = bodyX(placed, pxPerSpace);
    for (const cell of cells) {
      while (voices.length <= cell.voiceIndex) voices.push({ beats: [], graceBeats: [] });
      const { beats, graceBeats } = voices[cell.voiceIndex]!;
      const address = addressOf(trackIndex, barIndex, cell);
      const body = bodySpan(cell, x, pxPerSpace);
      const sign = bar.restBars > 0 ? undefined : signHeight(cell, cells, staff, pxPerSpace);
      const geometry: BeatGeometry = {
        address,
        rect,
        bodyRect: { ...body, y, height },
        notes: notesOf(cell, placed, pxPerSpace),
        ...(sign && { sign: { ...body, y: system.y + sign.top, height: sign.bottom - sign.top } }),
        tick,
      };
      if (cell.isGrace) {
        graceBeats[cell.beatIndex] ??= [];
        graceBeats[cell.beatIndex]![cell.graceIndex] = geometry;
      } else {
        beats[cell.beatIndex] = geometry;
      }
    }
  }
  return voices;
}

function notesOf(cell: ColumnCell, placed: PlacedColumn, px: number): readonly DrawnNote[] {
  const { frets, heads, bendHeads, whammyHeads, isGrace } = cell;
  const x = bodyX(placed, px);
  if (frets.length > 0) {
    return frets.map(({ string, beside }) => {
      const note = { string, steps: (string - 1) * 2 };
      return beside && !isGrace
        ? { ...note, span: { x: x + beside.left * px, width: beside.width * px } }
        : note;
    });
  }
  const end = x + cell.bodyWidth * px;
  const before = { x, width: cell.prefixWidth * px };
  const after = { x: end, width: placed.x + placed.width - end };
  const small = [...bendHeads, ...whammyHeads].map(
    ({ at, steps, string }): DrawnNote => ({
      steps,
      string,
      span: at === "pre" ? before : after,
      isSmall: true,
    }),
  );
  const others = placed.column.cells.flatMap((other) => (other === cell ? [] : other.heads));
  const own = heads.map((head, index) => {
    const { steps } = head;
    // The second head of a harmonic has no string, and follows that of its note.
    const note = { steps, string: head.string ?? heads[index - 1]?.string };
    if (!others.some((other) => Math.abs(other.steps - steps) <= 1)) return note;
    const width = glyphAdvance(head.glyph) * px;
    return { ...note, span: { x: headCenterX(cell, head, x, cell.stemDirection, px) - width / 2, width } };
  });
  return [...small, ...own];
}

/** From the top to the bottom of what is drawn of a rest, in px of the system; undefined where nothing is. */
function signHeight(cell: ColumnCell, cells: readonly ColumnCell[], staff: AlignedStaff, pxPerSpace: number) {
  const { top, lineGap } = staff;
  if (cell.deadSlapped) return { top, bottom: staffBottomOf(staff) };
  const isSame = ({ isRest, uselessRest, duration, dots }: ColumnCell) =>
    isRest && !uselessRest && duration === cell.duration && dots === cell.dots;
  const drawn = cell.uselessRest ? cells.find(isSame) : cell;
  if (!drawn?.isRest) return undefined;
  const span = restSpan(drawn, { ...staff, lineGap: lineGap / pxPerSpace });
  return { top: top + span.top * lineGap, bottom: top + span.bottom * lineGap };
}

/**
 * From side to side of what is drawn of a beat; a rest is narrower than its room. Of notes whose frets are not shown it
 * is where those would stand.
 */
function bodySpan(cell: ColumnCell, x: number, pxPerSpace: number): Pick<Rect, "x" | "width"> {
  if (!cell.isRest && !cell.deadSlapped && cell.frets.length + cell.heads.length === 0) {
    const width = Math.max(cell.fretAxisWidth, HIDDEN_FRET);
    return { x: x + ((cell.fretAxisWidth - width) / 2) * pxPerSpace, width: width * pxPerSpace };
  }
  if (!cell.isRest || cell.deadSlapped) return { x, width: cell.bodyWidth * pxPerSpace };
  const width = glyphAdvance(restGlyph(cell.duration)) * pxPerSpace;
  return { x: headStartX(cell, x, pxPerSpace), width };
}

/** About as wide as one digit. Staff spaces. */
const HIDDEN_FRET = 1;

function addressOf(trackIndex: number, barIndex: number, cell: ColumnCell): EngravedAddress {
  const { voiceIndex, beatIndex, graceIndex } = cell;
  if (!cell.isGrace) return { trackIndex, barIndex, voiceIndex, beatIndex };
  if (graceIndex === 0) return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true };
  return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true, graceIndex };
}

/** The way back from a point of a system to a beat, in the system's own coordinates. */
export function hitSystem(system: AlignedSystem): HitSystem {
  const bars = system.bars.map((bar, index) =>
    hitBar(bar, system.bars[index + 1]?.x ?? bar.x + bar.width, system.staves.length),
  );
  return { top: 0, bottom: system.height, staves: staffBands(system), bars };
}

/** The same record when it does not move. */
export function translateHitSystem(hit: HitSystem, dy: number): HitSystem {
  if (dy === 0) return hit;
  return {
    ...hit,
    top: hit.top + dy,
    bottom: hit.bottom + dy,
    staves: hit.staves.map((staff) => ({
      ...staff,
      top: staff.top + dy,
      bottom: staff.bottom + dy,
      lineTop: staff.lineTop + dy,
    })),
  };
}

/** Bands that meet half-way between the staves and together fill the system's height. */
function staffBands({ staves, height }: AlignedSystem): HitStaff[] {
  const borders = staves.slice(1).map((staff, index) => (staffBottomOf(staves[index]!) + staff.top) / 2);
  return staves.map(({ trackIndex, kind, top, lineGap, lineCount }, index) => ({
    trackIndex,
    kind,
    top: borders[index - 1] ?? 0,
    bottom: borders[index] ?? height,
    lineTop: top,
    lineGap,
    lineCount,
  }));
}

/**
 * Spans its beats when someone asks for them. No closure: in the built program that would hold the system around the
 * bar, and with bars that stay through many edits every system that they ever stood in.
 */
class SpannedStaffBar implements HitStaffBar {
  readonly #bar: PlacedBar;
  readonly #staffIndex: number;
  readonly #end: number;
  #voices: HitStaffBar["voices"] | undefined;

  constructor(bar: PlacedBar, staffIndex: number, end: number) {
    this.#bar = bar;
    this.#staffIndex = staffIndex;
    this.#end = end;
  }

  get voices(): HitStaffBar["voices"] {
    this.#voices ??= spanBeats(this.#bar, this.#staffIndex, this.#end);
    return this.#voices;
  }
}

/** A bar that stays in its place keeps its spans. */
const hitBars = new WeakMap<PlacedBar, HitBar>();

function hitBar(bar: PlacedBar, end: number, staffCount: number): HitBar {
  const known = hitBars.get(bar);
  if (known?.end === end) return known;
  const { barIndex, x } = bar;
  const staves = Array.from({ length: staffCount }, (_, index) => new SpannedStaffBar(bar, index, end));
  const hit = { barIndex, x, end, staves };
  hitBars.set(bar, hit);
  return hit;
}

interface GrowingBeat extends HitBeat {
  end: number;
}

function toHitBeat({ isGrace, beatIndex, graceIndex }: ColumnCell, x: number, end: number): GrowingBeat {
  if (!isGrace) return { beatIndex, x, end };
  return graceIndex === 0
    ? { beatIndex, x, end, isGrace: true }
    : { beatIndex, x, end, isGrace: true, graceIndex };
}

/** Every beat reaches to the next one of its voice; the first and last to the ends of the bar. */
function spanBeats(bar: PlacedBar, staffIndex: number, end: number): HitStaffBar["voices"] {
  const voices: GrowingBeat[][] = [];
  for (const { x, column } of bar.staffAt(staffIndex).columns) {
    for (const cell of column.cells) {
      voices[cell.voiceIndex] ??= [];
      const beats = voices[cell.voiceIndex]!;
      const previous = beats.at(-1);
      if (previous) previous.end = x;
      beats.push(toHitBeat(cell, previous ? x : bar.x, end));
    }
  }
  return voices.flatMap((beats, voiceIndex) => [{ voiceIndex, beats }]);
}
