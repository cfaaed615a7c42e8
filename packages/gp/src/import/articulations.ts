import {
  clamp,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  defaultArticulationIndexForId,
  type PercussionArticulation,
} from "@quavrelle/model";
import { defaultPercussionOutput } from "../tables/index.ts";
import type { WarnAt } from "./staff-context.ts";

/**
 * Finds the drums that notes name. They name them by their place in the kit or, in older files without one,
 * by id: a drum that the kit lacks is added to it.
 */
export class ArticulationResolver {
  readonly #kitLength: number;
  readonly #list: PercussionArticulation[];
  /** The places of the drums that were added, by their ids. */
  readonly #added = new Map<number, number>();

  constructor(kit: readonly PercussionArticulation[]) {
    this.#kitLength = kit.length;
    this.#list = [...kit];
  }

  /** The kit with all drums added so far. */
  get list(): readonly PercussionArticulation[] {
    return [...this.#list];
  }

  /** The index into the list. */
  resolve(articulation: number, warn: WarnAt): number {
    if (articulation < this.#kitLength) return articulation;
    let index = this.#added.get(articulation);
    if (index === undefined) {
      index = this.#list.push(this.#drumOf(articulation, warn)) - 1;
      this.#added.set(articulation, index);
    }
    return index;
  }

  /** As the editor's own kit has it, or drawn like the drum that plays for it; a black head at worst. */
  #drumOf(id: number, warn: WarnAt): PercussionArticulation {
    const outputMidiNumber = clamp(defaultPercussionOutput(id), 0, 127);
    const own = DEFAULT_PERCUSSION_ARTICULATIONS[defaultArticulationIndexForId(id)];
    if (own) return own;
    warn("articulation-unknown", { id });
    const like = DEFAULT_PERCUSSION_ARTICULATIONS[defaultArticulationIndexForId(outputMidiNumber)];
    return {
      staffLine: 0,
      noteHeadDefault: "NoteheadBlack",
      noteHeadHalf: "NoteheadHalf",
      noteHeadWhole: "NoteheadWhole",
      ...like,
      id,
      outputMidiNumber,
    };
  }
}
