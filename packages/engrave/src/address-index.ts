import type { Rect } from "@quavrelle/paint";
import type {
  AddressBar,
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  EmittedSystem,
} from "./types/document.ts";
import { STAFF_KINDS, type StaffKind } from "./types/staff.ts";

const NO_BAR: AddressBar = Object.freeze({ voices: [] });

interface PlacedBar {
  readonly trackIndex: number;
  readonly kind: StaffKind;
  readonly barIndex: number;
  readonly bar: AddressBar;
}

interface GrowingVoice extends AddressVoice {
  readonly beats: (BeatGeometry | undefined)[];
  readonly graceBeats: (BeatGeometry | undefined)[][];
}

const moveRect = (rect: Rect, dy: number): Rect => ({ ...rect, y: rect.y + dy });

/** The same record when it does not move. */
export function translateGeometry(geometry: BeatGeometry, dy: number): BeatGeometry {
  if (dy === 0) return geometry;
  return { ...geometry, rect: moveRect(geometry.rect, dy), bodyRect: moveRect(geometry.bodyRect, dy) };
}

function groupBars({ beats }: EmittedSystem, dy: number): readonly PlacedBar[] {
  const bars = new Map<string, PlacedBar & { readonly bar: { readonly voices: GrowingVoice[] } }>();
  for (const { trackIndex, kind, geometry } of beats) {
    const { barIndex, voiceIndex, beatIndex, isGrace, graceIndex } = geometry.address;
    const key = `${trackIndex}:${kind}:${barIndex}`;
    const placed = bars.get(key) ?? { trackIndex, kind, barIndex, bar: { voices: [] } };
    bars.set(key, placed);
    const { voices } = placed.bar;
    while (voices.length <= voiceIndex) voices.push({ beats: [], graceBeats: [] });
    const voice = voices[voiceIndex]!;
    const moved = translateGeometry(geometry, dy);
    if (isGrace) {
      voice.graceBeats[beatIndex] ??= [];
      voice.graceBeats[beatIndex][graceIndex ?? 0] = moved;
    } else {
      voice.beats[beatIndex] = moved;
    }
  }
  return [...bars.values()];
}

/** A system that stays where it was keeps its part of the index. */
const placedBarsOf = new WeakMap<
  EmittedSystem,
  { readonly dy: number; readonly bars: readonly PlacedBar[] }
>();

function placedBars(system: EmittedSystem, dy: number): readonly PlacedBar[] {
  const known = placedBarsOf.get(system);
  if (known?.dy === dy) return known.bars;
  const bars = groupBars(system, dy);
  placedBarsOf.set(system, { dy, bars });
  return bars;
}

/** Where every beat of the drawn systems stands in the document; `dy` is the top of each system. */
export function buildAddressIndex(
  systems: readonly { readonly emitted: EmittedSystem; readonly dy: number }[],
  trackCount: number,
  barCount: number,
): AddressIndex {
  const tracks = Array.from({ length: trackCount }, () => new Map<StaffKind, AddressBar[]>());
  for (const { emitted, dy } of systems) {
    for (const { trackIndex, kind, barIndex, bar } of placedBars(emitted, dy)) {
      const staves = tracks[trackIndex];
      if (!staves || barIndex >= barCount) continue;
      if (!staves.has(kind)) staves.set(kind, new Array<AddressBar>(barCount).fill(NO_BAR));
      staves.get(kind)![barIndex] = bar;
    }
  }
  return {
    tracks: tracks.map((staves) => ({
      staves: STAFF_KINDS.flatMap((kind): AddressStaff[] => {
        const bars = staves.get(kind);
        return bars ? [{ kind, bars }] : [];
      }),
    })),
  };
}
