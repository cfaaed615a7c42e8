import { isRecord, type SongModel } from "@quavrelle/model";
import type { DiffLabel, DiffValue, EditDiff, EditDiffEntry } from "../../contracts/index.ts";
import { knownKey } from "../english.ts";

const MAX_ENTRIES = 40;
const MAX_DEPTH = 24;
const MAX_TEXT = 60;

/** One field on the way from the song to a value; with an index, the entry of that list. */
interface Step {
  readonly key: string;
  readonly index?: number;
}

type Path = readonly Step[];

/** What differs between two versions of a song, for the user to look through. */
export function summarizeEditDiff(before: SongModel, after: SongModel): EditDiff {
  const entries: EditDiffEntry[] = [];
  let truncated = false;
  let omittedDetail = false;

  const add = (path: Path, field: DiffLabel, from: DiffValue, to: DiffValue) => {
    if (entries.length === MAX_ENTRIES) truncated = true;
    else entries.push({ path: pathText(path), location: locationOf(path), field, before: from, after: to });
  };

  const compare = (a: unknown, b: unknown, path: Path): void => {
    if (truncated || Object.is(a, b)) return;
    if (path.length > MAX_DEPTH) omittedDetail = true;
    else if (Array.isArray(a) && Array.isArray(b)) compareLists(a, b, path);
    else if (isRecord(a) && isRecord(b)) {
      for (const key of new Set([...Object.keys(a), ...Object.keys(b)]))
        compare(a[key], b[key], [...path, { key }]);
    } else add(path, fieldLabel(path.at(-1)!), diffValue(a), diffValue(b));
  };

  const compareLists = (a: readonly unknown[], b: readonly unknown[], path: Path): void => {
    const { key } = path.at(-1)!;
    if (a.length === b.length) {
      a.forEach((entry, index) => {
        compare(entry, b[index], [...path.slice(0, -1), { key, index }]);
      });
      return;
    }
    add(path, countLabel(key), diffValue(a.length), diffValue(b.length));
    const [shorter, longer] = a.length < b.length ? [a, b] : [b, a];
    if (!isWithin(shorter, longer)) omittedDetail = true;
  };

  compare(before, after, []);
  return { entries, truncated, omittedDetail, changed: entries.length > 0 };
}

/** Whether the longer list has all entries of the shorter one in their order: some were added or removed, no more. */
function isWithin(shorter: readonly unknown[], longer: readonly unknown[]): boolean {
  let found = 0;
  for (const entry of longer) if (found < shorter.length && entry === shorter[found]) found += 1;
  return found === shorter.length;
}

const pathText = (path: Path): string =>
  path.map(({ key, index }) => (index === undefined ? key : `${key}[${index}]`)).join(".");

/** The lists that the value lies in. Most bars have a single voice, so the first one goes without saying. */
const locationOf = (path: Path): readonly DiffLabel[] =>
  path
    .slice(0, -1)
    .flatMap(({ key, index }) =>
      index === undefined || (key === "voices" && index === 0) ? [] : [containerLabel(key, index)],
    );

const containerLabel = (key: string, index: number): DiffLabel => ({
  key: knownKey(`diff.container.${key}`),
  fallback: key,
  index: index + 1,
});

const countLabel = (key: string): DiffLabel => ({
  key: knownKey(`diff.count.${key}`),
  fallback: `${key} count`,
});

const fieldLabel = ({ key, index }: Step): DiffLabel =>
  index === undefined ? { key: knownKey(`diff.field.${key}`), fallback: key } : containerLabel(key, index);

function diffValue(value: unknown): DiffValue {
  if (value === undefined || value === null) return { kind: "none" };
  if (typeof value === "boolean") return { kind: "boolean", value };
  const text = typeof value === "object" ? JSON.stringify(value) : String(value);
  if (text === "") return { kind: "empty" };
  return { kind: "text", value: text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…` : text };
}
