import {
  type BarModel,
  type BeatModel,
  graceStepsOf,
  heldGraceNote,
  isStringNote,
  LINK_REACH_BARS,
  leadsToNext,
  type NoteModel,
  type StemDirection,
  type VoiceModel,
} from "@quavrelle/model";
import { carriedBendOf, EMPTY_BEND_CARRY } from "../bends/carry.ts";
import { noteLineOf } from "../pitch/accidentals.ts";
import { drawsNoteheads } from "../staves.ts";
import type { BendCarry } from "../types/bends.ts";
import type { StaffKind } from "../types/context.ts";
import type {
  BarConnections,
  BarLink,
  BarSlideMark,
  LinkAnchor,
  LinkEnd,
  MeasuredBar,
  SystemLink,
  SystemMark,
} from "../types/measured.ts";
import { sideOverBarLine } from "./arcs.ts";

/**
 * The ties, hammer-ons and slides of a bar, and the notes that those of its neighbours lead to. Tablature has no
 * ties.
 */
export function measureBarConnections(
  bar: BarModel,
  staffKind: StaffKind,
  carry = EMPTY_BEND_CARRY,
  isJumpedTo = false,
): BarConnections {
  const found: MutableConnections = { links: [], marks: [], firstNotes: new Map(), lastNotes: new Map() };
  for (const voiceIndex of bar.voices.keys()) {
    connectVoice(bar, voiceIndex, drawsNoteheads(staffKind), carry, found);
  }
  if (found.firstNotes.size === 0) return NO_CONNECTIONS;
  return isJumpedTo ? { ...found, links: found.links.map(overJump) } : found;
}

const overJump = (link: BarLink): BarLink =>
  link.kind === "tie" && !link.from ? { ...link, isOverJump: true } : link;

/** Shared by every bar without notes that can be linked. */
const NO_CONNECTIONS: BarConnections = {
  links: [],
  marks: [],
  firstNotes: new Map(),
  lastNotes: new Map(),
};

type MutableConnections = {
  readonly links: BarLink[];
  readonly marks: BarSlideMark[];
  readonly firstNotes: Map<string, LinkAnchor>;
  readonly lastNotes: Map<string, LinkAnchor>;
};

function connectVoice(
  bar: BarModel,
  voiceIndex: number,
  drawsTies: boolean,
  carry: BendCarry,
  found: MutableConnections,
): void {
  const voice = bar.voices[voiceIndex]!;
  const strings = anchorsByString(voice);
  const side = arcSide(bar, voiceIndex);
  for (const [string, anchors] of strings) {
    const key = anchorKey(voiceIndex, string);
    found.firstNotes.set(key, anchors[0]!);
    found.lastNotes.set(key, anchors.at(-1)!);
  }
  for (const [beatIndex, beat] of voice.beats.entries()) {
    if (beat.isRest) continue;
    if (beat.grace) linkGraceNotes(beat, beatIndex, voiceIndex, strings, found.links);
    for (const note of beat.notes) {
      if (!(note.tiedToPrevious || note.hammerPullToNext || note.slide)) continue;
      const string = noteLineOf(note);
      const anchors = strings.get(string)!;
      const index = anchors.findIndex((anchor) => anchor.beat === beatIndex);
      const own = anchors[index]!;
      if (note.tiedToPrevious && drawsTies) {
        const from = graceNoteBefore(beat, beatIndex, note) ?? anchors[index - 1];
        const clearOfBend = tieSide(note, from && notesAt(voice, from), voiceIndex, carry);
        const voiceSide = from?.graceIndex === undefined ? side : undefined;
        const tie = { voiceIndex, string, from, to: own, side: voiceSide ?? clearOfBend };
        found.links.push({ kind: "tie", variant: "", ...tie });
      }
      const place = { voiceIndex, string, own, next: anchors[index + 1], side };
      linkToNext(note, place, found.links);
      markSlides(note, place, found.marks);
    }
  }
}

