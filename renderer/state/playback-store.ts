import { clamp, isSameList, type SongModel } from "@quavrelle/model";
import { createPageStore, type PageStore } from "./page-store.ts";

interface PlaybackFields {
  /** Track indexes in the order in which they were muted, and soloed. */
  readonly mutedTracks: readonly number[];
  readonly soloTracks: readonly number[];
  /** Track index to tone, 0 to 100; a missing track stands at 100. */
  readonly toneKnobs: Readonly<Record<number, number>>;
  readonly isPlaying: boolean;
  /** 0.25 to 2. */
  readonly playbackSpeed: number;
  readonly isLoopEnabled: boolean;
  readonly isMetronomeOn: boolean;
  readonly isCountInOn: boolean;
}

/** How one track is mixed beside the song. */
export interface TrackMix {
  readonly isMuted: boolean;
  readonly isSolo: boolean;
  readonly tone: number | undefined;
}

interface PlaybackActions {
  toggleTrackMute(trackIndex: number): void;
  toggleTrackSolo(trackIndex: number): void;
  setTrackTone(trackIndex: number, value: number): void;
  trackMix(trackIndex: number): TrackMix;
  /** For a track that isn't mixed yet. */
  setTrackMix(trackIndex: number, mix: TrackMix): void;
  /** Carries mute, solo and tone along when tracks move; −1 stands for a track that is gone. */
  remapTracks(newIndexOf: (oldIndex: number) => number): void;
  setIsPlaying(isPlaying: boolean): void;
  setPlaybackSpeed(speed: number): void;
  toggleLoop(): void;
  toggleMetronome(): void;
  toggleCountIn(): void;
  /** Stopped, no loop, and the mute and solo states that the song asks for. */
  resetForDocument(song: SongModel): void;
  /** Mutes and solos what a changed song with the same tracks asks for otherwise than before; all else stays. */
  followSong(before: SongModel, song: SongModel): void;
}

/** The transport's switches and the mixer's toggles for each track. Not kept between sessions. */
export type PlaybackStore = PageStore<PlaybackFields, PlaybackActions>;

export const createPlaybackStore = (): PlaybackStore =>
  createPageStore<PlaybackFields, PlaybackActions>(
    {
      mutedTracks: [],
      soloTracks: [],
      toneKnobs: {},
      isPlaying: false,
      playbackSpeed: 1,
      isLoopEnabled: false,
      isMetronomeOn: false,
      isCountInOn: false,
    },
    ({ getState, setState }) => ({
      toggleTrackMute: (trackIndex) =>
        setState(({ mutedTracks }) => ({ mutedTracks: toggleMembership(mutedTracks, trackIndex) })),
      toggleTrackSolo: (trackIndex) =>
        setState(({ soloTracks }) => ({ soloTracks: toggleMembership(soloTracks, trackIndex) })),
      setTrackTone: (trackIndex, value) =>
        setState(({ toneKnobs }) => ({ toneKnobs: { ...toneKnobs, [trackIndex]: value } })),
      trackMix: (trackIndex) => {
        const { mutedTracks, soloTracks, toneKnobs } = getState();
        const [isMuted, isSolo] = [mutedTracks.includes(trackIndex), soloTracks.includes(trackIndex)];
        return { isMuted, isSolo, tone: toneKnobs[trackIndex] };
      },
      setTrackMix: (trackIndex, { isMuted, isSolo, tone }) =>
        setState(({ mutedTracks, soloTracks, toneKnobs }) => ({
          mutedTracks: isMuted ? [...mutedTracks, trackIndex] : mutedTracks,
          soloTracks: isSolo ? [...soloTracks, trackIndex] : soloTracks,
          toneKnobs: tone === undefined ? toneKnobs : { ...toneKnobs, [trackIndex]: tone },
        })),
      remapTracks: (newIndexOf) => {
        const { mutedTracks, soloTracks, toneKnobs } = getState();
        const remapped = {
          mutedTracks: remapIndexes(mutedTracks, newIndexOf),
          soloTracks: remapIndexes(soloTracks, newIndexOf),
          toneKnobs: remapKeys(toneKnobs, newIndexOf),
        };
        const isSame =
          remapped.mutedTracks === mutedTracks &&
          remapped.soloTracks === soloTracks &&
          remapped.toneKnobs === toneKnobs;
        if (!isSame) setState(remapped);
      },
      setIsPlaying: (isPlaying) => setState({ isPlaying }),
      setPlaybackSpeed: (speed) => setState({ playbackSpeed: clamp(speed, SLOWEST, FASTEST) }),
      toggleLoop: () => setState(({ isLoopEnabled }) => ({ isLoopEnabled: !isLoopEnabled })),
      toggleMetronome: () => setState(({ isMetronomeOn }) => ({ isMetronomeOn: !isMetronomeOn })),
      toggleCountIn: () => setState(({ isCountInOn }) => ({ isCountInOn: !isCountInOn })),
      resetForDocument: (song) =>
        setState({
          isPlaying: false,
          isLoopEnabled: false,
          toneKnobs: {},
          mutedTracks: tracksWith(song, "isMute"),
          soloTracks: tracksWith(song, "isSolo"),
        }),
      followSong: (before, song) => {
        const followed = (list: readonly number[], flag: TrackFlag) => {
          const [old, now] = [tracksWith(before, flag), tracksWith(song, flag)];
          const kept = list.filter((index) => now.includes(index) || !old.includes(index));
          return [...kept, ...now.filter((index) => !old.includes(index) && !list.includes(index))];
        };
        setState(({ mutedTracks, soloTracks }) => ({
          mutedTracks: followed(mutedTracks, "isMute"),
          soloTracks: followed(soloTracks, "isSolo"),
        }));
      },
    }),
  );

/** The document window's playback store. */
export const playbackStore = createPlaybackStore();

const SLOWEST = 0.25;
const FASTEST = 2;

type TrackFlag = "isMute" | "isSolo";

const tracksWith = ({ tracks }: SongModel, flag: TrackFlag): readonly number[] =>
  tracks.flatMap((track, index) => (track[flag] ? [index] : []));

const toggleMembership = (list: readonly number[], index: number): readonly number[] =>
  list.includes(index) ? list.filter((member) => member !== index) : [...list, index];

function remapIndexes(list: readonly number[], newIndexOf: (index: number) => number): readonly number[] {
  const remapped = list.map(newIndexOf).filter((index) => index >= 0);
  return isSameList(remapped, list) ? list : remapped;
}

function remapKeys(
  values: Readonly<Record<number, number>>,
  newIndexOf: (index: number) => number,
): Readonly<Record<number, number>> {
  const entries = Object.entries(values).map(([key, value]) => [newIndexOf(Number(key)), value] as const);
  if (Object.keys(values).every((key, at) => entries[at]?.[0] === Number(key))) return values;
  return Object.fromEntries(entries.filter(([index]) => index >= 0));
}
