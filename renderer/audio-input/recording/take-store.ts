import { createPageStore } from "../../contracts/index.ts";
import type { RunningTake } from "./run-take.ts";
import type { RecordedTake } from "./take-recorder.ts";

interface TakeFields {
  /** The take that runs now. The song doesn't hold it before it is written. */
  readonly take: (RunningTake & { readonly write: () => void }) | null;
}

/** For those who close the song: there may be a take to write into it first. */
export const takeStore = createPageStore<TakeFields, object>({ take: null }, () => ({}));

/** Ends the running take. Null when there is none, or nothing has been heard yet. */
export function endTake(): RecordedTake | null {
  const { take } = takeStore.getState();
  takeStore.setState({ take: null });
  return take?.stop() ?? null;
}
