import { groupMemberIndexes, type SoundId, type TrackModel } from "@quavrelle/model";
import { gainFromVolume, panFromBalance } from "@quavrelle/sequence";
import { catchUpWithScore, scoreStore, trailingScore } from "../editing/index.ts";
import { type End, observe, playbackStore } from "../state/index.ts";
import { pedalboardStore } from "./boards/pedalboard-store.ts";
import { resolveSoundDefault } from "./boards/presets.ts";
import { PedalboardEngine } from "./engine/pedalboard-engine.ts";
import { heardSong } from "./heard-song.ts";
import type { PedalChain } from "./pedals/pedal-modules.ts";
import { type HeardSong, type OfflineRenderRequest, programAt, setEngineToSong } from "./song-sound.ts";

let engine: PedalboardEngine | null = null;

/** The window's audio engine: the same one each time, until it is closed. */
export function getEngine(): PedalboardEngine {
  engine ??= new PedalboardEngine();
  return engine;
}

/** Makes room in memory for something large: the pedals that are silent can be built again. */
export const packUpEngine = (): void => engine?.packUp();

/** Gives the audio device back. */
export function closeEngine(): void {
  engine?.dispose().catch((error) => console.error("[pedalboard] failed to close the output engine:", error));
  engine = null;
}

/** The open song as it is heard at the moment. */
export function audioRenderRequest(): OfflineRenderRequest {
  const { voiceType, masterGain, live: livePedalboards } = pedalboardStore.getState();
  const { mutedTracks, soloTracks, toneKnobs } = playbackStore.getState();
  return {
    song: heardSong(),
    voiceType,
    masterGain,
    defaultChainFor,
    livePedalboards,
    mutedTracks,
    soloTracks,
    toneKnobs,
  };
}

/** What a sound plays through in a song that has no board for it. */
const defaultChainFor = (sound: SoundId): PedalChain =>
  resolveSoundDefault(pedalboardStore.getState().soundDefaults, sound).chain;

/** Pedals take a while to build: a document is shown first. */
const LONGEST_WAIT_MS = 500;

/** Keeps the engine as the open song, its mixer and its boards are. A typed note is drawn first: it changes none of these. */
export function followSong(engine: PedalboardEngine): readonly End[] {
  let atRest = programsAtRest();
  const sound = setEngineToSong(
    engine,
    () => ({ ...audioRenderRequest(), ...(atRest.size > 0 && { programs: atRest }) }),
    (playedPrograms) => pedalboardStore.setState({ playedPrograms }),
  );
  let pending = 0;
  const board = () => {
    cancelIdleCallback(pending);
    pending = 0;
    sound.board();
  };
  const boardSoon = () => {
    cancelIdleCallback(pending);
    pending = requestIdleCallback(board, { timeout: LONGEST_WAIT_MS });
  };

  const followCursor = () => {
    const before = atRest;
    atRest = programsAtRest();
    if (String([...atRest]) !== String([...before])) board();
  };

  return [
    observe(
      scoreStore,
      ({ documentInstance }) => documentInstance,
      () => engine.forgetOverload(),
    ),
    observe(
      pedalboardStore,
      ({ liveTrack }) => liveTrack,
      (liveTrack) => engine.setLiveInput(liveTrack),
    ),
    ...[trailingScore, playbackStore, pedalboardStore].map((store) => store.subscribe(followCursor)),
    trailingScore.subscribe(({ model }, { model: before }) => {
      if (model.tracks !== before.tracks) sound.mix();
      if (model !== before) boardSoon();
    }),
    playbackStore.subscribe(({ mutedTracks, soloTracks, toneKnobs }, before) => {
      const isMixed = mutedTracks !== before.mutedTracks || soloTracks !== before.soloTracks;
      if (isMixed || toneKnobs !== before.toneKnobs) sound.mix();
    }),
    pedalboardStore.subscribe(({ voiceType, masterGain, live, soundDefaults }, before) => {
      if (voiceType !== before.voiceType) engine.setVoiceType(voiceType);
      if (masterGain !== before.masterGain) engine.setMasterGain(masterGain);
      if (live !== before.live || soundDefaults !== before.soundDefaults) board();
    }),
    observe(
      playbackStore,
      ({ isPlaying }) => isPlaying,
      (isPlaying) => {
        catchUpWithScore();
        if (!isPlaying) engine.allNotesOff();
        if (!isPlaying) sound.rewind();
        if (pending) board();
      },
    ),
    () => cancelIdleCallback(pending),
  ];
}

/**
 * While nothing plays, the user's instrument sounds as the song does at the cursor, which is what the pedalboard panel
 * shows. Gives its track's program, unless that is the one that the track begins with.
 */
function programsAtRest(): HeardSong["programs"] {
  const { liveTrack } = pedalboardStore.getState();
  if (liveTrack === null || playbackStore.getState().isPlaying) return new Map();
  const { model, selection } = scoreStore.getState();
  const program = programAt(model, liveTrack, selection.focus.barIndex);
  return new Map(program === undefined ? [] : [[liveTrack, program]]);
}

/** Lets a volume or pan be heard on all staves of the track's instrument, without an edit. */
export function previewTrackMix(
  trackIndex: number,
  { volume, balance }: Pick<TrackModel, "volume" | "balance">,
): void {
  for (const index of groupMemberIndexes(scoreStore.getState().model, trackIndex)) {
    if (volume !== undefined) engine?.setChannelGain(index, gainFromVolume(volume));
    if (balance !== undefined) engine?.setChannelPan(index, panFromBalance(balance));
  }
}
