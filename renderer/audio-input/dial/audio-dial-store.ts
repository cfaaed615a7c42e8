import { createPageStore, type DialItem, type PageStore } from "../../contracts/index.ts";
import {
  type AudioDial,
  advanceAudioDial,
  audioDialFired,
  audioDialWithDurations,
  audioDialWithPending,
  audioDialWithUnknown,
  type DialPendingNote,
  openAudioDial,
} from "./dial-state.ts";

interface AudioDialFields {
  /** Null while it is closed. */
  readonly dial: AudioDial | null;
}

/** Times are milliseconds on the page's clock. All but `open` do nothing while the dial is closed. */
interface AudioDialActions {
  open(now: number): void;
  close(): void;
  setPending(pending: DialPendingNote | null): void;
  /** Shows that the note is no choice. */
  markUnknown(midi: number, now: number): void;
  /** Opens the choice of note values. */
  openDurations(now: number): void;
  /** Shows what was chosen, and closes soon. */
  fire(string: number, item: DialItem, now: number): void;
  /** Closes what is over. */
  tick(now: number): void;
}

/** The dial on which open strings run commands. Not kept between sessions. */
export const audioDialStore: PageStore<AudioDialFields, AudioDialActions> = createPageStore(
  { dial: null } as AudioDialFields,
  ({ getState, setState }) => {
    const change = (next: (dial: AudioDial) => AudioDial | null) => {
      const { dial } = getState();
      const changed = dial && next(dial);
      if (changed !== dial) setState({ dial: changed });
    };
    return {
      open: (now) => setState({ dial: openAudioDial(now) }),
      close: () => change(() => null),
      setPending: (pending) => change((dial) => audioDialWithPending(dial, pending)),
      markUnknown: (midi, now) => change((dial) => audioDialWithUnknown(dial, midi, now)),
      openDurations: (now) => change((dial) => audioDialWithDurations(dial, now)),
      fire: (string, item, now) => change((dial) => audioDialFired(dial, string, item, now)),
      tick: (now) => change((dial) => advanceAudioDial(dial, now)),
    };
  },
);
