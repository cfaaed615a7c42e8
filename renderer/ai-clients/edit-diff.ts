import type { MessageKey } from "@quavrelle/i18n";
import {
  type BarModel,
  type BeatModel,
  isRecord,
  isSameValue,
  type NoteModel,
  type SongModel,
  type TrackModel,
} from "@quavrelle/model";
import { matchBars, matchEntries, matchTracks } from "./matching.ts";
import { countNotes } from "./reading.ts";
import { knownKey, written, writtenEntry } from "./words.ts";

/** What an edit would change, in at most 40 entries. */
export interface EditDiff {
  readonly entries: readonly EditDiffEntry[];
  readonly truncated: boolean;
  readonly omittedDetail: boolean;
  readonly changed: boolean;
}

export interface EditDiffEntry {
  readonly path: string;
  readonly location: readonly DiffLabel[];
  readonly field: DiffLabel;
  readonly before: DiffValue;
  readonly after: DiffValue;
  /** Stands in the place of the two values: "Bass removed". */
  readonly sentence?: DiffSentence;
}

/** A place or field in an edit summary: a message key, or the raw name where there is none. */
export interface DiffLabel {
  readonly key: string | null;
  readonly fallback: string;
  /** Counts from 1. */
  readonly index?: number;
}

export type DiffValue =
  | { readonly kind: "none" }
  | { readonly kind: "empty" }
  | { readonly kind: "boolean"; readonly value: boolean }
  | { readonly kind: "text"; readonly value: string };

interface DiffSentence {
  readonly key: "diff.added" | "diff.removed" | "diff.changedBars";
  readonly params: { readonly name: string; readonly count: number };
}

/**
 * What differs between two versions of a song, for the user to look through. Other records that say the same are no
 * difference. The music comes last. Where there are more changes than room for them, nothing can hide behind the first: the
 * list begins with how many bars of each track change.
 */
export function summarizeEditDiff(before: SongModel, after: SongModel): EditDiff {
  /** Made in the end, for there may be many more than anybody sees. */
  const changes: (() => EditDiffEntry)[] = [];
  let omittedDetail = false;
  const tracks = matchTracks(before.tracks, after.tracks);
  const bars = matchBars(before, after, tracks);

  const add = (path: Path, from: unknown, to: unknown, field = fieldLabel(path.at(-1)!), place?: Path) => {
    const [top, bar] = path;
    if (bar?.key === "bars") top?.track?.changedBars.add(bar.index);
    changes.push(() => ({
      path: pathText(path),
      location: locationOf(place ?? path.slice(0, -1)),
      field,
      before: diffValue(from),
      after: diffValue(to),
    }));
  };

  const compare = (a: unknown, b: unknown, path: Path): void => {
    if (Object.is(a, b)) return;
    const [from, to] = inWords(a, b, path);
    if (from !== to) add(path, from ?? a, to ?? b);
    else if (path.length > MAX_DEPTH) omittedDetail = true;
    else if (Array.isArray(a) && Array.isArray(b)) compareLists(a, b, path);
    else if (isRecord(a) && isRecord(b)) {
      for (const key of new Set([...Object.keys(a), ...Object.keys(b)]))
        if (!goesWithoutSaying(key, a, b)) compare(a[key], b[key], [...path, { key }]);
    } else if (!isSameValue(a, b)) add(path, a, b);
  };

  const compareLists = (a: readonly unknown[], b: readonly unknown[], path: Path): void => {
    const { key } = path.at(-1)!;
    const entryOf = (list: readonly unknown[], index: number): Path => [
      ...path.slice(0, -1),
      // Strings count from the highest, which a tuning has last.
      { key, index, number: key === "tuning" ? list.length - index : index + 1 },
    ];
    const { stayed, gone, come } = key === "masterBars" || key === "bars" ? bars : matchEntries(a, b);
    const compareStayed = () => {
      for (const { from, to } of stayed) compare(a[from], b[to], entryOf(b, to));
    };
    if (key === "notes" || key === "beats") {
      const { old, now } = path[0]!.track!;
      compareStayed();
      for (const index of gone) add(entryOf(a, index), writtenEntry(a[index] as Written, old), undefined);
      for (const index of come) {
        const entry = b[index] as Written;
        add(entryOf(b, index), undefined, writtenEntry(entry, now));
        compare(withoutDetails(entry), entry, entryOf(b, index));
      }
      return;
    }
    // The song's own bars speak for those of the tracks.
    if (a.length !== b.length && key !== "bars") {
      const bar = gone.length > 0 ? entryOf(a, gone[0]!) : entryOf(b, come[0]!);
      add(path, a.length, b.length, countLabel(key), key === "masterBars" ? bar : undefined);
    }
    const { length: count } = changes;
    compareStayed();
    const isFilled = key === "bars" && come.some((index) => countNotes((b[index] as BarModel).voices) > 0);
    // An edit that also changes other entries has hardly added an empty one.
    if (isFilled || (come.length > 0 && changes.length > count)) omittedDetail = true;
  };

  for (const index of tracks.gone) changes.push(trackChange(index, "diff.removed", before.tracks[index]!));
  for (const index of tracks.come) changes.push(trackChange(index, "diff.added", after.tracks[index]!));
  if (tracks.stayed.some(({ to }, index) => to < (tracks.stayed[index - 1]?.to ?? 0))) {
    const [from, to] = [before, after].map((song) => song.tracks.map(({ name }) => name).join(", "));
    add([{ key: "tracks" }], from, to, { key: "command.moveTrack", fallback: "tracks" });
  }
  const { length: tracksTold } = changes;
  const stayed = tracks.stayed.map(({ from, to }): Required<Step> => {
    const track = { old: before.tracks[from]!, now: after.tracks[to]!, changedBars: new Set<unknown>() };
    return { key: "tracks", index: to, number: to + 1, track };
  });
  compare({ ...before, tracks: null }, { ...after, tracks: null }, []);
  for (const step of stayed)
    compare({ ...step.track.old, bars: null }, { ...step.track.now, bars: null }, [step]);
  for (const step of stayed) compare(step.track.old.bars, step.track.now.bars, [step, { key: "bars" }]);

  const truncated = changes.length > MAX_ENTRIES;
  if (truncated) {
    const overview = stayed
      .filter(({ track }) => track.changedBars.size > 0)
      .map(({ index, track }) => trackChange(index, "diff.changedBars", track.now, track.changedBars.size));
    changes.splice(tracksTold, 0, ...overview);
  }
  const entries = changes.slice(0, MAX_ENTRIES).map((make) => make());
  return { entries, truncated, omittedDetail, changed: entries.length > 0 };
}

