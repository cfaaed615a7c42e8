import { createStore, type StoreApi } from "zustand/vanilla";

/**
 * A state store of the page: its fields through `getState` and `subscribe(state, previous)`,
 * its actions on the store itself.
 *
 * ```ts
 * scoreStore.apply(setFret(5));
 * const song = useStore(scoreStore, (state) => state.model); // `useStore` from "zustand"
 * ```
 *
 * Every action changes the state in one step, so subscribers hear once for each action. Lists
 * and records in the state are replaced and never changed in place: compare them by identity.
 */
export type PageStore<Fields, Actions> = StoreApi<Fields> & Actions;

/** What a store can do whose settings outlive the window. */
export interface KeptInSettings {
  /** Adopts the stored values that are usable, all in one update; never throws. */
  hydrateFromSettings(values: Readonly<Record<string, unknown>>): void;
}

/** Makes a page store; `actions` gets the store that its functions read and write. */
export function createPageStore<Fields, Actions extends object>(
  fields: Fields,
  actions: (store: StoreApi<Fields>) => Actions,
): PageStore<Fields, Actions> {
  const store = createStore<Fields>(() => fields);
  return Object.assign(store, actions(store));
}
