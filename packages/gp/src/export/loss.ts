import { type BeatAddress, type ConversionWarning, type SongModel, WarningCollector } from "@quavrelle/model";
import { aggregateKey, diffValues, pathIndices, type ValueChange } from "./diff.ts";
import { plainSpoken } from "./plain-spoken.ts";

/** The warning for a field that the file doesn't hold. The first that applies. */
const LOSS_CODES: readonly (readonly [applies: RegExp, code: string])[] = [
  [/\.notes\[\]|\.grace/, "export-note-changed"],
  [/\.beats\[\]/, "export-structure-changed"],
  [/^masterBars\[\]/, "export-masterbar-changed"],
  [/\.bars\[\]/, "export-bar-changed"],
  [/^tracks\[\]/, "export-track-changed"],
];

const lossCodeFor = (aggregate: string): string =>
  LOSS_CODES.find(([applies]) => applies.test(aggregate))?.[1] ?? "export-metadata-changed";

/** What files always say, also where the song leaves it open. */
const FILLED_IN = /\.(tuningName|chord\.show(Diagram|Fingering))$/;

/** How notes are drawn, which in files follows from what they are. */
const DRAWN = /\.(accidental|grace\.duration)$/;

/** Files round the places of a curve's points, and have as many lines of lyrics at each beat as anywhere. */
const isSameInFiles = ({ baseline, kind, mine, path }: ValueChange): boolean => {
  if (typeof mine !== "number" || typeof baseline !== "number") return false;
  if (kind === "length") return path.endsWith(".lyrics") && mine < baseline;
  return Math.abs(mine - baseline) < 1e-5;
};

/** What the song has and its file doesn't, as warnings. */
export function lossWarnings(song: SongModel, readBack: SongModel): readonly ConversionWarning[] {
  const warnings = new WarningCollector();
  for (const change of diffValues(plainSpoken(song), plainSpoken(readBack))) {
    const { kind, path } = change;
    const aggregate = aggregateKey(path);
    const isFilledIn = kind === "missing" && FILLED_IN.test(aggregate);
    if (isFilledIn || DRAWN.test(aggregate) || isSameInFiles(change)) continue;
    warnings.add(
      "exportLoss",
      lossCodeFor(aggregate),
      { field: aggregate },
      locationForAggregate(aggregate, pathIndices(path)),
    );
  }
  return warnings.toWarnings();
}

const AXES = [
  ["tracks", "trackIndex"],
  ["bars", "barIndex"],
  ["voices", "voiceIndex"],
  ["beats", "beatIndex"],
] as const;

/** The place in the song that a path leads through; undefined for the song's own fields. */
function locationForAggregate(aggregate: string, indices: readonly number[]): BeatAddress | undefined {
  const axes = Array.from(aggregate.matchAll(/(\w+)\[\]/g), ([, axis]) => axis);
  const location = { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0 };
  if (axes[0] === "masterBars") return { ...location, barIndex: indices[0] ?? 0 };
  if (axes[0] !== "tracks") return undefined;
  for (const [depth, [axis, field]] of AXES.entries()) {
    if (axes[depth] !== axis) break;
    location[field] = indices[depth] ?? 0;
  }
  return location;
}
