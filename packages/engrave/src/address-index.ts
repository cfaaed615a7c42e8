import type { Rect } from "@quavrelle/paint";
import { bodyX } from "./heads.ts";
import { staffBottomOf } from "./staff-places.ts";
import type { AlignedStaff, AlignedSystem, PlacedColumn } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type {
  AddressBar,
  AddressIndex,
  AddressVoice,
  BeatGeometry,
  EngravedAddress,
} from "./types/document.ts";
import { STAFF_KINDS, type StaffKind } from "./types/staff.ts";
import { VoicesOnDemand } from "./voices-on-demand.ts";

const NO_BAR: AddressBar = Object.freeze({ voices: [] });

interface GrowingVoice extends AddressVoice {
  readonly beats: BeatGeometry[];
  readonly graceBeats: BeatGeometry[][];
}

function addressOf(trackIndex: number, barIndex: number, cell: ColumnCell): EngravedAddress {
  const { voiceIndex, beatIndex, graceIndex } = cell;
  if (!cell.isGrace) return { trackIndex, barIndex, voiceIndex, beatIndex };
  if (graceIndex === 0) return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true };
  return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true, graceIndex };
}

interface PlacedStaffBar {
  readonly columns: readonly PlacedColumn[];
  readonly trackIndex: number;
  readonly barIndex: number;
  /** The staff's top line in the document, and its height. */
  readonly y: number;
  readonly height: number;
  readonly pxPerSpace: number;
}

function locateBeats(place: PlacedStaffBar): readonly AddressVoice[] {
  const { columns, trackIndex, barIndex, y, height, pxPerSpace } = place;
  const voices: GrowingVoice[] = [];
  for (const placed of columns) {
    const { cells, tick } = placed.column;
    const rect: Rect = { x: placed.x, y, width: placed.width, height };
    const x = bodyX(placed, pxPerSpace);
    for (const cell of cells) {
      while (voices.length <= cell.voiceIndex) voices.push({ beats: [], graceBeats: [] });
      const { beats, graceBeats } = voices[cell.voiceIndex]!;
      const address = addressOf(trackIndex, barIndex, cell);
      const bodyRect: Rect = { x, y, width: cell.bodyWidth * pxPerSpace, height };
      const geometry = { address, rect, bodyRect, tick };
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

type LocatedBar = VoicesOnDemand<PlacedStaffBar, readonly AddressVoice[]>;

/** A bar that stays where it was keeps its part of the index. */
const locatedBars = new WeakMap<readonly PlacedColumn[], LocatedBar>();

function locateBar(
  columns: readonly PlacedColumn[],
  barIndex: number,
  staff: AlignedStaff,
  systemY: number,
  pxPerSpace: number,
): AddressBar {
  const y = systemY + staff.top;
  const known = locatedBars.get(columns);
  if (known?.source.y === y) return known;
  const height = staffBottomOf(staff) - staff.top;
  const bar = new VoicesOnDemand(
    { columns, trackIndex: staff.trackIndex, barIndex, y, height, pxPerSpace },
    locateBeats,
  );
  locatedBars.set(columns, bar);
  return bar;
}

/** Where every beat of the systems stands in the document. */
export function buildAddressIndex(
  systems: readonly AlignedSystem[],
  trackCount: number,
  barCount: number,
  pxPerSpace: number,
): AddressIndex {
  const tracks = Array.from({ length: trackCount }, () => new Map<StaffKind, AddressBar[]>());
  for (const system of systems) {
    for (const [index, staff] of system.staves.entries()) {
      const staves = tracks[staff.trackIndex]!;
      const bars = staves.get(staff.kind) ?? new Array<AddressBar>(barCount).fill(NO_BAR);
      staves.set(staff.kind, bars);
      for (const { barIndex: firstBar, staves: staffBars } of system.bars) {
        const { columns, hiddenBars } = staffBars[index]!;
        for (const [offset, own] of [columns, ...hiddenBars].entries()) {
          const barIndex = firstBar + offset;
          bars[barIndex] = locateBar(own, barIndex, staff, system.y, pxPerSpace);
        }
      }
    }
  }
  return {
    tracks: tracks.map((staves) => ({
      staves: STAFF_KINDS.flatMap((kind) => {
        const bars = staves.get(kind);
        return bars ? [{ kind, bars }] : [];
      }),
    })),
  };
}
