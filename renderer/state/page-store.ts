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

/** The fields of a store that are kept between sessions, each with its key in the settings file. */
export type SettingsKeys<Fields> = { readonly [Field in keyof Fields]?: string };

/** Makes a page store; `actions` gets the store that its functions read and write. */
export function createPageStore<Fields, Actions extends object>(
  fields: Fields,
  actions: (store: StoreApi<Fields>) => Actions,
): PageStore<Fields, Actions> {
  const store = createStore<Fields>(() => fields);
  return Object.assign(store, actions(store));
}

/** Ends what was started. */
export type End = () => void;

interface Observable<Fields> {
  getState(): Fields;
  subscribe(listener: (state: Fields) => void): () => void;
}

/** Tells the listener what `select` gives: now, and whenever it has become another value. */
export function observe<Fields, Value>(
  store: Observable<Fields>,
  select: (state: Fields) => Value,
  listener: (value: Value) => void,
): End {
  let last = select(store.getState());
  listener(last);
  return store.subscribe((state) => {
    const value = select(state);
    if (Object.is(value, last)) return;
    last = value;
    listener(value);
  });
}
