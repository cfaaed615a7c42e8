/** No sound in the engine is ever as loud. A power of two. */
const LOUDEST = 32;

/**
 * What a sound runs through before it meets others. The platform adds up what comes together in a node in an order
 * that changes from run to run, and with it the last digits of the sum. Rounded to steps that nobody hears, sounds
 * add up to the same in any order: a song gives the same file every time.
 */
export const createRounding = (context: BaseAudioContext): readonly [GainNode, WaveShaperNode] => [
  new GainNode(context, { gain: 1 / LOUDEST }),
  new WaveShaperNode(context, { curve: Float32Array.of(-LOUDEST, LOUDEST) }),
];
