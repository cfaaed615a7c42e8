import { useStore } from "zustand";
import { dialogStore, isDialogOpen } from "../../dialogs/frame/index.ts";
import { KeyboardController } from "../../editing/index.ts";
import { runAction } from "../actions/index.ts";
import { windowStore } from "../window-store.ts";

/** The keys of the score. They work from the moment a document is open, also while its view is still loading. */
export function Keyboard() {
  const isBlocked = useStore(dialogStore, isDialogOpen);
  return (
    <KeyboardController
      isDialogOpen={isBlocked}
      onAppAction={runAction}
      onMenuKey={openMenuAtCursor}
      onFretBufferChange={(fretBuffer) => windowStore.setState({ fretBuffer })}
    />
  );
}

/** As a right click there would. Nothing happens while the cursor is out of sight. */
function openMenuAtCursor(): void {
  const cursor = document.querySelector(".edit-cursor")?.getBoundingClientRect();
  if (cursor) windowStore.setState({ scoreMenuAt: { x: cursor.right, y: cursor.bottom } });
}
