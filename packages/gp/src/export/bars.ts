import { type BarModel, DEFAULT_TIME_SIGNATURE, isSameList, type SongModel } from "@quavrelle/model";
import type { Row, ScoreDraft } from "./draft.ts";
import { withFlag, writeFields } from "./fields.ts";
import type { Instrument } from "./instruments.ts";
import { plainMasterBars } from "./loss.ts";
import { align, barKey, type Staves } from "./matching.ts";
import { PLAIN_MASTER_BAR, plainBar } from "./new-rows.ts";
import type { BarMap } from "./writers/automations.ts";
import { asInFile, MASTER_BAR_WRITERS } from "./writers/master-bars.ts";

/** How the bars of the song and those of the file belong together. */
export interface BarPlaces {
  /** For each bar of the song the bar of the file that it was; undefined for a new one. */
  readonly sources: readonly (number | undefined)[];
  /** Where a bar of the file is now; undefined when it is gone. */
  readonly placeOf: BarMap;
  /** Where the next bar of the file that is still there is now; undefined behind the last one. */
  readonly nextPlaceOf: BarMap;
  /** Bars came, went or changed places. */
  readonly hasMoved: boolean;
}

/** How a new bar is read. */
export const NEW_BAR: BarModel = { voices: [{ beats: [] }] };
const NEW_MASTER_BAR = { timeSignature: DEFAULT_TIME_SIGNATURE };

/** Gives each bar of the song the rows that it had in the file, or new ones, and writes what all tracks share. */
export function placeBars(
  draft: ScoreDraft,
  instruments: readonly Instrument[],
  song: SongModel,
  before: SongModel,
): BarPlaces {
  const old = instruments.filter(({ source }) => source !== undefined);
  const sources = align(
    barKeys(
      song,
      old.flatMap(({ staves }) => staves),
    ),
    barKeys(
      before,
      old.flatMap((instrument) => instrument.before),
    ),
  );

  const known = asInFile(before.masterBars);
  const masterBars = asInFile(song.masterBars).map((masterBar, index) => {
    const source = sources[index] ?? -1;
    const row = draft.masterBars[source] ?? draft.add("MasterBars", PLAIN_MASTER_BAR);
    const bars = instruments.flatMap(({ resolved, staves }) =>
      staves.map((staff, index): Row => {
        const bar = resolved[index]?.bars[source]?.element;
        return bar ? draft.rowOf(bar) : draft.add("Bars", plainBar(staff), [null, null, null, null]);
      }),
    );
    if (!isSameList(bars, row.parts)) draft.setParts(row, bars);
    const written = writeFields(
      MASTER_BAR_WRITERS,
      row.element,
      masterBar,
      known[source] ?? NEW_MASTER_BAR,
      undefined,
    );
    // The double bar of a file's last bar isn't read, and must not appear once other bars follow.
    const endedFile = source === known.length - 1 && index < song.masterBars.length - 1;
    row.element = endedFile ? withFlag(written, "DoubleBar", masterBar.isDoubleBar === true) : written;
    return row;
  });
  if (!isSameList(masterBars, draft.masterBars)) draft.masterBars = masterBars;
  return {
    sources,
    placeOf: (barIndex) => {
      const place = sources.indexOf(barIndex);
      return place < 0 ? undefined : place;
    },
    nextPlaceOf: (barIndex) => {
      const next = sources.findIndex((source = -1) => source > barIndex);
      return next < 0 ? undefined : next;
    },
    hasMoved:
      sources.length !== before.masterBars.length || sources.some((source, index) => source !== index),
  };
}

/** By what each bar is recognised: its music on the given staves, and what all tracks share. */
const barKeys = (song: SongModel, staves: Staves): readonly string[] =>
  plainMasterBars(song).map((masterBar, index) =>
    [JSON.stringify(masterBar), ...staves.map(({ bars }) => barKey(bars[index] ?? NEW_BAR))].join("\n"),
  );
