import { smoothParam } from "./glide.ts";
import { connectInLine, gain } from "./nodes.ts";

/** A knob on its way passes many rooms. One is only built where it rests: that takes a while. */
const REST_MS = 120;

/** Folds a sound with a response: that of a hall, or of a cabinet. */
export interface Room {
  /**
   * Moves the sound into another room, the first time at once. What rings in the old one rings out there.
   * `respond` is asked when it is time.
   */
  enter(respond: () => AudioBuffer): void;
  dispose(): void;
}

export function createRoom(
  context: BaseAudioContext,
  input: AudioNode,
  output: AudioNode,
  options: Pick<ConvolverOptions, "disableNormalization"> = {},
): Room {
  let door: GainNode | null = null;
  let leave = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;

  const open = (buffer: AudioBuffer) => {
    const walls = new ConvolverNode(context, { ...options, buffer });
    const entrance = gain(context, door ? 0 : 1);
    connectInLine(input, entrance, walls, output);
    if (door) smoothParam(context, entrance.gain, 1);
    leave();
    door = entrance;
    leave = () => {
      smoothParam(context, entrance.gain, 0);
      setTimeout(
        () => {
          input.disconnect(entrance);
          walls.disconnect();
        },
        (buffer.duration + 0.1) * 1000,
      );
    };
  };
  return {
    enter(respond) {
      clearTimeout(timer);
      if (door) timer = setTimeout(() => open(respond()), REST_MS);
      else open(respond());
    },
    dispose: () => clearTimeout(timer),
  };
}
