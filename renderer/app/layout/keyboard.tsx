import { useStore } from "zustand";
import { KeyboardController } from "../../editing/index.ts";
import { runAppAction } from "../actions/index.ts";
import { isDialogOpen } from "../dialogs.ts";
import { windowStore } from "../window-store.ts";

/** The keys of the score. They work from the moment a document is open, also while its view is still loading. */
export function Keyboard() {
  const isBlocked = useStore(windowStore, isDialogOpen);
  return (
    <KeyboardController
      isDialogOpen={isBlocked}
      onAppAction={runAppAction}
      onFretBufferChange={(fretBuffer) => windowStore.setState({ fretBuffer })}
    />
  );
}
