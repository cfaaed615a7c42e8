import {
  groupHeadIndex,
  isStringInstrument,
  isStringsTrack,
  SOUND_INSTRUMENT_KINDS,
  type SongModel,
  type SoundId,
  soundOf,
  type TrackModel,
} from "@quavrelle/model";
import {
  toneCutoffHzFromKnob,
  toneKnobOf,
  trackMixerAssignments,
  trackProgramAssignments,
} from "@quavrelle/sequence";
import { chainForBoard } from "./boards/boards.ts";
import type { LivePedalboards, PedalboardFields } from "./boards/pedalboard-store.ts";
import type { PedalboardEngine } from "./engine/pedalboard-engine.ts";
import type { PedalChain } from "./pedals/pedal-modules.ts";
import type { InstrumentProfile, TrackRoute } from "./rack/routes.ts";
import { recipeOfProgram } from "./voices/recipes.ts";
import type { VoiceType } from "./voices/voice-source.ts";

/** A song, and how it is heard at the moment. */
export interface OfflineRenderRequest {
  readonly song: SongModel;
  readonly voiceType: VoiceType;
  readonly masterGain: number;
  readonly defaultChainFor: (sound: SoundId) => PedalChain;
  readonly livePedalboards: LivePedalboards;
  readonly mutedTracks: readonly number[];
  readonly soloTracks: readonly number[];
  readonly toneKnobs: Readonly<Record<number, number>>;
}

/** A moment of its playback. */
export interface HeardSong extends OfflineRenderRequest {
  readonly programs: ProgramOverrides;
}

type ProgramOverrides = PedalboardFields["playedPrograms"];

/** An engine that sounds like a song, and what brings it up to date. */
interface SongSound {
  readonly mix: () => void;
  readonly board: () => void;
  /** Gives every track back the sound that it begins with. */
  readonly rewind: () => void;
}

/**
 * Makes an engine sound like a song, in the window as in a file, also where a track changes its sound on the way.
 * `request` is asked whenever the engine is brought up to date; programs that it gives go before those that are played.
 * `onPrograms` hears which programs tracks have changed to.
 */
export function setEngineToSong(
  engine: PedalboardEngine,
  request: () => OfflineRenderRequest & Partial<HeardSong>,
  onPrograms?: (programs: ProgramOverrides) => void,
): SongSound {
  let programs: ProgramOverrides = new Map();
  const heard = (): HeardSong => ({ programs, ...request() });
  const board = () => setBoards(engine, heard());
  const change = (next: ProgramOverrides) => {
    programs = next;
    onPrograms?.(next);
    board();
  };

  let mixed = heard();
  engine.setVoiceType(mixed.voiceType);
  engine.setMasterGain(mixed.masterGain);
  setMix(engine, mixed);
  setBoards(engine, mixed);
  engine.setTrackSoundListener((track, program) => change(new Map(programs).set(track, program)));
  return {
    mix() {
      const before = mixed;
      mixed = heard();
      setMix(engine, mixed, before);
    },
    board,
    rewind() {
      if (programs.size > 0) change(new Map());
    },
  };
}

/**
 * Volume, balance, mute, solo and tone of every track. With `before`, what was set last, a volume that is being tried
 * out stays until the tracks change.
 */
export function setMix(engine: PedalboardEngine, heard: HeardSong, before?: HeardSong): void {
  const { song, mutedTracks, soloTracks, toneKnobs } = heard;
  const isEdited = song.tracks !== before?.song.tracks;
  for (const { trackIndex, state } of trackMixerAssignments(song, mutedTracks, soloTracks))
    engine.setMixer(trackIndex, isEdited ? state : { muted: state.muted });
  for (const index of song.tracks.keys()) engine.setChannelTone(index, toneCutoffOf(song, toneKnobs, index));
}

/** Above which frequency the track's tone knob takes its sound away. Null for no filter: only tracks with strings have the knob. */
export const toneCutoffOf = (
  { tracks }: SongModel,
  toneKnobs: OfflineRenderRequest["toneKnobs"],
  trackIndex: number,
): number | null =>
  isStringsTrack(tracks[trackIndex]!) ? toneCutoffHzFromKnob(toneKnobOf(toneKnobs, trackIndex)) : null;

/** Pedals, strings and program of every track. The pedals may take a while to build. */
function setBoards(engine: PedalboardEngine, heard: HeardSong): void {
  const { song, defaultChainFor, livePedalboards, programs } = heard;
  engine.setChain(defaultChain(heard));
  engine.setTrackRoutes(trackRackRoutes(song, defaultChainFor, livePedalboards, programs));
  for (const { trackIndex, profile } of trackInstrumentAssignments(song, programs))
    engine.setChannelInstrument(trackIndex, profile);
  for (const { trackIndex, program } of trackProgramAssignments(song, programs))
    engine.setChannelProgram(trackIndex, program);
}