/** A note on its way into the links of a bar. */
interface Place {
  readonly voiceIndex: number;
  readonly string: number;
  readonly own: LinkAnchor;
  readonly next: LinkAnchor | undefined;
  readonly side: StemDirection | undefined;
}

function linkToNext(note: NoteModel, { voiceIndex, string, own, next, side }: Place, links: BarLink[]): void {
  const link = { voiceIndex, string, from: own, to: next, side };
  if (note.hammerPullToNext) links.push({ kind: "hammerPull", variant: "", ...link });
  const out = note.slide?.out;
  if (leadsToNext(out)) links.push({ kind: "slide", variant: out, ...link });
}

function markSlides({ slide }: NoteModel, { voiceIndex, string, own }: Place, marks: BarSlideMark[]): void {
  const mark = { voiceIndex, string, beat: own.beat };
  if (slide?.in) marks.push({ kind: "slideIn", variant: slide.in, ...mark });
  if (slide?.out && !leadsToNext(slide.out)) marks.push({ kind: "slideOut", variant: slide.out, ...mark });
}

/**
 * Grace notes lead to the next one on their string, or else to the beat that they belong to. In every voice their arcs keep
 * away from their stems: flags stand there.
 */
function linkGraceNotes(
  { grace }: BeatModel,
  beat: number,
  voiceIndex: number,
  strings: AnchorsByString,
  links: BarLink[],
): void {
  const steps = graceStepsOf(grace);
  for (const [graceIndex, notes] of steps.entries()) {
    for (const note of notes) {
      if (!isStringNote(note) || !(note.hammerPullToNext || note.slide)) continue;
      const { string, fret } = note;
      const nextStep = steps.findIndex(
        (step, index) => index > graceIndex && step.some((other) => other.string === string),
      );
      const nextGrace = steps[nextStep]?.find((other) => other.string === string);
      const next = nextGrace
        ? { beat, fret: nextGrace.fret ?? 0, graceIndex: nextStep }
        : strings.get(string)?.find((anchor) => anchor.beat >= beat);
      linkToNext(note, { voiceIndex, string, own: { beat, fret, graceIndex }, next, side: undefined }, links);
    }
  }
}

/** The grace note of a beat from which a tie to its note comes. */
function graceNoteBefore(own: BeatModel, beat: number, note: NoteModel): LinkAnchor | undefined {
  const held = heldGraceNote(own, note);
  if (!held) return undefined;
  const graceIndex = graceStepsOf(own.grace).findIndex((notes) => notes.includes(held));
  return { beat, fret: held.fret ?? 0, graceIndex };
}

/**
 * Ties from a bent note go below it: its arrow stands above. The note before the first one of a bar is known by the
 * bends that the bar inherits.
 */
function tieSide(
  note: NoteModel,
  before: readonly NoteModel[] | undefined,
  voiceIndex: number,
  carry: BendCarry,
): StemDirection | undefined {
  const line = noteLineOf(note);
  const isBent = before
    ? before.some((other) => other.bend && noteLineOf(other) === line)
    : (carriedBendOf(carry, voiceIndex, note) ?? 0) > 0;
  return isBent ? "down" : undefined;
}

const notesAt = ({ beats }: VoiceModel, { beat, graceIndex }: LinkAnchor): readonly NoteModel[] =>
  (graceIndex === undefined ? beats[beat]?.notes : graceStepsOf(beats[beat]?.grace)[graceIndex]) ?? [];

/** Arcs of the odd voices go above their notes and those of the even ones below, when several voices play. */
function arcSide({ voices }: BarModel, voiceIndex: number): StemDirection | undefined {
  const isShared = voices.some(
    ({ beats }, other) => other !== voiceIndex && beats.some((beat) => !beat.isRest),
  );
  if (!isShared) return undefined;
  return voiceIndex % 2 === 0 ? "up" : "down";
}

type AnchorsByString = ReadonlyMap<number, readonly LinkAnchor[]>;

