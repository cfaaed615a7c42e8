export { AudioOutputSection } from "./output-section.tsx";
export type { OfflineRenderRequest } from "./render-song.ts";
export { isRenderingAudio, renderAudioWav } from "./render-wav.ts";
