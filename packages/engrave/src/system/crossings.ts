import { isSameList, LINK_REACH_BARS } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { courtesyWidthOf } from "../bar/signatures.ts";
import { emitWhammies } from "../bends/emit-whammies.ts";
import { emitConnections } from "../links/emit-connections.ts";
import { resolveSystemLinks, resolveSystemMarks } from "../links/measure-connections.ts";
import { noteAnchorLookup } from "../links/note-anchors.ts";
import { closeTopLookup } from "../marks/close-marks.ts";
import { emitSpanners } from "../marks/emit-spanners.ts";
import { resolveSystemSpans } from "../marks/spanners.ts";
import { headX, signaturesRight } from "../marks/texts.ts";
import { type BeatLookup, type BeatPlace, beatPlaceLookup, cellSites } from "../places.ts";
import type { AlignedStaff, AlignedSystem, NearbyBars, PlacedBar, SystemFrame } from "../types/aligned.ts";
import type { SystemSpan } from "../types/marks.ts";
import type { MeasuredBar, SystemLink, SystemMark } from "../types/measured.ts";

/**
 * What crosses the bars of one staff of a system, which stands where `staff` says: ties and slides, whammies, held
 * techniques.
 */
export function emitCrossings(
  system: AlignedSystem,
  staffIndex: number,
  staff: AlignedStaff,
  { systemLeft, systemRight, metrics, pxPerSpace }: SystemFrame,
): DrawnCrossings {
  const { links, marks, spans, whammyBars } = crossingsOf(system.nearby[staffIndex]!);
  if (links.length + marks.length + spans.length + whammyBars.size === 0) return NO_CROSSING;

  const positionOf = ({ barIndex }: PlacedBar) => barIndex - system.firstBar + LINK_REACH_BARS;
  const bars = new Map(system.bars.map((bar) => [positionOf(bar), bar]));
  const staffBarOf = (position: number) => bars.get(position)?.staffAt(staffIndex);
  const known = new Map<number, BeatLookup<BeatPlace>>();
  const placesOf = (bar: number) => {
    const staffBar = staffBarOf(bar);
    if (!staffBar) return NO_PLACES;
    const places = known.get(bar) ?? beatPlaceLookup(cellSites(staffBar, pxPerSpace), staff.kind, pxPerSpace);
    known.set(bar, places);
    return places;
  };
  const common = { staff, metrics, pxPerSpace };
  const lastBar = system.bars.at(-1)!;
  const connections = emitConnections({
    ...common,
    links,
    marks,
    anchorsOf: (bar) => {
      const staffBar = staffBarOf(bar);
      return staffBar && noteAnchorLookup(staffBar, staff, metrics, pxPerSpace);
    },
    systemLeft,
    notesRight: notesRightOf(lastBar, staffIndex, pxPerSpace),
    barSigns: system.bars.slice(1).map((bar, index) => {
      const staffBar = bar.origin.staffAt(staffIndex);
      const hasSignatures = staffBar.prefix !== null || staffBar.timeSignature !== null;
      return {
        left: bar.x - system.bars[index]!.ornaments.right.width * pxPerSpace,
        right: hasSignatures ? signaturesRight({ bar, staffBar }) : headX(bar, pxPerSpace),
      };
    }),
  });
  const whammies = emitWhammies({
    ...common,
    bars: [...bars]
      .filter(([position]) => whammyBars.has(position))
      .map(([barIndex, bar]) => {
        const graphs = bar.staffAt(staffIndex).bends.filter((entry) => entry.kind === "whammy");
        return { barIndex, graphs, placeOf: placesOf(barIndex) };
      }),
  });
  const spanners = emitSpanners({
    ...common,
    spans,
    placeOf: (bar, ...beat) => placesOf(bar)(...beat),
    closeTopOf: (bar, ...place) => {
      const staffBar = staffBarOf(bar);
      return staffBar ? closeTopLookup(staffBar, staff, metrics, pxPerSpace)(...place) : staff.top;
    },
    arcs: connections.filter((item) => item.kind === "curve"),
    systemRight,
  });
  return { connections, rest: [...whammies, ...spanners] };
}

/** Where the staff's notes have room in the last bar of a system: up to its line, or to the staff's signatures. */
function notesRightOf(bar: PlacedBar, staffIndex: number, pxPerSpace: number): number {
  const { courtesy } = bar.staffAt(staffIndex);
  const signatures = courtesy ? courtesyWidthOf(courtesy) : 0;
  const taken = bar.ornaments.right.width + (signatures > 0 ? signatures + SIGNATURE_GAP : 0);
  return bar.x + bar.width - taken * pxPerSpace;
}

/** What keeps a line off the signatures that it leads to, in staff spaces. */
const SIGNATURE_GAP = 0.3;

const NO_PLACES: BeatLookup<BeatPlace> = () => undefined;

interface DrawnCrossings {
  readonly connections: readonly Primitive[];
  readonly rest: readonly Primitive[];
}

const NO_CROSSING: DrawnCrossings = { connections: [], rest: [] };

/** What one staff shows across its bars, which are named by their position among the nearby ones. */
interface Crossings {
  readonly spans: readonly SystemSpan[];
  readonly links: readonly SystemLink[];
  /** Slides into and out of single notes. */
  readonly marks: readonly SystemMark[];
  /** The bars in which the whammy bar is used. */
  readonly whammyBars: ReadonlySet<number>;
}

function crossingsOf(nearby: NearbyBars): Crossings {
  const first = LINK_REACH_BARS;
  const last = nearby.length - 1 - LINK_REACH_BARS;
  const firstBar = nearby[first]!;
  const known = knownCrossings.get(firstBar);
  if (known && isSameList(known.nearby, nearby)) return known.crossings;
  const whammyBars = new Set<number>();
  for (let bar = first; bar <= last; bar += 1) if (hasWhammy(nearby[bar]!)) whammyBars.add(bar);
  const crossings = {
    spans: resolveSystemSpans(nearby, first, last),
    links: resolveSystemLinks(nearby, first, last),
    marks: resolveSystemMarks(nearby, first, last),
    whammyBars,
  };
  knownCrossings.set(firstBar, { nearby, crossings });
  return crossings;
}

/** By the first bar of a system, what its staff showed last: an edit changes that of a single one. */
const knownCrossings = new WeakMap<
  MeasuredBar,
  { readonly nearby: NearbyBars; readonly crossings: Crossings }
>();

const hasWhammy = ({ bends }: MeasuredBar) => bends.some(({ kind }) => kind === "whammy");
