/*
 * Builds a song model from a Guitar Pro archive or from a score that was already parsed.
 * `archiveToModel` decodes the entries beside the score, turning failures there into warnings, and
 * hands them with the document to `toModel`. That resolves the structure, converts the master
 * bars, then converts the tracks with the jumps found in those bars, and finally puts the song
 * together. One warning collector runs through all of these conversion steps, and its contents are
 * read at the very end.
 */
import {
  type ConversionWarning,
  createEmptyMasterBar,
  jumpsOf,
  type SongModel,
  type TrackModel,
  WarningCollector,
} from "@quavrelle/model";
import { BINARY_STYLESHEET_ENTRY, entryData, type GpArchive, hasRecording } from "../archive/archive.ts";
import {
  decodeLayoutConfiguration,
  decodePartConfiguration,
  type LayoutConfiguration,
  type PartConfiguration,
} from "../archive/configurations.ts";
import { decodeBinaryStylesheet, type Stylesheet } from "../archive/stylesheet.ts";
import { describeError } from "../errors.ts";
import { type GpifDocument, parseGpif } from "../gpif/document.ts";
import { resolveStructure } from "../gpif/structure.ts";
import { addWarning, type ImportWarningCode } from "../warnings.ts";
import { hasChildElement } from "../xml/edit.ts";
import { readTempo } from "./automations.ts";
import { keyChanges, trackTransposeIndex } from "./keys.ts";
import { withOwnLevels } from "./levels.ts";
import { convertMasterBars } from "./master-bars.ts";
import { readMultiBarRest, readScoreMetadata, readStylesheetSettings } from "./settings.ts";
import { convertTrack } from "./tracks.ts";
import { withoutUsual } from "./usual.ts";

/** A song from a Guitar Pro file, with all that had to be left out or changed for it. */
export interface ArchiveImport {
  readonly song: SongModel;
  readonly warnings: readonly ConversionWarning[];
}

/** What stands beside the score in its archive. Anything may be missing. */
export interface SideEntries {
  /**
   * Null stands both for an entry that is missing and for one that couldn't be decoded; only the
   * latter has been warned of.
   */
  readonly partConfiguration: PartConfiguration | null;
  readonly layoutConfiguration: LayoutConfiguration | null;
  readonly stylesheet: Stylesheet | null;
}

/**
 * The song in an archive. Fails with a `GpError` when its score can't be read or has no tracks; whatever
 * else is wrong becomes a warning. Whoever has taken the score apart already can give it.
 */
export function archiveToModel(
  archive: GpArchive,
  document: GpifDocument = parseGpif(archive.scoreGpif),
): ArchiveImport {
  const warnings = new WarningCollector();
  if (hasRecording(archive)) addWarning(warnings, "recording-left-out");
  const sideEntries = readSideEntries(archive, warnings);
  const { song, warnings: found } = toModel(document, sideEntries);
  // `toModel` collects its own warnings, so the archive's are put in front of them here.
  return { song, warnings: [...warnings.toWarnings(), ...found] };
}

function readSideEntries(archive: GpArchive, warnings: WarningCollector): SideEntries {
  // Runs one decoder so that its failure costs only that entry. Absent bytes pass through as null
  // without a warning, while an exception becomes a warning under the given code.
  const decoded = <Value>(
    bytes: Uint8Array | null,
    decode: (bytes: Uint8Array) => Value,
    code: ImportWarningCode,
  ) => {
    try {
      return bytes && decode(bytes);
    } catch (error) {
      addWarning(warnings, code, { detail: describeError(error) });
      return null;
    }
  };
  const partConfiguration = decoded(
    archive.partConfiguration,
    decodePartConfiguration,
    "part-configuration-invalid",
  );
  const stylesheet = decoded(
    entryData(archive, BINARY_STYLESHEET_ENTRY),
    decodeBinaryStylesheet,
    "binary-stylesheet-invalid",
  );
  // Only the part configuration says for how many tracks the layout configuration is.
  const trackCount = partConfiguration?.scoreViews[0]?.trackFlags.length ?? 0;
  // Without a part configuration the track count is unknown, so the layout isn't decoded and no
  // warning is added for it.
  const layoutConfiguration = decoded(
    partConfiguration && archive.layoutConfiguration,
    (bytes) => decodeLayoutConfiguration(bytes, trackCount),
    "layout-configuration-invalid",
  );
  return { partConfiguration, layoutConfiguration, stylesheet };
}

