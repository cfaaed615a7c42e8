import { bendValueText } from "@quavrelle/engrave";
import { createTranslator, type MessageKey, type MessageParams } from "@quavrelle/i18n";
import {
  type Bend,
  DIRECTION_TEXTS,
  type Direction,
  drumLabel,
  type Harmonic,
  isRecord,
  isSameValue,
  type KeySignature,
  keyTonicName,
  type RepeatEnd,
  resolveDrumLabel,
  type Section,
  type Slide,
  type SongModel,
  type Strum,
  type TempoChange,
  type TimeSignature,
  TONE_NAMES,
  type TrackModel,
  type Tuplet,
  trackKind,
} from "@quavrelle/model";
import { getTranslator } from "../state/index.ts";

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
  /** Set for a track that comes or goes: its name. */
  readonly added?: string;
  readonly removed?: string;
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

/** What differs between two versions of a song, for the user to look through. Other records that say the same are no difference. */
export function summarizeEditDiff(before: SongModel, after: SongModel): EditDiff {
  const entries: EditDiffEntry[] = [];
  let truncated = false;
  let omittedDetail = false;

  const push = (entry: EditDiffEntry) => {
    if (entries.length === MAX_ENTRIES) truncated = true;
    else entries.push(entry);
  };
  const add = (path: Path, field: DiffLabel, from: unknown, to: unknown, place: Path = path.slice(0, -1)) => {
    const { index = 0, oldIndex = index } = path[0]!;
    push({
      path: pathText(path),
      location: locationOf(place),
      field,
      before: diffValue(written(before.tracks[oldIndex], path, from)),
      after: diffValue(written(after.tracks[index], path, to)),
    });
  };

  const compare = (a: unknown, b: unknown, path: Path): void => {
    if (truncated || Object.is(a, b)) return;
    if (path.length > MAX_DEPTH) omittedDetail = true;
    else if (Array.isArray(a) && Array.isArray(b) && !writerAt(path)) compareLists(a, b, path);
    else if (isRecord(a) && isRecord(b) && !writerAt(path)) {
      for (const key of new Set([...Object.keys(a), ...Object.keys(b)]))
        compare(a[key], b[key], [...path, { key }]);
    } else if (!isSameValue(a, b)) add(path, fieldLabel(path.at(-1)!), a, b);
  };

  const compareLists = (a: readonly unknown[], b: readonly unknown[], path: Path): void => {
    const { key } = path.at(-1)!;
    const entryAt = (index: number): Path => [
      ...path.slice(0, -1),
      // Strings count from the highest, which a tuning has last.
      { key, index, number: key === "tuning" ? Math.max(a.length, b.length) - index : index + 1 },
    ];
    if (key === "tracks") {
      compareTracks(a as readonly TrackModel[], b as readonly TrackModel[], entryAt);
      return;
    }
    if (a.length === b.length) {
      a.forEach((entry, index) => {
        compare(entry, b[index], entryAt(index));
      });
      return;
    }
    const [shorter, longer] = a.length < b.length ? [a, b] : [b, a];
    const extra = extraIndexes(shorter, longer, Object.is) ?? extraIndexes(shorter, longer, isSameValue);
    add(path, countLabel(key), a.length, b.length, extra && entryAt(extra[0]!));
    if (!extra) omittedDetail = true;
    // A note that comes or goes is mostly what the edit is about.
    else if (key === "notes")
      for (const index of extra) {
        const note = longer[index];
        compare(longer === a ? note : {}, longer === b ? note : {}, entryAt(index));
      }
  };

  /** Says which tracks come and go, and compares those that stay. */
  const compareTracks = (
    a: readonly TrackModel[],
    b: readonly TrackModel[],
    entryAt: (index: number) => Path,
  ): void => {
    const say = (index: number, event: "added" | "removed", { name }: TrackModel) => {
      const path = entryAt(index);
      const none = { kind: "none" } as const;
      const field = fieldLabel(path.at(-1)!);
      push({
        path: `${pathText(path)} ${event}`,
        location: [],
        field,
        before: none,
        after: none,
        [event]: name,
      });
    };
    const places = placesOfTracks(a, b);
    a.forEach((track, from) => {
      if (places[from] === undefined) say(from, "removed", track);
    });
    b.forEach((track, to) => {
      if (!places.includes(to)) say(to, "added", track);
    });
    const stayed = places.flatMap((to, from) =>
      to === undefined
        ? []
        : [{ old: a[from]!, now: b[to]!, path: [{ ...entryAt(to)[0]!, oldIndex: from }] }],
    );
    // The notes come last: they may have more changes than there is room for.
    for (const { old, now, path } of stayed) compare({ ...old, bars: now.bars }, now, path);
    for (const { old, now, path } of stayed) compare(old.bars, now.bars, [...path, { key: "bars" }]);
  };

  compare(before, after, []);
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
  /** Where a track was before the edit. */
  readonly oldIndex?: number;
}

/** Where the longer list has more than the shorter one; undefined when that isn't all they differ in. */
function extraIndexes(
  shorter: readonly unknown[],
  longer: readonly unknown[],
  isSame: (a: unknown, b: unknown) => boolean,
): readonly number[] | undefined {
  const extra: number[] = [];
  longer.forEach((entry, index) => {
    if (!isSame(entry, shorter[index - extra.length])) extra.push(index);
  });
  return extra.length === longer.length - shorter.length ? extra : undefined;
}

