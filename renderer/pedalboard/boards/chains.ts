import type { PedalboardModel } from "@quavrelle/model";
import { defaultModelOf, findPedalModel, isPedalType } from "../../audio/index.ts";
import type { PedalChain } from "../../contracts/index.ts";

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