/** The notes of a voice by their string, one for each beat. */
function anchorsByString({ beats }: VoiceModel): AnchorsByString {
  const strings = new Map<number, LinkAnchor[]>();
  for (const [beat, { isRest, notes }] of beats.entries()) {
    if (isRest) continue;
    for (const note of notes) {
      const string = noteLineOf(note);
      const anchor = { beat, fret: isStringNote(note) ? note.fret : 0, graceIndex: undefined };
      const anchors = strings.get(string);
      if (!anchors) strings.set(string, [anchor]);
      else if (anchors.at(-1)!.beat !== beat) anchors.push(anchor);
    }
  }
  return strings;
}

/** Names a string of a voice in the maps of a bar's first and last notes. */
const anchorKey = (voiceIndex: number, string: number): string => `${voiceIndex}:${string}`;

/**
 * The links that one staff shows in a system. An end that lies outside it, or before a jump, is undefined; a link
 * without a note at either end is left out.
 */
export function resolveSystemLinks(
  bars: readonly (MeasuredBar | undefined)[],
  firstBar: number,
  lastBar: number,
): readonly SystemLink[] {
  const inside = (end: LinkEnd) => (end.bar >= firstBar && end.bar <= lastBar ? end : undefined);
  const links: SystemLink[] = [];
  // A link is kept with one of its notes, which may be the one outside the system.
  for (let bar = firstBar - 1; bar <= lastBar + LINK_REACH_BARS; bar += 1) {
    for (const link of bars[bar]?.connections.links ?? []) {
      const source = link.isOverJump ? undefined : resolveFrom(bars, bar, link);
      const target = resolveTo(bars, bar, link);
      if (!target || !(source || link.isOverJump)) continue;
      const from = source && inside(source);
      const to = inside(target);
      if (!from && !to) continue;
      const resolved = { ...link, from, to, ascending: target.fret >= (source?.fret ?? 0) };
      // Tablature has no stem plan.
      const isOverBarLine = from && to && from.bar !== to.bar && bars[bar]!.stemPlan === null;
      const side = isOverBarLine
        ? sideOverBarLine(resolved, bars[from.bar]!.columns, bars[to.bar]!.columns)
        : link.side;
      links.push({ ...resolved, side });
    }
  }
  return links;
}

/** Where a link starts: in its own bar, or at the last note of its string before that. */
function resolveFrom(
  bars: readonly (MeasuredBar | undefined)[],
  bar: number,
  link: BarLink,
): LinkEnd | undefined {
  if (link.from) return locate(link.from, bar);
  const key = anchorKey(link.voiceIndex, link.string);
  for (let before = bar - 1; before >= bar - LINK_REACH_BARS; before -= 1) {
    const last = bars[before]?.connections.lastNotes.get(key);
    if (last) return locate(last, before);
  }
  return undefined;
}

function resolveTo(
  bars: readonly (MeasuredBar | undefined)[],
  bar: number,
  link: BarLink,
): LinkEnd | undefined {
  if (link.to) return locate(link.to, bar);
  const key = anchorKey(link.voiceIndex, link.string);
  return locate(bars[bar + 1]?.connections.firstNotes.get(key), bar + 1);
}

const locate = (anchor: LinkAnchor | undefined, bar: number): LinkEnd | undefined =>
  anchor && { ...anchor, bar };

/** The slides into and out of single notes that one staff shows in a system. */
export function resolveSystemMarks(
  bars: readonly (MeasuredBar | undefined)[],
  firstBar: number,
  lastBar: number,
): readonly SystemMark[] {
  const marks: SystemMark[] = [];
  for (let bar = firstBar; bar <= lastBar; bar += 1) {
    for (const mark of bars[bar]?.connections.marks ?? []) marks.push({ ...mark, bar });
  }
  return marks;
}

/** What links cross the edges of a system on one staff, as a text by which a cached system is known to be out of date. */
export const connectionsAcross = (bars: readonly MeasuredBar[], firstBar: number, lastBar: number): string =>
  JSON.stringify(resolveSystemLinks(bars, firstBar, lastBar).filter(({ from, to }) => !from || !to));
