import { isSameValue, type SongModel } from "@quavrelle/model";
import { type ScoreFields, scoreStore } from "../editing/index.ts";
import { afterOwnEdit, type NamedNumbers, type Numbering, numberingOf, whatMoved } from "./numbering.ts";

/*
 * What each client knows of the user's songs. Who has read one song writes into no other unseen, nor by a number that means
 * another track or bar by now, and an old copy of a song never takes the place of what was written since. Clients that don't
 * read are free to write.
 */

/** The document that the client has read of last. A file that is opened again has its key again. */
interface SeenSong extends Pick<ScoreFields, "documentInstance" | "documentKey"> {
  /** The whole song as the client has it; null when it has changed since, undefined when it was never read whole. */
  readonly whole: SongModel | null | undefined;
  /** The bars that it has read one by one, as they were, by `placeOf` them. */
  readonly bars: Map<string, object>;
  /** What it has heard of the rest of the song, by tool. */
  readonly told: Map<string, unknown>;
  /** What the numbers of tracks and bars mean to the client. */
  readonly numbering: Numbering;
}

/** By client, the last used one last. */
const seen = new Map<string, SeenSong>();

/** As many as the server keeps sessions. */
const MAX_CLIENTS = 32;

function remember(client: string, song: SeenSong): void {
  seen.delete(client);
  seen.set(client, song);
  for (const other of seen.keys()) if (seen.size > MAX_CLIENTS) seen.delete(other);
}

function rememberOpen(client: string, whole: SeenSong["whole"], numbering: Numbering): void {
  const { documentInstance, documentKey, model } = scoreStore.getState();
  const { bars = new Map(), told = new Map() } = seen.get(client) ?? {};
  if (whole === model) for (const [tool, partOf] of Object.entries(PARTS)) told.set(tool, partOf(model));
  remember(client, { documentInstance, documentKey, whole, bars, told, numbering });
}

/** What these tools tell of a song. Its bars are told by `getBarRange`. */
const PARTS: Readonly<Record<string, (song: SongModel) => unknown>> = {
  getSongMetadata: ({ masterBars, tracks: _, ...song }) => ({ ...song, barCount: masterBars.length }),
  getTracksSummary: ({ tracks }) => tracks.map(({ bars: _, ...track }) => track),
};

const numberingNow = (): Numbering => numberingOf(scoreStore.getState().model);

/** The client knows something of the open song, or all of it. */
export const noteReading = (client: string, isWhole: boolean): void =>
  rememberOpen(client, isWhole ? scoreStore.getState().model : seen.get(client)?.whole, numberingNow());

/** A bar's place in the song: what all tracks share there is in row 0, and each track has a row behind it. */
const placeOf = (row: number, bar: number) => `${row}/${bar}`;

/**
 * The client has read a part of the song with this tool. Who has read all its bars one by one, and the rest, as they are now has
 * the whole song: some have only tools.
 */
export function notePart(client: string, tool: string, args: Readonly<Record<string, unknown>>): void {
  const known = seen.get(client);
  const { model } = scoreStore.getState();
  if (!known) return;
  const { bars, told } = known;
  const rows = [model.masterBars, ...model.tracks.map((track) => track.bars)];
  const [from, to] = [Number(args.fromBar), Number(args.toBar)];
  if (tool in PARTS) told.set(tool, PARTS[tool]!(model));
  if (tool === "getBarRange")
    for (const row of [0, Number(args.trackIndex) + 1])
      for (const [index, bar] of rows[row]?.slice(from, to + 1).entries() ?? [])
        bars.set(placeOf(row, from + index), bar);
  const parts = [
    ...rows.flatMap((row, number) => row.map((bar, index) => [bars.get(placeOf(number, index)), bar])),
    ...Object.entries(PARTS).map(([name, partOf]) => [told.get(name), partOf(model)]),
  ];
  const isAsNow = parts.every(([read, now]) => isSameValue(read, now));
  // Who has read all of it while others wrote has an old copy.
  const isOld = known.whole === undefined && parts.every(([read]) => read);
  if (isAsNow || isOld) rememberOpen(client, isAsNow ? model : null, known.numbering);
}

/** The client has read of a song before. If this window doesn't know of it, that may be another one, or have changed since. */
export function noteEarlierReading(client: string): void {
  const elsewhere = {
    documentInstance: -1,
    documentKey: "",
    whole: null,
    bars: new Map(),
    told: new Map(),
  };
  if (!seen.has(client)) remember(client, { ...elsewhere, numbering: numberingNow() });
}

/** Edits the open song for the client, who knows it afterwards as well as before. */
export function editFor<Result>(client: string, edit: () => Result): Result {
  const isOld = hasOldCopy(client);
  const before = numberingNow();
  const result = edit();
  const known = seen.get(client);
  if (known) {
    const whole = known.whole && (isOld ? null : scoreStore.getState().model);
    rememberOpen(client, whole, afterOwnEdit(known.numbering, before, numberingNow()));
  }
  return result;
}

/** Where others have moved what the client means by these numbers; null when they mean the same as when it last read. */
export function movedSince(client: string, named: NamedNumbers): string | null {
  const known = seen.get(client);
  return known ? whatMoved(named, known.numbering, numberingNow()) : null;
}

/** Whether the client has read another song last than the open one. */
export function isElsewhere(client: string): boolean {
  const known = seen.get(client);
  const { documentInstance, documentKey } = scoreStore.getState();
  return !!known && known.documentInstance !== documentInstance && known.documentKey !== documentKey;
}

/** Whether the client has the whole song as it is, and so sends it back revised. */
export const hasCopy = (client: string): boolean => !!seen.get(client)?.whole && !hasOldCopy(client);

/** Whether others have changed the song since the client read it whole. */
export function hasOldCopy(client: string): boolean {
  const whole = seen.get(client)?.whole;
  return whole !== undefined && !isSameValue(whole, scoreStore.getState().model);
}
