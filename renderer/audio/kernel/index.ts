export { karplusWorkletUrl, stringKernelUrl } from "./addresses.ts";
export type { RealtimeStringKernel } from "./realtime.ts";
export type { PluckOverrides, PluckVariant } from "./selection.ts";
export {
  instantiateThrumwellString,
  type StringKernel,
  wrapThrumwellString,
} from "./string-kernel.ts";
export {
  KARPLUS_PROCESSOR_NAME,
  type KarplusProcessorOptions,
  type KarplusWorkletCommand,
  type KarplusWorkletEvent,
} from "./worklet-messages.ts";
