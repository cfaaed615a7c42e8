import type { Primitive } from "@quavrelle/paint";
import { emitWhammies } from "./bends/emit-whammies.ts";
import { emitSpanners } from "./effects/emit-spanners.ts";
import type { SystemFrame } from "./emit-system.ts";
import { emitConnections } from "./links/emit-connections.ts";
import { noteAnchorLookup } from "./links/note-anchors.ts";
import { type StaffBarPlaces, staffBarPlaces } from "./lookups.ts";
import type { AlignedSystem } from "./types/aligned.ts";

/** What crosses the bars of one staff: ties and slides, whammies, held techniques. */
interface Crossing {
  readonly connections: readonly Primitive[];
  readonly rest: readonly Primitive[];
}

const NO_CROSSING: Crossing = { connections: [], rest: [] };

export function emitCrossing(
  system: AlignedSystem,
  staffIndex: number,
  { systemLeft, systemRight, metrics, pxPerSpace }: SystemFrame,
): Crossing {
  const staff = system.staves[staffIndex]!;
  const { links, marks, spans, whammyBars } = system.crossings[staffIndex]!;
  if (links.length + marks.length + spans.length + whammyBars.size === 0) return NO_CROSSING;

  const bars = new Map(system.bars.map((bar) => [bar.barIndex, bar]));
  const staffBarOf = (bar: number) => bars.get(bar)?.staves[staffIndex];
  const known = new Map<number, StaffBarPlaces | undefined>();
  const placesOf = (bar: number) => {
    if (!known.has(bar)) {
      const staffBar = staffBarOf(bar);
      known.set(bar, staffBar && staffBarPlaces(staffBar, staff.kind, pxPerSpace));
    }
    return known.get(bar);
  };
  const common = { staff, metrics, pxPerSpace };
  const connections = emitConnections({
    ...common,
    links,
    marks,
    anchorsOf: (bar) => {
      const staffBar = staffBarOf(bar);
      return staffBar && noteAnchorLookup(staffBar, staff, metrics, pxPerSpace);
    },
    systemLeft,
    systemRight,
    barLines: system.bars.slice(1).map(({ x }) => x),
  });
  const whammies = emitWhammies({
    ...common,
    bars: system.bars
      .filter(({ barIndex }) => whammyBars.has(barIndex))
      .map(({ barIndex, staves }) => {
        const { whammyXOf, xOf } = placesOf(barIndex)!;
        const graphs = staves[staffIndex]!.bends.filter((entry) => entry.kind === "whammy");
        return { barIndex, graphs, xOf: whammyXOf, endXOf: xOf.end };
      }),
  });
  const spanners = emitSpanners({
    ...common,
    spans,
    xOf: (bar, voice, beat) => placesOf(bar)?.xOf.body(voice, beat),
    entryXOf: (bar, voice, beat) => placesOf(bar)?.whammyXOf.entry(voice, beat),
    endXOf: (bar, voice, beat) => placesOf(bar)?.xOf.end(voice, beat),
    postNotesXOf: (bar, voice, beat) => placesOf(bar)?.notesXOf.postNotes(voice, beat),
    systemRight,
  });
  return { connections, rest: [...whammies, ...spanners] };
}
