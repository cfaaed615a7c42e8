import { isDialogOpen } from "../../dialogs/frame/index.ts";
import { currentInputDots, currentInputDuration, playbackStore, scoreStore } from "../../editing/index.ts";
import type { CaptureNoteEvent } from "../analysis/capture-analyzer.ts";
import { audioDialStore } from "../dial/audio-dial-store.ts";
import { isAudioDialAccepting } from "../dial/dial-state.ts";
import { selectDialString } from "../dial/run-command.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { advanceFromCursor } from "./advance-cursor.ts";
import { captureStore } from "./capture-store.ts";
import { type AudioNotePlan, planAudioNote } from "./plan-note.ts";

/** Writes a played note at the cursor, or lets the audio commands have it. What can't be written says why. */
export function commitCapturedNote(note: CaptureNoteEvent, now = performance.now()): void {
  const plan = planFor(note);
  switch (plan.kind) {
    case "reject":
      captureStore.noteRejected(plan.reason);
      break;
    case "place":
      place(plan);
      captureStore.noteAccepted({ midi: note.midi, ...plan.position, at: note.at });
      break;
    case "dialOpen":
      audioDialStore.open(now);
      break;
    case "dialClose":
      audioDialStore.close();
      break;
    case "dialSelect":
      selectDialString(plan.string, now);
      break;
    case "dialUnknown":
      audioDialStore.markUnknown(plan.midi, now);
      break;
  }
}

function planFor({ midi, inharmonicity }: CaptureNoteEvent): AudioNotePlan {
  const { model, selection } = scoreStore.getState();
  const { guitars, activeGuitarId, isCommandsEnabled, commandTrigger } = audioInputStore.getState();
  return planAudioNote(midi, {
    song: model,
    selection,
    isPlaying: playbackStore.getState().isPlaying,
    isDialogOpen: isDialogOpen(),
    duration: currentInputDuration(),
    dots: currentInputDots(),
    guitars,
    activeGuitarId,
    commands: isCommandsEnabled
      ? { trigger: commandTrigger, isDialOpen: isAudioDialAccepting(audioDialStore.getState().dial) }
      : null,
    inharmonicity,
  });
}

/** The note and the way on are one step of undo. */
function place({ command, selection }: Extract<AudioNotePlan, { kind: "place" }>): void {
  scoreStore.group(() => {
    // A note that is there already has nothing to write, but the cursor goes to its string all the same.
    if (!scoreStore.apply(command)) scoreStore.setSelection(selection);
    advanceFromCursor();
  });
}
