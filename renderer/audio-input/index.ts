export type { AnalysisInput } from "./analysis-input.ts";
export { AudioCommandDial } from "./dial/audio-command-dial.tsx";
export { captureStore } from "./entry/capture-store.ts";
export { enterPlayedNotes } from "./entry/note-input.ts";
export { AudioInputSection } from "./panel/input-section.tsx";
export { useCaptureStatus, useInputLatencyMs, useNoteCapture } from "./panel/use-capture.ts";
export { takeStore } from "./recording/take-store.ts";
export {
  acquireAudioInput,
  followAudioInputDevices,
  releaseAudioInput,
  setAudioInputSink,
} from "./session/audio-input-session.ts";
export { AudioInputSettings } from "./settings/audio-input-settings.tsx";
export { audioInputStore } from "./store/audio-input-store.ts";
export { tunerStore } from "./tuner/tuner-store.ts";
export {
  advanceVideoInput,
  analysisInput,
  enableVideoRender,
  isVideoRenderEnabled,
  setVideoInputSignal,
  setVideoOutputLevel,
  startAnalysisTimer,
  videoInputLevel,
  videoInputTickerCount,
  videoOutputLevel,
} from "./video-render.ts";

/** The dialogs, loaded when one is opened. */
export const loadInputDialogs = () => import("./dialogs.ts");
