import { detailOf } from "../../state/index.ts";
import { karplusWorkletUrl, stringKernelUrl } from "../kernel/addresses.ts";
import { instantiateThrumwellString, type StringKernel } from "../kernel/string-kernel.ts";

/** The string kernel, and its bytes for the worklet, which makes a copy of its own. */
export interface LoadedKernel {
  readonly kernel: StringKernel;
  readonly bytes: ArrayBuffer;
}

interface StringAssetsOptions {
  readonly workletModuleUrl?: string | undefined;
  readonly stringKernelBytes?: ArrayBuffer | undefined;
  readonly onFault: (reason: string) => void;
}

/** Loads what the plucked strings and the drums need. Each is fetched once, whether that goes well or not. */
export class StringAssets {
  readonly #options: StringAssetsOptions;
  readonly #worklets = new WeakMap<BaseAudioContext, Promise<boolean>>();
  readonly #ready = new WeakSet<BaseAudioContext>();
  #kernel: Promise<LoadedKernel | null> | undefined;

  constructor(options: StringAssetsOptions) {
    this.#options = options;
  }

  /** Whether the context can make string worklets. */
  isWorkletReady(context: BaseAudioContext): boolean {
    return this.#ready.has(context);
  }

  /** Gives whether it can from now on. */
  ensureWorklet(context: BaseAudioContext): Promise<boolean> {
    const pending = this.#worklets.get(context) ?? this.#loadWorklet(context);
    this.#worklets.set(context, pending);
    return pending;
  }

  /** Null when the kernel can't be had: that is a fault. */
  ensureKernel(): Promise<LoadedKernel | null> {
    this.#kernel ??= this.#loadKernel();
    return this.#kernel;
  }

  async #loadWorklet(context: BaseAudioContext): Promise<boolean> {
    try {
      if (!context.audioWorklet) throw new Error("AudioWorklet is not available in this environment");
      await context.audioWorklet.addModule(this.#options.workletModuleUrl ?? karplusWorkletUrl());
      this.#ready.add(context);
      return true;
    } catch (error) {
      console.error(
        "[pedalboard] failed to load the AudioWorklet module (falling back to pre-synthesized Karplus-Strong):",
        error,
      );
      return false;
    }
  }

  async #loadKernel(): Promise<LoadedKernel | null> {
    try {
      const bytes = this.#options.stringKernelBytes ?? (await fetchStringKernel());
      return { kernel: await instantiateThrumwellString(bytes), bytes };
    } catch (error) {
      console.error(
        "[pedalboard] failed to load the WASM string kernel (strings and drums are silent):",
        error,
      );
      this.#options.onFault(detailOf(error));
      return null;
    }
  }
}

export async function fetchStringKernel(): Promise<ArrayBuffer> {
  const response = await fetch(stringKernelUrl());
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`.trim());
  return response.arrayBuffer();
}

/** Passes on the first reason why strings or drums stay silent, and no other. */
export class KernelFault {
  #reason: string | null = null;
  #listener: ((reason: string) => void) | null = null;

  readonly report = (reason: string): void => {
    if (this.#reason !== null) return;
    this.#reason = reason;
    this.#listener?.(reason);
  };

  /** A listener that comes after the fault hears of it at once. */
  setListener(listener: ((reason: string) => void) | null): void {
    this.#listener = listener;
    if (this.#reason !== null) listener?.(this.#reason);
  }
}
