import type { BarLink, LinkAnchor, SystemLink, SystemMark } from "../types/connections.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";

/** Names a string of a voice in the maps of a bar's first and last notes. */
export const anchorKey = (voiceIndex: number, string: number): string => `${voiceIndex}:${string}`;

/** The links that one staff shows in a system. An end that lies outside it is undefined. */
export function resolveSystemLinks(
  _bars: readonly MeasuredBar[],
  _firstBar: number,
  _lastBar: number,
): readonly SystemLink[] {
  return [];
}

/** The slides into and out of single notes that one staff shows in a system. */
export function resolveSystemMarks(
  bars: readonly MeasuredBar[],
  firstBar: number,
  lastBar: number,
): readonly SystemMark[] {
  const marks: SystemMark[] = [];
  for (let bar = firstBar; bar <= lastBar; bar += 1) {
    for (const mark of bars[bar]?.connections.marks ?? []) marks.push({ ...mark, bar });
  }
  return marks;
}

const endKey = (end: LinkAnchor | undefined) => (end ? `${end.beat}.${end.fret}` : "");

const linkKey = (link: BarLink) =>
  `${link.kind}:${link.variant}:${link.voiceIndex}:${link.string}:${endKey(link.from)}:${endKey(link.to)}`;

const anchorKeys = (notes: ReadonlyMap<string, LinkAnchor> | undefined) =>
  [...(notes ?? [])]
    .map(([key, { fret }]) => `${key}.${fret}`)
    .sort()
    .join(",");

/** What links cross the edges of a system, as a text by which a cached system is known to be out of date. */
export function systemConnectionKey(
  measurements: readonly (readonly MeasuredBar[])[],
  firstBar: number,
  lastBar: number,
): string {
  const entries: string[] = [];
  for (const [staff, bars] of measurements.entries()) {
    const before = bars[firstBar - 1]?.connections;
    const after = bars[lastBar + 1]?.connections;
    const isOpenBefore = bars[firstBar]?.connections.links.some((link) => !link.from);
    const isOpenAfter = bars[lastBar]?.connections.links.some((link) => !link.to);
    const linksBefore = before?.links.map(linkKey).join(",") ?? "";
    const linksAfter = after?.links.map(linkKey).join(",") ?? "";
    const notesBefore = isOpenBefore ? anchorKeys(before?.lastNotes) : "";
    const notesAfter = isOpenAfter ? anchorKeys(after?.firstNotes) : "";
    if (!linksBefore && !linksAfter && !notesBefore && !notesAfter) continue;
    entries.push(`${staff}<${linksBefore}|${notesBefore}>${linksAfter}|${notesAfter}`);
  }
  return entries.join("~");
}
