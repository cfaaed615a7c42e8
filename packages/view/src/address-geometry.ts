import type {
  AddressIndex,
  AddressStaff,
  AddressVoice,
  BeatGeometry,
  EngravedAddress,
  EngravedDocument,
  HitStaff,
} from "@quavrelle/engrave";
import { type BeatAddress, clampIndex, isBefore, leadingCount, type VoiceAddress } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { systemAt } from "./hit-test.ts";

/** The staff whose geometry stands for the track: its tablature if it has one. */
const preferredStaff = (staves: readonly AddressStaff[]): AddressStaff | undefined =>
  staves.find((staff) => staff.kind === "tab") ?? staves[0];

/** The voices that the track's preferred staff shows in a bar. */
export const addressVoices = (
  index: AddressIndex,
  trackIndex: number,
  barIndex: number,
): readonly AddressVoice[] =>
  preferredStaff(index.tracks[trackIndex]?.staves ?? [])?.voicesIn(barIndex) ?? [];

/** Null for a beat that is not drawn. */
export function beatGeometry(index: AddressIndex, address: EngravedAddress): BeatGeometry | null {
  const voice = addressVoices(index, address.trackIndex, address.barIndex)[address.voiceIndex];
  const geometry = address.isGrace
    ? voice?.graceBeats[address.beatIndex]?.[address.graceIndex ?? 0]
    : voice?.beats[address.beatIndex];
  return geometry ?? null;
}

/** The beat's whole column over its staff; null for a beat that is not drawn. */
export const addressGeometry = (index: AddressIndex, address: EngravedAddress): Rect | null =>
  beatGeometry(index, address)?.rect ?? null;

/** What is drawn where the cursor stands in silence: a beat that begins at that time, in the track's own voices first. */
export function beatAtMoment(
  index: AddressIndex,
  { trackIndex, barIndex }: VoiceAddress,
  time: number,
): BeatGeometry | undefined {
  const beatsOf = (track: number) =>
    addressVoices(index, track, barIndex).flatMap(({ beats }) => beats.flatMap((beat) => beat ?? []));
  const others = time > 0 ? index.tracks.flatMap((_, track) => beatsOf(track)) : [];
  return [...beatsOf(trackIndex), ...others].find(({ tick }) => Math.round(tick) === Math.round(time));
}

export const middleOf = (rect: Rect): number => rect.y + rect.height / 2;

/** The track's tablature in the system at that height. */
const tabStaffAt = ({ hitIndex }: EngravedDocument, y: number, trackIndex: number): HitStaff | null =>
  systemAt(hitIndex, y)?.staves.find((staff) => staff.kind === "tab" && staff.trackIndex === trackIndex) ??
  null;

/**
 * Where the cursor stands: on the string's line when the address names a string and the track shows
 * tablature, else over the beat's body. Null for a beat that is not drawn.
 */
export function cursorRect(
  document: EngravedDocument,
  address: EngravedAddress & { readonly string?: number },
): Rect | null {
  const beat = beatGeometry(document.addressIndex, address);
  const body = beat?.bodyRect;
  if (!body || address.string === undefined) return body ?? null;
  const staff = tabStaffAt(document, middleOf(body), address.trackIndex);
  if (!staff || staff.lineCount < 1) return body;
  const { x, width } = beat.notes.find(({ string }) => string === address.string)?.span ?? body;
  return { x, width, ...stringBandOf(staff, address.string) };
}

/** The height of a string's line, half a gap to each side. */
export function stringBandOf(
  { lineTop, lineGap, lineCount }: HitStaff,
  string: number,
): Pick<Rect, "y" | "height"> {
  const line = clampIndex(Math.round(string) - 1, lineCount);
  return { y: lineTop + (line - 0.5) * lineGap, height: lineGap };
}

/** The smallest rectangle around both. */
function union(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  };
}

/** The system whose span holds the height, -1 when none does. */
export function systemIndexAt({ systems }: EngravedDocument, y: number): number {
  const index = leadingCount(systems, (system) => system.y + system.height <= y);
  const system = systems[index];
  return system && system.y <= y ? index : -1;
}

/**
 * The beats between two addresses of one voice, both included, in either order: a rectangle for each system. It reaches over
 * what other voices begin meanwhile, so that a long note's whole time is marked.
 */
export function selectionRects(
  document: EngravedDocument,
  { from, to }: { readonly from: BeatAddress; readonly to: BeatAddress },
): readonly Rect[] {
  const [first, last] = isBefore(from, to) ? [from, to] : [to, from];
  const rects = new Map<number, Rect>();
  for (let barIndex = first.barIndex; barIndex <= last.barIndex; barIndex += 1) {
    const voices = addressVoices(document.addressIndex, first.trackIndex, barIndex).map(({ beats }) =>
      beats.flatMap((beat) => beat ?? []),
    );
    const beats = voices[first.voiceIndex]?.filter(({ address }) => isBefore(first, address)) ?? [];
    const start = beats[0]?.tick ?? Number.POSITIVE_INFINITY;
    const end = beats.find(({ address }) => !isBefore(address, last))?.tick ?? Number.POSITIVE_INFINITY;
    for (const { rect, tick } of voices.flat()) {
      if (tick < start || tick >= end) continue;
      const system = systemIndexAt(document, middleOf(rect));
      const joined = rects.get(system);
      rects.set(system, joined ? union(joined, rect) : rect);
    }
  }
  return [...rects].sort(([a], [b]) => a - b).map(([, rect]) => rect);
}
