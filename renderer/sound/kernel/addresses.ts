import kernelUrl from "@quavrelle/kernel/thrumwellString.wasm?url";
import workletUrl from "./karplusWorklet.ts?worker&url";

/** Where the page finds the string kernel's WebAssembly module. */
export const stringKernelUrl = (): string => new URL(kernelUrl, import.meta.url).href;

/** Where the page finds the script of the string worklet. */
export const karplusWorkletUrl = (): string => new URL(workletUrl, import.meta.url).href;