const MAX_ENTRIES = 40;
const MAX_DEPTH = 24;
const MAX_TEXT = 60;

type Path = readonly Step[];

/** One field on the way from the song to a value. */
interface Step {
  readonly key: string;
  /** The entry, where the field is a list. */
  readonly index?: number;
  /** What the user calls that entry. */
  readonly number?: number;
  readonly track?: ComparedTrack;
}

interface ComparedTrack {
  readonly old: TrackModel;
  readonly now: TrackModel;
  readonly changedBars: Set<unknown>;
}

/** One sentence about a whole track. */
const trackChange =
  (index: number, key: DiffSentence["key"], { name }: TrackModel, count = 1) =>
  (): EditDiffEntry => {
    const step = { key: "tracks", index, number: index + 1 };
    const none = { kind: "none" } as const;
    return {
      path: `${pathText([step])} ${key}`,
      location: [],
      field: fieldLabel(step),
      before: none,
      after: none,
      sentence: { key, params: { name: harmless(name), count } },
    };
  };

type Written = BeatModel | NoteModel;

/** As much of a beat or note as its words tell. */
const withoutDetails = (entry: Written): Partial<Written> =>
  Object.fromEntries(Object.entries(entry).filter(([field]) => TOLD.has(field)));
const TOLD = new Set(["duration", "isRest", "notes", "string", "fret", "octave", "tone", "articulation"]);

/** Both values of a field as musicians write them, where they do. */
function inWords(a: unknown, b: unknown, path: Path): readonly (string | undefined)[] {
  const [record, field] = path.slice(-2);
  if (!record || !field || field.index !== undefined) return [];
  const { old, now } = path[0]?.track ?? {};
  return [written(record.key, field.key, a, old), written(record.key, field.key, b, now)];
}

/** Whether a record's change follows from others: what the program has worked out, and the rest that a first note ends. */
const goesWithoutSaying = (field: string, a: Record<string, unknown>, b: Record<string, unknown>): boolean =>
  field === "computedBeamDirection" ||
  (field === "isRest" && [a, b].some(({ notes }) => Array.isArray(notes) && notes.length > 0));

const pathText = (path: Path): string =>
  path.map(({ key, index }) => (index === undefined ? key : `${key}[${index}]`)).join(".");

/** The lists on the way. Most bars have a single voice, so the first one goes without saying. */
const locationOf = (path: Path): readonly DiffLabel[] =>
  path.flatMap(({ key, index, number }) =>
    number === undefined || (key === "voices" && index === 0) ? [] : [containerLabel(key, number)],
  );

const containerLabel = (key: string, number: number): DiffLabel => ({
  key: knownKey(`diff.container.${key}`) ?? FIELD_NAMES[key] ?? null,
  fallback: key,
  index: number,
});

const countLabel = (key: string): DiffLabel => ({
  key: knownKey(`diff.count.${key}`),
  fallback: `${key} count`,
});

const fieldLabel = ({ key, number }: Step): DiffLabel => {
  if (number !== undefined) return containerLabel(key, number);
  const own = knownKey(`diff.field.${key}`) ?? knownKey(`command.${key}`);
  return { key: own ?? FIELD_NAMES[key] ?? null, fallback: key };
};

/** Fields that the history names, by the edit that changes them. */
const FIELD_NAMES: Readonly<Record<string, MessageKey>> = {
  tempoChanges: "command.tempoChange",
  directions: "command.direction",
  grace: "music.technique.grace",
  isFreeTime: "command.freeTime",
  isAnacrusis: "command.anacrusis",
  timeSignatureCommon: "command.commonTimeSignature",
  clefOttava: "command.ottava",
  barLineLeft: "command.barLine",
  barLineRight: "command.barLine",
  tuningName: "command.setTuning",
  chosenDynamics: "diff.field.dynamics",
  position: "diff.field.offset",
  quarterTones: "diff.field.value",
};

function diffValue(value: unknown): DiffValue {
  if (value === undefined || value === null) return { kind: "none" };
  if (typeof value === "boolean") return { kind: "boolean", value };
  const text = harmless(typeof value === "object" ? JSON.stringify(value) : shortened(value));
  if (text === "") return { kind: "empty" };
  return { kind: "text", value: text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…` : text };
}

const shortened = (value: unknown): string =>
  String(typeof value === "number" ? Number(value.toFixed(3)) : value);

/** A client's text without the characters that would turn what stands around it. */
const harmless = (text: string): string => text.replace(/\p{Bidi_Control}/gu, "");
