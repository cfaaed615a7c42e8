import {
  type EditCommand,
  insertAt,
  isPedalboardModel,
  type PedalboardModel,
  type PedalSlotModel,
  removeAt,
  replaceAt,
  type SongModel,
  type SoundId,
  updateTrackGroup,
  withField,
} from "@quavrelle/model";
import { type EditLabel, editResult } from "../../editing/index.ts";
import { defaultModelOf, findPedalModel, isPedalType, type PedalChain } from "../pedals/pedal-modules.ts";
import type { PedalboardScope } from "./pedalboard-store.ts";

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

/** Gives the scope a whole board, or takes it away so that the scope inherits again. */
export const setPedalboard =
  (scope: PedalboardScope, board?: PedalboardModel): EditCommand =>
  (state) => {
    if (!scopeExists(state.model, scope) || (board && !isPedalboardModel(board))) return null;
    const label = board ? "command.setPedalboard" : "command.clearPedalboard";
    return editResult(state, writePedalboard(state.model, scope, board), label);
  };

/** One change of a board. Pedals are named by their ids. */
export type PedalboardEdit =
  | { readonly kind: "params"; readonly slotId: string; readonly params: Params }
  | { readonly kind: "bypass"; readonly slotId: string; readonly bypass: boolean }
  /** `params` replace the old ones, which meant other knobs. */
  | { readonly kind: "model"; readonly slotId: string; readonly model: string; readonly params: Params }
  /** Without an index the pedal goes to the end. */
  | { readonly kind: "add"; readonly index?: number; readonly slot: PedalSlotModel }
  | { readonly kind: "remove"; readonly slotId: string }
  /** `targetIndex` is where the pedal stands afterwards. */
  | { readonly kind: "move"; readonly slotId: string; readonly targetIndex: number };

type Params = PedalSlotModel["params"];

/** The board after an edit; the very same board when the edit changes nothing or does not apply. */
export function applyPedalboardEdit(board: PedalboardModel, edit: PedalboardEdit): PedalboardModel {
  const { chain } = board;
  if (edit.kind === "add") return { chain: insertAt(chain, edit.index ?? chain.length, edit.slot) };

  const index = chain.findIndex(({ id }) => id === edit.slotId);
  const slot = chain[index];
  if (!slot) return board;
  if (edit.kind === "remove") return { chain: removeAt(chain, index) };
  if (edit.kind === "move") {
    const isElsewhere = edit.targetIndex !== index && edit.targetIndex in chain;
    return isElsewhere ? { chain: insertAt(removeAt(chain, index), edit.targetIndex, slot) } : board;
  }
  const changed = editSlot(slot, edit);
  return changed === slot ? board : { chain: replaceAt(chain, index, changed) };
}

function editSlot(
  slot: PedalSlotModel,
  edit: Extract<PedalboardEdit, { kind: "params" | "bypass" | "model" }>,
): PedalSlotModel {
  switch (edit.kind) {
    case "params": {
      const isNews = Object.entries(edit.params).some(([key, value]) => slot.params[key] !== value);
      return isNews ? { ...slot, params: { ...slot.params, ...edit.params } } : slot;
    }
    case "bypass":
      return slot.bypass === edit.bypass ? slot : { ...slot, bypass: edit.bypass };
    case "model":
      return slot.model === edit.model ? slot : { ...slot, model: edit.model, params: edit.params };
  }
}

const PEDALBOARD_EDIT_LABELS: Readonly<Record<PedalboardEdit["kind"], EditLabel>> = {
  params: "command.setPedalParams",
  bypass: "command.setPedalBypass",
  model: "command.setPedalModel",
  add: "command.addPedal",
  remove: "command.removePedal",
  move: "command.movePedal",
};

/** Turning the same knobs of the same pedal makes one step of the history. */
function paramsCoalesceKey(
  scope: PedalboardScope,
  { slotId, params }: Extract<PedalboardEdit, { kind: "params" }>,
): string {
  const place = scope.kind === "song" ? `song:${scope.sound}` : `track${scope.trackIndex}`;
  return `pedalboard:${place}:${slotId}:${Object.keys(params).sort().join(",")}`;
}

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

/*
 * A board is what a song stores, a chain is what sounds. Both ways give the same record for the same record, by
 * which the engine sees that nothing changed.
 */

const chains = new WeakMap<PedalboardModel, PedalChain>();
const boards = new WeakMap<PedalChain, PedalboardModel>();

/** The pedals of a board that this program can play; an unknown model is played by the first of its type. */
export function chainForBoard(board: PedalboardModel): PedalChain {
  const known = chains.get(board);
  if (known) return known;
  const chain = board.chain.flatMap((slot) => {
    if (!isPedalType(slot.type)) return [];
    const { model } = findPedalModel(slot.type, slot.model) ?? defaultModelOf(slot.type);
    return [{ ...slot, model }];
  });
  chains.set(board, chain);
  return chain;
}

export function boardOfChain(chain: PedalChain): PedalboardModel {
  const known = boards.get(chain);
  if (known) return known;
  const board = { chain };
  boards.set(chain, board);
  return board;
}
