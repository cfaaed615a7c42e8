import type {
  BracketExtendMode,
  SongModel,
  TrackNameMode,
  TrackNameOrientation,
  TrackNamePolicy,
} from "@quavrelle/model";
import { type GlyphPrimitive, glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyph, glyphHeight, glyphInk, type Ink, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type {
  AlignedStaff,
  BracketSpec,
  PlacedBracket,
  PlacedTrackName,
  StaffGroup,
  StaffSpan,
  TrackNameLayout,
  TrackNameSlot,
} from "../types/aligned.ts";
import type { EngraveStaff } from "../types/context.ts";

/* What stands left of the staves of a system: brackets, braces and the names of the instruments. */

/** Staves that belong to one instrument: those of one track, and of tracks that go on with the one above. */
export function resolveStaffGroups(staves: readonly EngraveStaff[]): readonly StaffGroup[] {
  const groups: StaffGroup[] = [];
  staves.forEach(({ track, trackIndex, kind }, index) => {
    const last = groups.at(-1);
    const standard = kind === "standard" ? 1 : 0;
    if (last && (last.trackIndexes.includes(trackIndex) || track.staffOfPrevious)) {
      groups[groups.length - 1] = {
        ...last,
        trackIndexes: last.trackIndexes.includes(trackIndex)
          ? last.trackIndexes
          : [...last.trackIndexes, trackIndex],
        lastStaff: index,
        standardStaffCount: last.standardStaffCount + standard,
      };
      return;
    }
    groups.push({
      trackIndexes: [trackIndex],
      firstStaff: index,
      lastStaff: index,
      standardStaffCount: standard,
      midiProgram: track.midiProgram,
      isPercussion: track.isPercussion === true,
    });
  });
  return groups;
}

/** One sign over a run of staves; none over a single staff. */
function bracketOver(firstStaff: number, lastStaff: number, isBrace: boolean): BracketSpec[] {
  return lastStaff > firstStaff ? [{ firstStaff, lastStaff, isBrace }] : [];
}

/** Several staves of standard notation for one instrument, as for a piano. */
const isGrandStaff = (group: StaffGroup): boolean => group.standardStaffCount > 1;

/** Drum kits have program 0 like the piano, but nothing else in common with it. */
const soundAlike = (a: StaffGroup, b: StaffGroup): boolean =>
  a.midiProgram === b.midiProgram && a.isPercussion === b.isPercussion;

/** Neighbouring instruments of one sound; a grand staff stays by itself. */
function similarRuns(groups: readonly StaffGroup[]): StaffGroup[][] {
  const runs: StaffGroup[][] = [];
  for (const group of groups) {
    const run = runs.at(-1);
    const joins = run && !isGrandStaff(group) && !isGrandStaff(run[0]!) && soundAlike(run[0]!, group);
    if (joins) run.push(group);
    else runs.push([group]);
  }
  return runs;
}

/** Where brackets and braces stand. */
export function resolveBrackets(
  groups: readonly StaffGroup[],
  mode: BracketExtendMode,
): readonly BracketSpec[] {
  if (mode === "noBrackets") return [];
  const runs = mode === "groupSimilarInstruments" ? similarRuns(groups) : groups.map((group) => [group]);
  return runs.flatMap((run) => bracketOver(run[0]!.firstStaff, run.at(-1)!.lastStaff, isGrandStaff(run[0]!)));
}

/** Width of a bracket over a height, in staff spaces: a brace grows with it. */
export function bracketWidth(isBrace: boolean, height: number, metrics: EngraveMetrics): number {
  if (!isBrace) return metrics.bracketThickness;
  const inkHeight = glyphHeight("brace");
  return inkHeight > 0 ? (glyphAdvance("brace") * height) / inkHeight : 0;
}

/** The room left of the staves that the widest bracket needs; 0 without brackets. */
export function accoladeWidth(
  brackets: readonly BracketSpec[],
  spans: readonly StaffSpan[],
  metrics: EngraveMetrics,
): number {
  if (brackets.length === 0) return 0;
  const widths = brackets.map(({ firstStaff, lastStaff, isBrace }) => {
    let height = 0;
    for (let staff = firstStaff; staff <= lastStaff; staff += 1) {
      height += spans[staff]?.height ?? 0;
      if (staff > firstStaff) {
        height += (spans[staff - 1]?.below ?? 0) + metrics.staffGap + (spans[staff]?.above ?? 0);
      }
    }
    return bracketWidth(isBrace, height, metrics);
  });
  return Math.max(...widths) + metrics.bracketGap;
}

/** How far a bracket reaches beyond the outer staff lines, in staff spaces. */
const OVERHANG = 0.25;

/** How far it reaches into its hooks, so that no light shows between them. */
const HOOK_JOINT = 0.25;

const HOOK_REACH = OVERHANG + glyphHeight("bracketTop");

/** How far the hooks of brackets reach above and below a staff, in staff spaces. */
export function hookReach(
  brackets: readonly BracketSpec[],
  staff: number,
): { readonly above: number; readonly below: number } {
  const hooked = brackets.filter(({ isBrace }) => !isBrace);
  return {
    above: hooked.some(({ firstStaff }) => firstStaff === staff) ? HOOK_REACH : 0,
    below: hooked.some(({ lastStaff }) => lastStaff === staff) ? HOOK_REACH : 0,
  };
}

/** The ink of the hook that a bracket has over a staff. */
export function upperHook(
  brackets: readonly PlacedBracket[],
  staff: AlignedStaff,
  pxPerSpace: number,
): Ink | undefined {
  const bracket = brackets.find(({ isBrace, top }) => !isBrace && top === staff.top);
  return bracket && glyphInk(hookOf(bracket, pxPerSpace));
}

const hookOf = ({ x, top }: PlacedBracket, pxPerSpace: number): GlyphPrimitive =>
  glyph("bracketTop", x, top - OVERHANG * pxPerSpace, pxPerSpace, "barSeparator");

function emitBracket(
  bracket: PlacedBracket,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const { isBrace, x, top, bottom } = bracket;
  if (isBrace) {
    const inkHeight = glyphHeight("brace");
    return inkHeight > 0 ? [glyph("brace", x, bottom, (bottom - top) / inkHeight, "barSeparator")] : [];
  }
  const y = top - OVERHANG * pxPerSpace;
  const width = metrics.bracketThickness * pxPerSpace;
  const end = bottom + OVERHANG * pxPerSpace;
  const joint = HOOK_JOINT * pxPerSpace;
  const height = end - y + 2 * joint;
  return [
    { kind: "rect", role: "barSeparator", x, y: y - joint, width, height, filled: true, thickness: 0 },
    hookOf(bracket, pxPerSpace),
    glyph("bracketBottom", x, end, pxPerSpace, "barSeparator"),
  ];
}

export const emitBrackets = (
  brackets: readonly PlacedBracket[],
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] => brackets.flatMap((bracket) => emitBracket(bracket, metrics, pxPerSpace));

const NO_SLOTS: readonly TrackNameSlot[] = Object.freeze([]);

function slotsOf(
  song: SongModel,
  groups: readonly StaffGroup[],
  mode: TrackNameMode = "shortName",
  orientation: TrackNameOrientation = "vertical",
): readonly TrackNameSlot[] {
  // Beside others everyone must know whose staff it is.
  const isAlone = groups.length === 1;
  return groups.flatMap(({ trackIndexes, firstStaff, lastStaff }) => {
    const {
      name: fullName,
      shortName = isAlone ? "" : briefName(fullName, lastStaff > firstStaff ? 16 : 10),
    } = song.tracks[trackIndexes[0]!]!;
    const name = mode === "fullName" ? fullName : shortName;
    return name.trim() ? [{ firstStaff, lastStaff, text: name, orientation }] : [];
  });
}

/** The name, or as many of its words as have room; a single word is cut. */
export function briefName(name: string, room: number): string {
  if (name.length <= room) return name;
  const words = name.slice(0, room + 1).replace(/\s+\S*$/, "");
  return words.slice(0, room);
}

/** The room left of the brackets that the widest name needs; 0 without names. */
function columnWidth(slots: readonly TrackNameSlot[], metrics: EngraveMetrics): number {
  const { trackNameSize, trackNameGap, textAdvanceRatios } = metrics;
  if (slots.length === 0) return 0;
  const widths = slots.map(({ text: name, orientation }) =>
    orientation === "vertical" ? trackNameSize : textWidth(name, trackNameSize, textAdvanceRatios),
  );
  return Math.max(...widths) + trackNameGap;
}

/** The names that stand left of the first and of the other systems, one for each instrument. */
export function resolveTrackNames(
  song: SongModel,
  groups: readonly StaffGroup[],
  metrics: EngraveMetrics,
): TrackNameLayout {
  const policy: TrackNamePolicy =
    (groups.length === 1 ? song.singleTrackTrackNamePolicy : song.multiTrackTrackNamePolicy) ?? "firstSystem";
  const firstSystem =
    policy === "hidden"
      ? NO_SLOTS
      : slotsOf(song, groups, song.firstSystemTrackNameMode, song.firstSystemTrackNameOrientation);
  const otherSystems =
    policy === "allSystems"
      ? slotsOf(song, groups, song.otherSystemsTrackNameMode, song.otherSystemsTrackNameOrientation)
      : NO_SLOTS;
  return {
    firstSystem,
    otherSystems,
    firstSystemWidth: columnWidth(firstSystem, metrics),
    otherSystemsWidth: columnWidth(otherSystems, metrics),
  };
}

export const emitTrackNames = (names: readonly PlacedTrackName[]): readonly Primitive[] =>
  names.map(({ text: name, x, y, size, orientation }) => {
    const isVertical = orientation === "vertical";
    const label = text(name, x, y, size, isVertical ? undefined : "end", "scoreInfo");
    return isVertical ? { ...label, orientation } : label;
  });
