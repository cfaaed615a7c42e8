export { karplusWorkletUrl, stringKernelUrl } from "./addresses.ts";
export type { RealtimePluck, RealtimeStringKernel } from "./realtime.ts";
export type { ExcitationShape, PluckOverrides, PluckSelection, PluckVariant } from "./selection.ts";
export {
  type DrumHitRequest,
  type ExcitationRequest,
  instantiateThrumwellString,
  type OfflinePluckRequest,
  type StringKernel,
  wrapThrumwellString,
} from "./string-kernel.ts";
export {
  KARPLUS_PROCESSOR_NAME,
  type KarplusProcessorOptions,
  type KarplusWorkletCommand,
  type KarplusWorkletEvent,
} from "./worklet-messages.ts";
