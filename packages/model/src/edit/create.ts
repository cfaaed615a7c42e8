import { DEFAULT_PERCUSSION_ARTICULATIONS } from "../kit.ts";
import type { BarModel, Clef } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import type { SongModel } from "../records/song.ts";
import type { PercussionArticulation, TrackModel } from "../records/track.ts";
import { restsToFillBar } from "../time/durations.ts";
import type { NoteValue } from "../time/ticks.ts";
import { compact } from "../values.ts";

/** A new song of one bar for the preset's instrument, under the names the user reads. */
export function createPresetSong(
  id: TrackPresetId,
  { title, trackName }: { readonly title: string; readonly trackName: string },
): SongModel {
  const preset: TrackPreset = TRACK_PRESETS[id];
  return {
    ...createEmptySong({ title }),
    tracks: createPresetTracks({ ...preset, name: trackName }, [undefined]),
  };
}

/** A song of one bar's rest for one string track, a guitar unless the options say otherwise. */
export function createEmptySong({
  title = "Untitled Song",
  tempoBpm = 120,
  trackName = "Guitar",
  midiProgram = 25,
  tuning = STANDARD_GUITAR_TUNING,
}: EmptySongOptions = {}): SongModel {
  return {
    title,
    tempoBpm,
    masterBars: [createEmptyMasterBar()],
    tracks: [{ name: trackName, midiProgram, tuning: [...tuning], bars: [createRestBar()] }],
  };
}

interface EmptySongOptions {
  readonly title?: string;
  readonly tempoBpm?: number;
  readonly trackName?: string;
  readonly midiProgram?: number;
  readonly tuning?: readonly number[];
}

/** Lowest string first. */
export const STANDARD_GUITAR_TUNING: readonly number[] = Object.freeze([40, 45, 50, 55, 59, 64]);

const GUITAR = { midiProgram: 27, displayTransposition: -12 };

export const TRACK_PRESETS = {
  standard: { ...GUITAR, name: "Guitar", tuning: STANDARD_GUITAR_TUNING },
  dropD: { ...GUITAR, name: "Guitar (Drop D)", tuning: [38, 45, 50, 55, 59, 64] },
  sevenString: { ...GUITAR, name: "7-String Guitar", tuning: [35, 40, 45, 50, 55, 59, 64] },
  bass: { name: "Bass", midiProgram: 33, tuning: [28, 33, 38, 43], clef: "f4", displayTransposition: -12 },
  drums: {
    name: "Drums",
    midiProgram: 0,
    isPercussion: true,
    percussionArticulations: DEFAULT_PERCUSSION_ARTICULATIONS,
  },
  piano: { name: "Piano", midiProgram: 0 },
  grandPiano: { name: "Piano", midiProgram: 0, extraStaves: [{ clef: "f4" }] },
} as const satisfies Record<string, TrackPreset>;

/** What a new track starts from. Extra staves become further tracks of the same instrument. */
interface TrackPreset {
  readonly name: string;
  readonly midiProgram: number;
  readonly tuning?: readonly number[];
  readonly isPercussion?: true;
  readonly percussionArticulations?: readonly PercussionArticulation[];
  readonly displayTransposition?: number;
  readonly clef?: Clef;
  readonly extraStaves?: readonly { readonly clef: Clef }[];
}

export type TrackPresetId = keyof typeof TRACK_PRESETS;

export const isTrackPresetId = (value: unknown): value is TrackPresetId =>
  typeof value === "string" && Object.hasOwn(TRACK_PRESETS, value);

/** The preset's tracks, its main staff first, filled with rests. */
export function createPresetTracks(
  preset: TrackPreset,
  capacities: readonly (number | undefined)[],
): readonly TrackModel[] {
  const { name, midiProgram, clef, extraStaves = [] } = preset;
  const main = compact<TrackModel>({
    name,
    midiProgram,
    tuning: preset.tuning,
    isPercussion: preset.isPercussion,
    percussionArticulations: preset.percussionArticulations,
    displayTransposition: preset.displayTransposition,
    bars: createPresetBars(capacities, clef),
  });
  const further = extraStaves.map(
    (staff): TrackModel => ({
      name,
      midiProgram,
      staffOfPrevious: true,
      bars: createPresetBars(capacities, staff.clef),
    }),
  );
  return [main, ...further];
}

/** One bar of rests for each capacity. */
const createPresetBars = (capacities: readonly (number | undefined)[], clef?: Clef): readonly BarModel[] =>
  capacities.map((capacity) => (clef ? { ...createRestBar(capacity), clef } : createRestBar(capacity)));

/*
 * Empty bars and beats.
 */

export const createEmptyMasterBar = (): MasterBarModel => ({});

/** A plain bar that swings and beams its notes as the one before it does. */
export const createFollowingMasterBar = (previous?: MasterBarModel): MasterBarModel =>
  compact<MasterBarModel>({
    tripletFeel: previous?.tripletFeel,
    beamingRule: previous?.beamingRule && { ...previous.beamingRule },
  });

/** One voice of the rests that fill so many ticks; a whole rest when no length is given or nothing fits. */
export function createRestBar(capacityTicks?: number): BarModel {
  const values = capacityTicks === undefined ? [] : restsToFillBar(-capacityTicks);
  return { voices: [{ beats: (values.length > 0 ? values : (["whole"] as const)).map(createRestBeat) }] };
}

/** A bar of rests that keeps the clef of the one before it. */
export function createFollowingBar(previous?: BarModel, capacityTicks?: number): BarModel {
  return compact<BarModel>({
    ...createRestBar(capacityTicks),
    clef: previous?.clef,
    clefOttava: previous?.clefOttava,
  });
}

export const createRestBeat = (duration: NoteValue): BeatModel => ({ duration, isRest: true, notes: [] });
