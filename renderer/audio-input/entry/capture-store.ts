/*
 * Holds whether note input is on and listening, and what it last wrote, carried out or refused. A
 * new note and a new command replace each other, and either one lifts a standing rejection.
 */
import { type CaptureFields, type CaptureStore, createPageStore } from "../../contracts/index.ts";

const atStart: CaptureFields = {
  isOn: false,
  isListening: false,
  lastNote: null,
  lastCommand: null,
  rejection: null,
};

/** Entering notes by playing them. Not kept between sessions. */
export const captureStore: CaptureStore = createPageStore(atStart, ({ getState, setState }) => {
  const setOn = (isOn: boolean) => setState(isOn ? { isOn } : { isOn, isListening: false, rejection: null });
  return {
    setOn,
    toggle: () => setOn(!getState().isOn),
    setListening: (isListening) => setState(isListening ? { isListening, rejection: null } : { isListening }),
    noteAccepted: (lastNote) => setState({ lastNote, lastCommand: null, rejection: null }),
    noteRejected: (rejection) => setState({ rejection }),
    commandExecuted: (lastCommand) => setState({ lastCommand, lastNote: null, rejection: null }),
    // A rejection with another reason stays, so the end of one obstacle can't hide a different
    // one.
    dismissRejection: (reason) =>
      setState(({ rejection }) => ({ rejection: rejection === reason ? null : rejection })),
    clear: () => setState(({ isOn }) => ({ ...atStart, isOn })),
  };
});