const NO_PEDALS: PedalChain = [];

/**
 * What each track plays through: its own board, or for strings that of its sound, or else the sound's default.
 * A board that is being edited goes before the stored one. Other tracks without a board of their own have no route, unless
 * they turn into strings on the way: then one sound fades into the other.
 */
export function trackRackRoutes(
  song: SongModel,
  defaultChainOf: (sound: SoundId) => PedalChain,
  live: LivePedalboards,
  programs?: ProgramOverrides,
): ReadonlyMap<number, TrackRoute> {
  const routes = new Map<number, TrackRoute>();
  const defaultOf = (sound: SoundId) => chainOfSound(song, sound, defaultChainOf, live);
  currentProfiles(song, programs).forEach(({ sound, instrument }, trackIndex) => {
    const headIndex = groupHeadIndex(song, trackIndex);
    const ownBoard = live.tracks.get(headIndex) ?? song.tracks[trackIndex]?.pedalboard;
    const setChain = (chain: PedalChain) => routes.set(trackIndex, { chain, instrument });
    if (ownBoard) setChain(chainForBoard(ownBoard));
    else if (isStringInstrument(instrument)) setChain(defaultOf(sound));
    else if (turnsIntoStrings(song.tracks[headIndex]!)) {
      const program = programs?.get(trackIndex) ?? song.tracks[trackIndex]!.midiProgram;
      if (recipeOfProgram(program)) setChain(NO_PEDALS);
      // Clean guitars on a staff sound as if there were no route.
      else routes.set(trackIndex, { chain: defaultOf("cleanGuitar"), instrument: "electricGuitar" });
    }
  });
  return routes;
}

const turnsIntoStrings = (track: TrackModel): boolean =>
  [track, ...track.bars.flatMap(({ soundChanges = [] }) => soundChanges)].some(({ midiProgram }) =>
    isPlucked(profileOf(track, midiProgram)),
  );

/** What live input and plucked strings go through on a track without a route. */
export const defaultChain = ({ song, defaultChainFor, livePedalboards }: OfflineRenderRequest): PedalChain =>
  chainOfSound(song, "cleanGuitar", defaultChainFor, livePedalboards);

/** The song's board for a sound, or else the sound's default. */
function chainOfSound(
  song: SongModel,
  sound: SoundId,
  defaultChainOf: (sound: SoundId) => PedalChain,
  live: LivePedalboards,
): PedalChain {
  const board = live.song.get(sound) ?? song.pedalboards?.[sound];
  return board ? chainForBoard(board) : defaultChainOf(sound);
}

interface InstrumentAssignment {
  readonly trackIndex: number;
  /** Null for a track without strings. */
  readonly profile: InstrumentProfile | null;
}

/** Which strings each track plucks, in track order. What is bowed or blown on tablature has them for its dead notes alone. */
export const trackInstrumentAssignments = (
  song: SongModel,
  programs?: ProgramOverrides,
): readonly InstrumentAssignment[] =>
  currentProfiles(song, programs).map((profile, trackIndex) => ({
    trackIndex,
    profile: [profile, profileOf(song.tracks[trackIndex]!, NO_STRINGS_NAMED)].find(isPlucked) ?? null,
  }));

/** A piano's: on tablature it stands for plain strings. */
const NO_STRINGS_NAMED = 0;

const isPlucked = ({ instrument }: InstrumentProfile): boolean => isStringInstrument(instrument);

/** The program that the track of an instrument has changed to when it goes into the bar, if any. */
export function programAt(song: SongModel, trackIndex: number, barIndex: number): number | undefined {
  const { bars = [] } = song.tracks[groupHeadIndex(song, trackIndex)] ?? {};
  const changes = bars
    .slice(0, barIndex + 1)
    .flatMap(({ soundChanges = [] }, index) =>
      soundChanges.filter(({ position }) => index < barIndex || position === 0),
    );
  return changes.at(-1)?.midiProgram;
}

const currentProfiles = (song: SongModel, programs?: ProgramOverrides) =>
  song.tracks.map((track, index) => profileOf(track, programs?.get(index) ?? track.midiProgram));

function profileOf(track: TrackModel, midiProgram: number) {
  const sound = soundOf({ ...track, midiProgram });
  return { sound, instrument: SOUND_INSTRUMENT_KINDS[sound] };
}
