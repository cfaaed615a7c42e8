import type { MessageKey } from "@quavrelle/i18n";
import { CloseButton, closeDialog, DialogShell, openDialog } from "../dialogs/frame/index.ts";
import { useT } from "../i18n/index.ts";
import type { CaptureStatus, NoteCapture } from "../panels/index.ts";

/*
 * What the window still lacks: all that listens to an instrument. Each stands here as the least that the rest of
 * the window can work with, and says so to the user. Whoever builds one of them removes it here. Nothing outside
 * this file pretends.
 */

// Audio input, which counts as switched off

/** With the input off, its settings open instead. */
export const toggleLiveInput = (): void => openDialog("settings", { tab: "audio" });

export const noteCapture: NoteCapture = {
  isInputEnabled: false,
  isOn: false,
  rejection: null,
  onToggle: toggleLiveInput,
};

export const captureStatus: CaptureStatus | null = null;

export const showInputLevel = (_level: number): void => {};

/** What the tuner and the audio input answer while they are off. */
export const inputReadouts = {
  tunerReading: () => null,
  tunerListening: () => false,
  audioInputState: () => ({
    status: "closed",
    error: null,
    isEnabled: false,
    listening: false,
    rms: 0,
    hasInputNode: false,
    hasContext: false,
  }),
};

// Dialogs

/** What the row of a dialog holds until there is one. */
export const missingDialog = (title: MessageKey) => () => <MissingDialog title={title} />;

function MissingDialog({ title }: { title: MessageKey }) {
  const { t } = useT();
  return (
    <DialogShell title={t(title)} width={440} onClose={closeDialog} footer={<CloseButton autoFocus />}>
      <p>This is not part of this version yet.</p>
    </DialogShell>
  );
}
