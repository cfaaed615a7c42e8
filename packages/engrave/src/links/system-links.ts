import type { BarLink, LinkAnchor, LinkEnd, SystemLink, SystemMark } from "../types/connections.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { anchorKey } from "./measure-connections.ts";

const locate = (anchor: LinkAnchor | undefined, bar: number): LinkEnd | undefined =>
  anchor && { ...anchor, bar };

/** Where a link starts: in its own bar, or at the last note of its string in the bar before. */
function resolveFrom(bars: readonly MeasuredBar[], bar: number, link: BarLink): LinkEnd | undefined {
  if (link.from) return locate(link.from, bar);
  const key = anchorKey(link.voiceIndex, link.string);
  return locate(bars[bar - 1]?.connections.lastNotes.get(key), bar - 1);
}

function resolveTo(bars: readonly MeasuredBar[], bar: number, link: BarLink): LinkEnd | undefined {
  if (link.to) return locate(link.to, bar);
  const key = anchorKey(link.voiceIndex, link.string);
  return locate(bars[bar + 1]?.connections.firstNotes.get(key), bar + 1);
}

/**
 * The links that one staff shows in a system. An end that lies outside it is undefined; a link without a note at
 * either end is left out.
 */
export function resolveSystemLinks(
  bars: readonly MeasuredBar[],
  firstBar: number,
  lastBar: number,
): readonly SystemLink[] {
  const inside = (end: LinkEnd) => (end.bar >= firstBar && end.bar <= lastBar ? end : undefined);
  const links: SystemLink[] = [];
  // A link is kept with one of its notes, which may be the one outside the system.
  for (let bar = firstBar - 1; bar <= lastBar + 1; bar += 1) {
    for (const link of bars[bar]?.connections.links ?? []) {
      const source = resolveFrom(bars, bar, link);
      const target = resolveTo(bars, bar, link);
      if (!source || !target) continue;
      const from = inside(source);
      const to = inside(target);
      if (!from && !to) continue;
      links.push({ ...link, from, to, ascending: target.fret >= source.fret });
    }
  }
  return links;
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
  `${link.kind}:${link.variant}:${link.voiceIndex}:${link.string}:${link.side ?? ""}:${endKey(link.from)}:${endKey(link.to)}`;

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
