import type { Off } from "../api.ts";

type Handler = (...parameters: never[]) => void;

/** Listeners by event. `emit` calls them at once, in the order in which they came. */
export class Emitter<Events extends { [E in keyof Events]: Handler }> {
  readonly #listeners = new Map<keyof Events, Set<Handler>>();

  on<E extends keyof Events>(event: E, listener: Events[E]): Off {
    const set = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, set.add(listener));
    return () => set.delete(listener);
  }

  emit<E extends keyof Events>(event: E, ...parameters: Parameters<Events[E]>): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...(parameters as never[]));
  }

  /** Raises an event that listeners can prevent; says whether one did. */
  prevented<E extends keyof Events>(
    event: E,
    ...rest: Parameters<Events[E]> extends [unknown, ...infer Rest] ? Rest : never
  ): boolean {
    let prevented = false;
    const preventable = { preventDefault: () => (prevented = true) };
    this.emit(event, ...([preventable, ...rest] as unknown as Parameters<Events[E]>));
    return prevented;
  }
}
