import { hopMilliseconds } from "../analysis/sound-tap.ts";
import { SignalInput } from "../video-render.ts";
import { SAMPLE_RATE } from "./plucks.ts";

/** Lets something listen to samples from beginning to end, and gives what it heard at each hop. */
export function hear<Heard>(
  samples: Float32Array,
  listen: (input: SignalInput) => (seconds: number) => Heard,
  sampleRate = SAMPLE_RATE,
): readonly Heard[] {
  const input = new SignalInput();
  input.signal = { samples, sampleRate, startSeconds: 0 };
  const tick = listen(input);
  const hop = hopMilliseconds(input.context) / 1000;
  return Array.from({ length: Math.floor(samples.length / sampleRate / hop) }, (_, index) => {
    input.seconds = (index + 1) * hop;
    return tick(input.seconds);
  });
}
