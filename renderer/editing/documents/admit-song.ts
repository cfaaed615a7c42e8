import {
  type ConversionWarning,
  formatIssueForLog,
  type Repair,
  repairAndValidate,
  type SongModel,
  type ValidationIssue,
} from "@quavrelle/model";

/** What came as a song has errors with which it could be neither drawn nor saved. */
export class UnfitSongError extends Error {
  override readonly name = "UnfitSongError";
  readonly issues: readonly ValidationIssue[];

  constructor(issues: readonly ValidationIssue[]) {
    super(
      `the song has ${issues.length === 1 ? "an error" : `${issues.length} errors`} and can't be opened: ` +
        issues.slice(0, 3).map(formatIssueForLog).join(" / "),
    );
    this.issues = issues;
  }
}

interface AdmittedSong {
  readonly song: SongModel;
  /** What had to be repaired. */
  readonly importWarnings: readonly ConversionWarning[];
}

/**
 * The one gate for whatever comes as a song: from files of other programs, samples, AI clients. Takes any value
 * and gives a song that every room can work with and that can be saved. Fails with `UnfitSongError`.
 */
export function admitSong(value: unknown): AdmittedSong {
  const { song, repairs, errors } = repairAndValidate(value as SongModel);
  if (errors.length > 0) throw new UnfitSongError(errors);
  return { song, importWarnings: repairWarnings(repairs) };
}

/** What repairing a song changed, as warnings for the user. */
export const repairWarnings = (repairs: readonly Repair[]): readonly ConversionWarning[] =>
  repairs.map(({ kind, count }) => ({
    category: "structure",
    code: `repaired-${kind}`,
    count,
    sampleLocations: [],
  }));
