import { isSameList, type SongChange, type SongModel } from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";

/*
 * Clients name tracks and bars by their numbers, and these mean others once somebody has moved, inserted or deleted some.
 */

/** What the numbers mean: a token for each track and bar, which goes where that goes, and comes back with it. */
export interface Numbering {
  readonly trackIndex: Tokens;
  readonly barIndex: Tokens;
}

/** Undefined where a client has never heard what has the number. */
type Tokens = readonly (object | undefined)[];

const numberings = new WeakMap<SongModel, Numbering>();

/** By document, as its file has it: that may be opened again. */
const inFiles = new Map<string, Numbering>();

scoreStore.subscribe(({ model, changes, documentInstance, documentKey, dirty }, before) => {
  if (model !== before.model && !numberings.has(model)) {
    const isEdited = documentInstance === before.documentInstance;
    const known = isEdited ? changes.reduce(moved, numberingOf(before.model)) : inFiles.get(documentKey);
    if (known) numberings.set(model, fitted(known, model));
  }
  if (!dirty) inFiles.set(documentKey, numberingOf(model));
});

/** Of the open song as it is, or as it was. */
export function numberingOf(song: SongModel): Numbering {
  const numbering = numberings.get(song) ?? fitted({ trackIndex: [], barIndex: [] }, song);
  numberings.set(song, numbering);
  return numbering;
}

const moved = ({ trackIndex, barIndex }: Numbering, { tracks, bars }: SongChange): Numbering => ({
  trackIndex: tracks ? tracks.map((index) => trackIndex[index] ?? {}) : trackIndex,
  barIndex: bars ? barIndex.toSpliced(bars.at, bars.removed, ...ofLength([], bars.added)) : barIndex,
});

/** Edits say nothing of bars that come at the end. */
const fitted = ({ trackIndex, barIndex }: Numbering, { tracks, masterBars }: SongModel): Numbering => ({
  trackIndex: ofLength(trackIndex, tracks.length),
  barIndex: ofLength(barIndex, masterBars.length),
});

const ofLength = (tokens: Tokens, length: number): Tokens =>
  tokens.length === length ? tokens : Array.from({ length }, (_, index) => tokens[index] ?? {});

/** What the numbers mean to a client after an edit of its own, of which it has heard. */
export const afterOwnEdit = (known: Numbering, before: Numbering, after: Numbering): Numbering => ({
  trackIndex: withOwnEdit(known.trackIndex, before.trackIndex, after.trackIndex),
  barIndex: withOwnEdit(known.barIndex, before.barIndex, after.barIndex),
});

/** What came and what went do so for the client, too. What others have moved stays where the client knows it. */
function withOwnEdit(known: Tokens, before: Tokens, after: Tokens): Tokens {
  if (before === after) return known;
  if (isSameList(known, before)) return after;
  const [old, now] = [new Set(before), new Set(after)];
  const heard = known.filter((token) => now.has(token) || !old.has(token));
  for (const [index, token] of after.entries()) {
    if (old.has(token) || heard.includes(token)) continue;
    while (heard.length < index) heard.push(undefined);
    heard.splice(index, 0, token);
  }
  return heard;
}

/** Numbers as a client's edit names them. */
export type NamedNumbers = { readonly [Name in keyof Numbering]?: number | undefined };

/** Where that is by now what the client means by the numbers; null when it is where the client knows it. */
export function whatMoved(named: NamedNumbers, known: Numbering, now: Numbering): string | null {
  const texts = (["trackIndex", "barIndex"] as const).flatMap((name) => {
    const index = named[name];
    if (index === undefined) return [];
    // A number that is new to the client may be that of a track or bar which it knows by another.
    const former = known[name][index] ? index : known[name].indexOf(now[name][index] ?? {});
    const present = now[name].indexOf(known[name][former] ?? {});
    if (present === former) return [];
    return [`what you know as ${name} ${former} is ${present < 0 ? "gone" : `now ${name} ${present}`}`];
  });
  return texts.length > 0 ? texts.join(", and ") : null;
}
