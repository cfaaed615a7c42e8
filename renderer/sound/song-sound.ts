import {
  groupHeadIndex,
  groupMemberIndexes,
  isStringInstrument,
  SOUND_INSTRUMENT_KINDS,
  type SongModel,
  type SoundId,
  soundOf,
  trackKind,
} from "@quavrelle/model";
import {
  gainFromVolume,
  toneCutoffHzFromKnob,
  toneKnobOf,
  trackMixerAssignments,
  trackProgramAssignments,
} from "@quavrelle/sequence";
import { scoreStore } from "../editing/index.ts";
import { type End, observe, playbackStore } from "../state/index.ts";
import { chainForBoard } from "./boards/boards.ts";
import { type LivePedalboards, type PedalChain, pedalboardStore } from "./boards/pedalboard-store.ts";
import { resolveSoundDefault } from "./boards/presets.ts";
import { PedalboardEngine } from "./engine/pedalboard-engine.ts";
import type { InstrumentProfile, TrackRoute } from "./rack/routes.ts";

/** The programs that tracks changed to inside the song, by track index. */
type ProgramOverrides = ReadonlyMap<number, number>;

const NO_OVERRIDES: ProgramOverrides = new Map();

interface InstrumentAssignment {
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

let engine: PedalboardEngine | null = null;

/** The window's audio engine: the same one each time, until it is closed. */
export function getEngine(): PedalboardEngine {
  engine ??= new PedalboardEngine();
  return engine;
}

/** Gives the audio device back. */
export function closeEngine(): void {
  engine?.dispose().catch((error) => console.error("[pedalboard] failed to close the output engine:", error));
  engine = null;
}

/** What a sound plays through in a song that has no board for it. */
export const defaultChainFor = (sound: SoundId): PedalChain =>
  resolveSoundDefault(pedalboardStore.getState().soundDefaults, sound).chain;

/** Lets a volume be heard on all staves of the track's instrument, without an edit. */
export function previewTrackVolume(trackIndex: number, volume: number): void {
  for (const index of groupMemberIndexes(scoreStore.getState().model, trackIndex))
    engine?.setChannelGain(index, gainFromVolume(volume));
}

/** Pedals take a while to build: a document is shown first. */
const LONGEST_WAIT_MS = 500;

/** Keeps every track's pedals, strings and program as the song has them, also where it changes its sound on the way. */
export function followBoards(engine: PedalboardEngine): readonly End[] {
  /** What the tracks have changed to since playback began. */
  let programs: ReadonlyMap<number, number> = new Map();
  let pending = 0;

  const apply = () => {
    cancelIdleCallback(pending);
    pending = 0;
    const { model } = scoreStore.getState();
    const { live } = pedalboardStore.getState();
    const board = model.pedalboards?.cleanGuitar;
    engine.setChain(board ? chainForBoard(board) : defaultChainFor("cleanGuitar"));
    engine.setTrackRoutes(trackRackRoutes(model, defaultChainFor, live, programs));
    for (const { trackIndex, profile } of trackInstrumentAssignments(model, programs))
      engine.setChannelInstrument(trackIndex, profile);
    for (const { trackIndex, program } of trackProgramAssignments(model))
      engine.setChannelProgram(trackIndex, program === null ? null : (programs.get(trackIndex) ?? program));
  };
  const applySoon = () => {
    cancelIdleCallback(pending);
    pending = requestIdleCallback(apply, { timeout: LONGEST_WAIT_MS });
  };
  const changeSound = (next: ReadonlyMap<number, number>) => {
    programs = next;
    apply();
  };

  apply();
  engine.setTrackSoundListener((track, program) => changeSound(new Map(programs).set(track, program)));
  return [
    scoreStore.subscribe(({ model }, previous) => {
      if (model !== previous.model) applySoon();
    }),
    pedalboardStore.subscribe(({ live, soundDefaults }, previous) => {
      if (live !== previous.live || soundDefaults !== previous.soundDefaults) apply();
    }),
    observe(
      playbackStore,
      ({ isPlaying }) => isPlaying,
      (isPlaying) => {
        if (!isPlaying) engine.allNotesOff();
        if (!isPlaying && programs.size > 0) changeSound(new Map());
        else if (pending) apply();
      },
    ),
    () => cancelIdleCallback(pending),
  ];
}

/** Keeps volume, balance, mute, solo and tone of every track as the song and the transport have them. */
export function followMixer(engine: PedalboardEngine): readonly End[] {
  const applyMuted = () => {
    const { mutedTracks, soloTracks } = playbackStore.getState();
    for (const { trackIndex, state } of trackMixerAssignments(songOf(), mutedTracks, soloTracks))
      engine.setChannelMuted(trackIndex, state.muted);
  };
  const applyTones = () => {
    const { toneKnobs } = playbackStore.getState();
    songOf().tracks.forEach((track, index) => {
      const knob = toneKnobOf(toneKnobs, index);
      engine.setChannelTone(index, trackKind(track) === "strings" ? toneCutoffHzFromKnob(knob) : null);
    });
  };
  // Apart from muting: a volume may be tried out while the song plays and can't be edited.
  const applyLevels = () => {
    for (const { trackIndex, state } of trackMixerAssignments(songOf(), [], [])) {
      engine.setChannelGain(trackIndex, state.gain);
      engine.setChannelPan(trackIndex, state.pan);
    }
  };
  const applySong = () => {
    applyLevels();
    applyMuted();
    applyTones();
  };
  return [
    observe(scoreStore, ({ model }) => model.tracks, applySong),
    observe(playbackStore, ({ mutedTracks }) => mutedTracks, applyMuted),
    observe(playbackStore, ({ soloTracks }) => soloTracks, applyMuted),
    observe(playbackStore, ({ toneKnobs }) => toneKnobs, applyTones),
  ];
}

const songOf = () => scoreStore.getState().model;
