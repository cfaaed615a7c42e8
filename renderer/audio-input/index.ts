export {
  type AudioInputFields,
  type AudioInputStore,
  audioInputKeys,
  audioInputStore,
  type CaptureRejection,
} from "./audio-input-store.ts";
export { AudioCommandDial } from "./dial/audio-command-dial.tsx";
export { enterPlayedNotes } from "./entry/note-input.ts";
export { AudioInputSection, useCaptureStatus, useInputLatencyMs, useNoteCapture } from "./input-section.tsx";
export { captureStore, takeStore, tunerStore } from "./input-stores.ts";
export {
  acquireAudioInput,
  followAudioInputDevices,
  releaseAudioInput,
  setAudioInputSink,
} from "./session.ts";
export { AudioInputSettings } from "./settings/audio-input-settings.tsx";
export {
  advanceVideoInput,
  enableVideoRender,
  isVideoRenderEnabled,
  setVideoInputSignal,
  setVideoOutputLevel,
  videoInputLevel,
  videoInputTickerCount,
  videoOutputLevel,
} from "./video-render.ts";
