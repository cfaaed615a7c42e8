export {
  type AnalysisInput,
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
