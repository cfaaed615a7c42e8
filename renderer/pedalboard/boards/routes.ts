import {
  groupHeadIndex,
  isStringInstrument,
  SOUND_INSTRUMENT_KINDS,
  type SongModel,
  type SoundId,
  soundOf,
} from "@quavrelle/model";
import type { InstrumentProfile, TrackRoute } from "../../audio/index.ts";
import type { LivePedalboards, PedalChain } from "../../contracts/index.ts";
import { chainForBoard } from "./chains.ts";

/** The programs that tracks changed to inside the song, by track index. */
type ProgramOverrides = ReadonlyMap<number, number>;

const NO_OVERRIDES: ProgramOverrides = new Map();

export interface InstrumentAssignment {
  readonly trackIndex: number;
  /** Null for a track without strings. */
  readonly profile: InstrumentProfile | null;
}

/** Which strings each track plucks, in track order. */
export const trackInstrumentAssignments = (
  song: SongModel,
  programs = NO_OVERRIDES,
): readonly InstrumentAssignment[] =>
  currentProfiles(song, programs).map((profile, trackIndex) => ({
    trackIndex,
    profile: isStringInstrument(profile.instrument) ? profile : null,
  }));

/**
 * What each track plays through: its own board, or for strings that of its sound, or else the sound's default.
 * A board that is being edited goes before the stored one. Other tracks without a board of their own have no route.
 */
export function trackRackRoutes(
  song: SongModel,
  defaultChainOf: (sound: SoundId) => PedalChain,
  live: LivePedalboards,
  programs = NO_OVERRIDES,
): ReadonlyMap<number, TrackRoute> {
  const routes = new Map<number, TrackRoute>();
  currentProfiles(song, programs).forEach(({ sound, instrument }, trackIndex) => {
    const ownBoard = live.tracks.get(groupHeadIndex(song, trackIndex)) ?? song.tracks[trackIndex]?.pedalboard;
    if (!ownBoard && !isStringInstrument(instrument)) return;
    const board = ownBoard ?? live.song.get(sound) ?? song.pedalboards?.[sound];
    routes.set(trackIndex, { chain: board ? chainForBoard(board) : defaultChainOf(sound), instrument });
  });
  return routes;
}

const currentProfiles = (song: SongModel, programs: ProgramOverrides) =>
  song.tracks.map((track, index) => {
    const sound = soundOf({ ...track, midiProgram: programs.get(index) ?? track.midiProgram });
    return { sound, instrument: SOUND_INSTRUMENT_KINDS[sound] };
  });
