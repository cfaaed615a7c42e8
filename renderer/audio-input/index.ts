export { audioInputKeys, audioInputStore } from "./audio-input-store.ts";
export { AudioCommandDial } from "./dial/audio-command-dial.tsx";
export { useCaptureStatus, useNoteCapture } from "./entry/capture-status.ts";
export { enterPlayedNotes } from "./entry/note-input.ts";
export { AudioInputSection, useInputLatencyMs } from "./input-section.tsx";
export { type CaptureRejection, captureStore, takeStore, tunerStore } from "./input-stores.ts";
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
