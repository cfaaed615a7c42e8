/** What the script of an audio worklet finds around it, as far as the string worklet uses it. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(
  name: string,
  processor: new (options: never) => AudioWorkletProcessor,
): void;
/** The first frame of the quantum that is being rendered. */
declare const currentFrame: number;
declare const sampleRate: number;
