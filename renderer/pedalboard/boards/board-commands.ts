import {
  type EditCommand,
  isPedalboardModel,
  type PedalboardModel,
  type SongModel,
  type SoundId,
  updateTrackGroup,
} from "@quavrelle/model";
import type { PedalboardScope } from "../../contracts/index.ts";
import { type EditLabel, editResult, withField } from "../../editing/index.ts";
import { applyPedalboardEdit, type PedalboardEdit } from "./board-edits.ts";

const PEDALBOARD_EDIT_LABELS: Readonly<Record<PedalboardEdit["kind"], EditLabel>> = {
  params: "command.setPedalParams",
  bypass: "command.setPedalBypass",
  model: "command.setPedalModel",
  add: "command.addPedal",
  remove: "command.removePedal",
  move: "command.movePedal",
};

/** The board that the song holds for the scope, if any. */
export const pedalboardOf = (song: SongModel, scope: PedalboardScope): PedalboardModel | undefined =>
  scope.kind === "song" ? song.pedalboards?.[scope.sound] : song.tracks[scope.trackIndex]?.pedalboard;

const scopeExists = (song: SongModel, scope: PedalboardScope): boolean =>
  scope.kind === "song" || scope.trackIndex in song.tracks;

/** The song with another board for the scope, or without one. All staves of an instrument share theirs. */
const writePedalboard = (
  song: SongModel,
  scope: PedalboardScope,
  board: PedalboardModel | undefined,
): SongModel =>
  scope.kind === "song"
    ? withSongPedalboard(song, scope.sound, board)
    : updateTrackGroup(song, scope.trackIndex, (track) => withField(track, "pedalboard", board));

function withSongPedalboard(song: SongModel, sound: SoundId, board: PedalboardModel | undefined): SongModel {
  const pedalboards = withField(song.pedalboards ?? {}, sound, board);
  return withField(song, "pedalboards", Object.keys(pedalboards).length > 0 ? pedalboards : null);
}

/** Changes the scope's board. The first edit of a scope without one starts from `seed`, what it inherits. */
export const editPedalboard =
  (scope: PedalboardScope, seed: PedalboardModel, edit: PedalboardEdit): EditCommand =>
  (state) => {
    if (!scopeExists(state.model, scope)) return null;
    const before = pedalboardOf(state.model, scope) ?? seed;
    const after = applyPedalboardEdit(before, edit);
    if (after === before || !isPedalboardModel(after)) return null;
    return editResult(
      state,
      writePedalboard(state.model, scope, after),
      PEDALBOARD_EDIT_LABELS[edit.kind],
      edit.kind === "params" ? paramsCoalesceKey(scope, edit) : undefined,
    );
  };

/** Turning the same knobs of the same pedal makes one step of the history. */
function paramsCoalesceKey(
  scope: PedalboardScope,
  { slotId, params }: Extract<PedalboardEdit, { kind: "params" }>,
): string {
  const place = scope.kind === "song" ? `song:${scope.sound}` : `track${scope.trackIndex}`;
  return `pedalboard:${place}:${slotId}:${Object.keys(params).sort().join(",")}`;
}

/** Gives the scope a whole board, or takes it away so that the scope inherits again. */
export const setPedalboard =
  (scope: PedalboardScope, board?: PedalboardModel): EditCommand =>
  (state) => {
    if (!scopeExists(state.model, scope) || (board && !isPedalboardModel(board))) return null;
    const label = board ? "command.setPedalboard" : "command.clearPedalboard";
    return editResult(state, writePedalboard(state.model, scope, board), label);
  };
