import type { Rect } from "@quavrelle/paint";
import { bodyX } from "./heads.ts";
import { staffBottomOf } from "./staff-places.ts";
import type { AlignedStaff, AlignedSystem, PlacedBar } from "./types/aligned.ts";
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

/** A bar on one of its staves. A multi-bar rest is followed by the bars that it hides. */
interface PlacedStaffBar {
  readonly bar: PlacedBar;
  readonly staffIndex: number;
  readonly offset: number;
  /** The staff's top line in the document, and its height. */
  readonly y: number;
  readonly height: number;
  readonly pxPerSpace: number;
}

function locateBeats(place: PlacedStaffBar): readonly AddressVoice[] {
  const { bar, staffIndex, offset, y, height, pxPerSpace } = place;
  const { trackIndex, columns: own, hiddenBars } = bar.staves[staffIndex]!;
  const columns = offset === 0 ? own : hiddenBars[offset - 1]!;
  const voices: GrowingVoice[] = [];
  for (const placed of columns) {
    const { cells, tick } = placed.column;
    const rect: Rect = { x: placed.x, y, width: placed.width, height };
    const x = bodyX(placed, pxPerSpace);
    for (const cell of cells) {
      while (voices.length <= cell.voiceIndex) voices.push({ beats: [], graceBeats: [] });
      const { beats, graceBeats } = voices[cell.voiceIndex]!;
      const address = addressOf(trackIndex, bar.barIndex + offset, cell);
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

/** By staff, then the bar itself and those that its multi-bar rest hides. */
type LocatedStaves = readonly (readonly LocatedBar[])[];

const locatedBars = new WeakMap<PlacedBar, LocatedStaves>();

/** A bar that stays where it was keeps its part of the index. */
function locateBar(
  bar: PlacedBar,
  staves: readonly AlignedStaff[],
  systemY: number,
  pxPerSpace: number,
): LocatedStaves {
  const known = locatedBars.get(bar);
  if (known && staves.every(({ top }, index) => known[index]![0]!.source.y === systemY + top)) return known;
  const located = staves.map((staff, staffIndex) => {
    const y = systemY + staff.top;
    const height = staffBottomOf(staff) - staff.top;
    const { length } = bar.origin.staves[staffIndex]!.hiddenBars;
    return Array.from(
      { length: length + 1 },
      (_, offset) => new VoicesOnDemand({ bar, staffIndex, offset, y, height, pxPerSpace }, locateBeats),
    );
  });
  locatedBars.set(bar, located);
  return located;
}

/** Where every beat of the systems stands in the document. */
export function buildAddressIndex(
  systems: readonly AlignedSystem[],
  trackCount: number,
  barCount: number,
  pxPerSpace: number,
): AddressIndex {
  const tracks = Array.from({ length: trackCount }, () => new Map<StaffKind, AddressBar[]>());
  for (const { staves, bars, y } of systems) {
    const indexes = staves.map(({ trackIndex, kind }) => {
      const ofTrack = tracks[trackIndex]!;
      const index = ofTrack.get(kind) ?? new Array<AddressBar>(barCount).fill(NO_BAR);
      ofTrack.set(kind, index);
      return index;
    });
    for (const bar of bars) {
      for (const [staffIndex, located] of locateBar(bar, staves, y, pxPerSpace).entries()) {
        for (const [offset, own] of located.entries()) indexes[staffIndex]![bar.barIndex + offset] = own;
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
