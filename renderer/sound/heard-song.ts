import type { EditCommand, SongModel, TrackModel } from "@quavrelle/model";
import { scoreStore, setTrackBalance, setTrackVolume } from "../editing/index.ts";
import { createPageStore, playbackStore } from "../state/index.ts";
import { setPedalboard } from "./boards/boards.ts";
import { EMPTY_LIVE_PEDALBOARDS, livePedalboardEntries, pedalboardStore } from "./boards/pedalboard-store.ts";

/*
 * The song can't be edited while it plays. Volumes, pans and pedals that are moved meanwhile are heard at once, wait
 * beside it, and go into it as soon as playback stops. They are unsaved changes all the same.
 */

export type Mix = Pick<TrackModel, "volume" | "balance">;

/** By track index. */
type LiveMix = Readonly<Record<number, Mix>>;

const NO_MIX: LiveMix = {};

/** Volumes and pans that wait for the end of playback. */
export const liveMixStore = createPageStore<{ readonly tracks: LiveMix }, object>(
  { tracks: NO_MIX },
  () => ({}),
);

export const setLiveMix = (trackIndex: number, mix: Mix): void =>
  liveMixStore.setState(({ tracks }) => ({
    tracks: { ...tracks, [trackIndex]: { ...tracks[trackIndex], ...mix } },
  }));

export const mixCommands = (trackIndex: number, { volume, balance }: Mix): readonly EditCommand[] => [
  ...(volume === undefined ? [] : [setTrackVolume(trackIndex, volume)]),
  ...(balance === undefined ? [] : [setTrackBalance(trackIndex, balance)]),
];

const waitingCommands = (): readonly EditCommand[] => [
  ...Object.entries(liveMixStore.getState().tracks).flatMap(([track, mix]) =>
    mixCommands(Number(track), mix),
  ),
  ...livePedalboardEntries(pedalboardStore.getState().live).map(({ scope, board }) =>
    setPedalboard(scope, board),
  ),
];

const isWaiting = (): boolean =>
  liveMixStore.getState().tracks !== NO_MIX || pedalboardStore.getState().live !== EMPTY_LIVE_PEDALBOARDS;

let last: { readonly made: readonly unknown[]; readonly song: SongModel } | null = null;

/** The open song with all that waits: what is saved and exported. The same record while nothing changes. */
export function heardSong(): SongModel {
  const { model, selection } = scoreStore.getState();
  if (!isWaiting()) return model;
  const made = [model, liveMixStore.getState().tracks, pedalboardStore.getState().live];
  if (!last || made.some((part, index) => part !== last?.made[index])) {
    const song = waitingCommands().reduce(
      (song, edit) => edit({ model: song, selection })?.model ?? song,
      model,
    );
    last = { made, song };
  }
  return last.song;
}

/**
 * Writes what waits into the song as soon as playback stops, each as a step of its own. Until then the document counts
 * as changed. Another document starts without it. Gives the function that ends this.
 */
export function keepLiveEdits(): () => void {
  const markUnsaved = () => {
    if (isWaiting() && !scoreStore.getState().dirty) scoreStore.markDirty();
  };
  const ends = [
    playbackStore.subscribe(({ isPlaying }, before) => {
      if (before.isPlaying && !isPlaying && isWaiting()) writeLiveEdits();
    }),
    liveMixStore.subscribe(markUnsaved),
    pedalboardStore.subscribe(({ live }, before) => {
      if (live !== before.live) markUnsaved();
    }),
    scoreStore.subscribe(({ documentInstance }, before) => {
      if (documentInstance !== before.documentInstance) forgetLiveEdits();
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}

function writeLiveEdits(): void {
  const { dirty, filePath } = scoreStore.getState();
  for (const command of waitingCommands()) scoreStore.apply(command);
  // Not before: the engine would go back to the old pedals first, and build them twice.
  forgetLiveEdits();
  // What was saved while it played is in the file already.
  if (!dirty && filePath !== null) scoreStore.markSaved(filePath);
}

function forgetLiveEdits(): void {
  liveMixStore.setState({ tracks: NO_MIX });
  pedalboardStore.clearLivePedalboards();
}