/**
 * Where each track of a song is in another version of it; undefined where it has gone. Tracks are known by their names, and
 * a renamed one by its place.
 */
function placesOfTracks(
  before: readonly TrackModel[],
  after: readonly TrackModel[],
): readonly (number | undefined)[] {
  let next = 0;
  const places = before.map(({ name }) => {
    const place = after.findIndex((track, index) => index >= next && track.name === name);
    if (place < 0) return undefined;
    next = place + 1;
    return place;
  });
  return places.map((place, index) => {
    const isRenamed =
      place === undefined &&
      !places.includes(index) &&
      after[index] &&
      isSameKind(before[index]!, after[index]);
    return isRenamed ? index : place;
  });
}

const isSameKind = (a: TrackModel, b: TrackModel): boolean => trackKind(a) === trackKind(b);

const pathText = (path: Path): string =>
  path.map(({ key, index }) => (index === undefined ? key : `${key}[${index}]`)).join(".");

/** The lists on the way. Most bars have a single voice, so the first one goes without saying. */
const locationOf = (path: Path): readonly DiffLabel[] =>
  path.flatMap(({ key, index, number }) =>
    number === undefined || (key === "voices" && index === 0) ? [] : [containerLabel(key, number)],
  );

const containerLabel = (key: string, number: number): DiffLabel => ({
  key: knownKey(`diff.container.${key}`),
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
};

function diffValue(value: unknown): DiffValue {
  if (value === undefined || value === null) return { kind: "none" };
  if (typeof value === "boolean") return { kind: "boolean", value };
  const text = typeof value === "object" ? JSON.stringify(value) : String(value);
  if (text === "") return { kind: "empty" };
  return { kind: "text", value: text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…` : text };
}

/*
 * The song keeps numbers, codes and records where musicians write "3/4", "E Minor" or "Snare".
 */

/** The value as musicians write it, or as it is. */
const written = (track: TrackModel | undefined, path: Path, value: unknown): unknown =>
  (value !== undefined && writerAt(path)?.(value as never, track)) || value;

/** Undefined where musicians have no way of their own to write the value. */
const writerAt = (path: Path): Writer | undefined => WRITERS[`${path.at(-2)?.key}.${path.at(-1)?.key}`];

/** By the record that has the value, and its field. */
const WRITERS: Readonly<Record<string, Writer>> = {
  "masterBars.timeSignature": ({ numerator, denominator }: TimeSignature) => `${numerator}/${denominator}`,
  "masterBars.keySignature": keySignature,
  "masterBars.tempoChanges": (changes: readonly TempoChange[]) =>
    changes.map(({ bpm }) => `♩ = ${bpm}`).join(", "),
  "masterBars.directions": (directions: readonly Direction[]) =>
    directions.map((direction) => DIRECTION_TEXTS[direction]).join(", "),
  "masterBars.alternateEndings": (passes: readonly number[]) => passes.join(", "),
  "masterBars.section": ({ text, marker }: Section) => marker ?? text,
  "masterBars.repeatEnd": ({ count }: RepeatEnd) => `×${count}`,
  "bars.keySignature": keySignature,
  "bars.clef": (value: string) => word("inspector.clef", value),
  "bars.simileMark": (value: string) => word("inspector.simile", value),
  "beats.duration": (value: string) => word("music.duration", value),
  "beats.tuplet": ({ numerator, denominator }: Tuplet) => `${numerator}:${denominator}`,
  "beats.strum": ({ direction }: Strum) => word("inspector.strum", direction),
  "notes.articulation"(index: number, track) {
    const drum = track?.percussionArticulations?.[index];
    return drum && resolveDrumLabel(drumLabel(drum), drum.outputMidiNumber, getTranslator().t);
  },
  /** The height of each point as tablature writes it: "0 – full – 0". */
  "notes.bend": ({ points }: Bend) =>
    points.map(({ quarterTones }) => bendValueText(quarterTones) || "0").join(" – "),
  "notes.harmonic": ({ type }: Harmonic) => word("music.harmonic", type),
  "notes.slide": (slide: Slide) =>
    Object.values(slide)
      .map((way) => word("music.slide", way))
      .join(", "),
  "notes.ornament": (value: string) => word("music.ornament", value),
  "notes.tone": (tone: number) => TONE_NAMES[tone],
};

type Writer = (value: never, track?: TrackModel) => string | undefined;

function keySignature({ accidentals, mode }: KeySignature): string {
  const note = keyTonicName(accidentals, mode);
  return getTranslator().t("music.key.name", { note, mode: word("music.key", mode) });
}

/** The word's own message where it has one. */
const word = (family: string, value: string): string => {
  const key = knownKey(`${family}.${value}`);
  return key ? getTranslator().t(key) : value;
};

/** The text as clients read it: in English, whatever language the user speaks. */
export const aiLabel = (key: string, params?: MessageParams): string => english.t(key as MessageKey, params);

/** The key when there is a text for it, else null. */
const knownKey = (key: string): MessageKey | null => (aiLabel(key) === key ? null : (key as MessageKey));

const english = createTranslator("en", () => {});
