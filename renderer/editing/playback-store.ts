import { clamp, isSameList } from "@quavrelle/model";
import {
  createPageStore,
  type PlaybackActions,
  type PlaybackFields,
  type PlaybackStore,
} from "../contracts/index.ts";

const SLOWEST = 0.25;
const FASTEST = 2;

const toggleMembership = (list: readonly number[], index: number): readonly number[] =>
  list.includes(index) ? list.filter((member) => member !== index) : [...list, index];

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
      resetForDocument: ({ tracks }) => {
        const indexesWhere = (flag: "isMute" | "isSolo") =>
          tracks.flatMap((track, index) => (track[flag] ? [index] : []));
        setState({
          isPlaying: false,
          isLoopEnabled: false,
          toneKnobs: {},
          mutedTracks: indexesWhere("isMute"),
          soloTracks: indexesWhere("isSolo"),
        });
      },
    }),
  );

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

/** The document window's playback store. */
export const playbackStore = createPlaybackStore();