/** The song in a score that was already taken apart. */
export function toModel(document: GpifDocument, sideEntries: Partial<SideEntries> = {}): ArchiveImport {
  const { layoutConfiguration, partConfiguration = null, stylesheet } = sideEntries;
  const warnings = new WarningCollector();
  const structure = resolveStructure(document, warnings);
  const flags = partConfiguration?.scoreViews[0]?.trackFlags;
  // Decided for the whole document: a single beat with its own `Lyrics` turns spreading off for
  // every track.
  const spreadsLyrics = ![...document.beats.values()].some((beat) => hasChildElement(beat, "Lyrics"));
  // Worked out before any conversion because the first track's index serves as the song's, which
  // the master bars need.
  const transposeIndexes = structure.tracks.map(({ element }) => trackTransposeIndex(element));
  const [songTransposeIndex = 0] = transposeIndexes;

  const { changesByBar, tempoBpm, tempoLabel } = readTempo(document);
  const masterBars = convertMasterBars({
    document,
    barCount: structure.firstStaffOrdinalByMasterBar.filter((ordinal) => ordinal !== null).length,
    transposeIndex: songTransposeIndex,
    tempoChanges: changesByBar,
    warnings,
  });
  // Taken from the converted master bars, so these have to be ready before the tracks, which all
  // receive the same jumps.
  const jumps = jumpsOf(masterBars);

  const tracks: TrackModel[] = [];
  const firstStaves: number[] = [];
  structure.tracks.forEach((track, index) => {
    const transposeIndex = transposeIndexes[index]!;
    // Noted before the push, while the length is still the index that this instrument's first
    // staff will get. If the first instrument converts to two tracks, the second one starts at 2.
    firstStaves.push(tracks.length);
    // Counts only bars that come from the file; those that were synthesized must not lengthen the
    // range searched for key changes.
    const barCount = track.staves[0]!.bars.filter(({ synthesized }) => !synthesized).length;
    // Two numberings meet here: `trackIndex` counts the song's tracks, while `index` counts the
    // file's and picks the flags and visibility. Key signatures are passed only if the track
    // transposes differently from the song, whose index the master bars were converted with.
    tracks.push(
      ...convertTrack(track, {
        trackIndex: tracks.length,
        flags: flags?.[index],
        jumps,
        isVisible: layoutConfiguration?.trackVisibility[index] ?? true,
        keySignatures:
          transposeIndex === songTransposeIndex ? [] : keyChanges(document, transposeIndex, barCount, null),
        spreadsLyrics,
        warnings,
      }),
    );
  });
  if (tracks.length === 0) throw new Error("no convertible tracks in score");

  // The warning goes with the fallback below, which gives the song one empty bar in place of none.
  if (masterBars.length === 0) addWarning(warnings, "no-master-bars");
  const song: SongModel = {
    ...readScoreMetadata(document),
    tempoBpm,
    ...(tempoLabel && { tempoLabel }),
    ...(stylesheet && readStylesheetSettings(stylesheet, warnings)),
    ...readMultiBarRest(partConfiguration, firstStaves),
    masterBars: masterBars.length > 0 ? masterBars : [createEmptyMasterBar()],
    tracks,
  };
  // The warnings are read after the song is complete, since reading the stylesheet may still have
  // added some.
  return { song: withOwnLevels(withoutUsual(song)), warnings: warnings.toWarnings() };
}
