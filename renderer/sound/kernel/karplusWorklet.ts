import { StringPlayer } from "./string-player.ts";
import { KARPLUS_PROCESSOR_NAME, type KarplusProcessorOptions } from "./worklet-messages.ts";

/** Plays strings on the audio thread. */
class KarplusWorkletProcessor extends AudioWorkletProcessor {
  private readonly player: StringPlayer;

  constructor(options: { readonly processorOptions?: Partial<KarplusProcessorOptions> }) {
    super();
    // First: a port that is opened after the page has heard of the kernel delivers its first commands too late.
    this.port.onmessage = ({ data }: MessageEvent<unknown>) => this.player.tell(data);
    this.player = new StringPlayer({
      wasmBytes: options.processorOptions?.wasmBytes,
      sampleRate,
      notify: (event) => this.port.postMessage(event),
    });
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    return this.player.render(outputs, currentFrame);
  }
}

registerProcessor(KARPLUS_PROCESSOR_NAME, KarplusWorkletProcessor);
