import { instantiateThrumwellString } from "../kernel/string-kernel.ts";
import { StringPlayer } from "../kernel/string-player.ts";
import type { KarplusWorkletCommand } from "../kernel/worklet-messages.ts";
import { letGo, QUANTUM } from "../nodes.ts";
import { type DrumHit, DrumPlayer } from "./drum-player.ts";

/*
 * Plays the strings or the drums of one track beside the page, many times faster than they sound.
 */

/** The first message: all that the track plays. */
export interface KernelPart {
  readonly sampleRate: number;
  readonly wasmBytes: ArrayBuffer;
  readonly channels: number;
  readonly play:
    | { readonly strings: readonly KarplusWorkletCommand[] }
    | { readonly drums: readonly DrumHit[] };
}

/** Every other message asks for a stretch. */
export interface KernelRequest {
  readonly from: number;
  readonly to: number;
  /** Nothing before this frame will be asked for again. */
  readonly keepFrom: number;
}

export type KernelAnswer = readonly Float32Array<ArrayBuffer>[] | { readonly fault: string };

type Render = (channels: readonly Float32Array[], start: number) => void;

async function startPlayer({ sampleRate, wasmBytes, play }: KernelPart): Promise<Render> {
  if ("drums" in play) {
    const player = new DrumPlayer(await instantiateThrumwellString(wasmBytes), sampleRate, play.drums);
    return ([left, right], start) => player.render([left!, right!], start);
  }
  const player = new StringPlayer({
    wasmBytes,
    sampleRate,
    notify(event) {
      if (event.type === "kernelFailed") throw new Error(event.reason);
    },
  });
  for (const command of play.strings) player.tell(command);
  return (channels, start) => {
    for (let frame = 0; frame < channels[0]!.length; frame += QUANTUM)
      player.render([channels.map((samples) => samples.subarray(frame, frame + QUANTUM))], start + frame);
  };
}

/** What has been rendered and may be asked for again. */
let kept: readonly Float32Array<ArrayBuffer>[] = [];
let keptFrom = 0;
let player: Promise<Render>;

async function read({ from, to, keepFrom }: KernelRequest): Promise<KernelAnswer> {
  const render = await player;
  const done = kept[0]!.length;
  if (keptFrom + done < to) {
    kept = kept.map((samples) => {
      const longer = new Float32Array(to - keptFrom);
      longer.set(samples);
      letGo(samples);
      return longer;
    });
    render(
      kept.map((samples) => samples.subarray(done)),
      keptFrom + done,
    );
  }
  const answer = kept.map((samples) => samples.slice(from - keptFrom, to - keptFrom));
  kept = kept.map((samples) => {
    const rest = samples.slice(keepFrom - keptFrom);
    letGo(samples);
    return rest;
  });
  keptFrom = keepFrom;
  return answer;
}

self.onmessage = async ({ data }: MessageEvent<KernelPart | KernelRequest>) => {
  if ("play" in data) {
    kept = Array.from({ length: data.channels }, () => new Float32Array());
    player = startPlayer(data);
    // Whoever asks for a stretch hears of it.
    player.catch(() => {});
    return;
  }
  const answer = await read(data).catch(({ message }: Error) => ({ fault: message }));
  self.postMessage(answer, { transfer: "fault" in answer ? [] : answer.map(({ buffer }) => buffer) });
};
