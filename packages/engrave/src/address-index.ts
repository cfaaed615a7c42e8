/*
 * Maps track, staff, bar, voice and beat to rectangles in the document, from systems that are
 * already laid out. Building makes only the shell of tracks and staves; reading `bars` on a staff
 * finds its bars across the systems, and reading `voices` on a bar finds its beats. The closures
 * hold on to the systems passed in, so these must not change afterwards.
 */
import type { Rect } from "@quavrelle/paint";
import { bodyX } from "./heads.ts";
import { onDemand } from "./on-demand.ts";
import { staffBottomOf } from "./staff-places.ts";
import type { AlignedStaff, AlignedSystem, PlacedBar } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type {
  AddressBar,
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  EngravedAddress,
} from "./types/document.ts";

const NO_BAR: AddressBar = Object.freeze({ voices: [] });

interface GrowingVoice extends AddressVoice {
  readonly beats: BeatGeometry[];
  readonly graceBeats: BeatGeometry[][];
}

function addressOf(trackIndex: number, barIndex: number, cell: ColumnCell): EngravedAddress {
  const { voiceIndex, beatIndex, graceIndex } = cell;
  if (!cell.isGrace) return { trackIndex, barIndex, voiceIndex, beatIndex };
  // The first grace beat of a beat goes without `graceIndex`; later ones carry theirs.
  if (graceIndex === 0) return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true };
  return { trackIndex, barIndex, voiceIndex, beatIndex, isGrace: true, graceIndex };
}

/** A bar on one of its staves, or one that it hides as a multi-bar rest. */
interface PlacedStaffBar {
  readonly bar: PlacedBar;
  readonly staffIndex: number;
  /**
   * 0 is the placed bar itself, 1 and up are the bars hidden behind its multi-bar rest: offset 2
   * reads `hiddenBars[1]`.
   */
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
      // Voices are found by their index, so a first cell of voice 2 also makes empty voices 0 and
      // 1.
      while (voices.length <= cell.voiceIndex) voices.push({ beats: [], graceBeats: [] });
      const { beats, graceBeats } = voices[cell.voiceIndex]!;
      const address = addressOf(trackIndex, bar.barIndex + offset, cell);
      // `bodyWidth` counts in staff spaces and has to be scaled, while `placed.width` is taken as
      // it is.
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

function addressBar(place: PlacedStaffBar): AddressBar {
  const voices = onDemand(() => locateBeats(place));
  return {
    get voices() {
      return voices();
    },
  };
}

function locateBars(
  systems: readonly AlignedSystem[],
  staffIndex: number,
  barCount: number,
  pxPerSpace: number,
): readonly AddressBar[] {
  // A bar that no system covers keeps the shared empty record, so a lookup below `barCount` still
  // finds a bar without voices.
  const located = new Array<AddressBar>(barCount).fill(NO_BAR);
  for (const { staves, bars, y: systemY } of systems) {
    const staff = staves[staffIndex]!;
    const y = systemY + staff.top;
    const height = staffBottomOf(staff) - staff.top;
    for (const bar of bars) {
      const { length } = bar.origin.staves[staffIndex]!.hiddenBars;
      for (let offset = 0; offset <= length; offset += 1) {
        // A rest at bar 8 with three hidden bars fills 8 to 11, each entry with the same placed
        // bar and its own offset.
        located[bar.barIndex + offset] = addressBar({ bar, staffIndex, offset, y, height, pxPerSpace });
      }
    }
  }
  return located;
}

/**
 * Where every beat of the systems stands in the document. Every edit moves many, and a view asks for few, so they are
 * looked for only then.
 */
export function buildAddressIndex(
  systems: readonly AlignedSystem[],
  trackCount: number,
  barCount: number,
  pxPerSpace: number,
): AddressIndex {
  const addressStaff = ({ kind }: AlignedStaff, staffIndex: number): AddressStaff => {
    const bars = onDemand(() => locateBars(systems, staffIndex, barCount, pxPerSpace));
    return {
      kind,
      get bars() {
        return bars();
      },
    };
  };
  // All systems have the same staves.
  const staves = systems[0]?.staves ?? [];
  const tracks = Array.from({ length: trackCount }, (): AddressStaff[] => []);
  // `index` counts over all staves of a system, as `locateBars` needs it. The staff's place within
  // its track comes from the order of pushing.
  for (const [index, staff] of staves.entries()) tracks[staff.trackIndex]!.push(addressStaff(staff, index));
  return { tracks: tracks.map((staves) => ({ staves })) };
}
