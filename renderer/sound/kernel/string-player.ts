import { FADER_TIME_CONSTANT, levelOnSide } from "../nodes.ts";
import { type RealtimeStringKernel, wrapThrumwellString } from "./string-kernel.ts";
import type { KarplusWorkletCommand, KarplusWorkletEvent, TimedWorkletCommand } from "./worklet-messages.ts";

const SLOTS = 32;
const FREE = -1;

/** A note that makes room fades this long before the next one begins: cut off, it would click. */
const FAREWELL_SECONDS = 0.01;
const FAREWELL_TIME_CONSTANT = 0.0015;
/** Stands for the first frame of such a note: it gives up its slot before all others. */
const LEAVING = -1;

/** Plays the strings of all tracks, every command at its own frame: live on the audio thread, and for files. */
export class StringPlayer {
  private readonly sampleRate: number;
  private readonly notify: (event: KarplusWorkletEvent) => void;
  private kernel: RealtimeStringKernel | null = null;
  private readonly slotIds = new Float64Array(SLOTS).fill(FREE);
  private readonly slotReleaseTaus = new Float64Array(SLOTS);
  private readonly slotStartFrames = new Float64Array(SLOTS);
  private readonly slotChannels = new Float64Array(SLOTS);
  private readonly channelTargetGain = new Map<number, number>();
  private readonly channelCurrentGain = new Map<number, number>();
  private readonly channelTargetPan = new Map<number, number>();
  private readonly channelCurrentPan = new Map<number, number>();
  private readonly channelPanGainL = new Map<number, number>();
  private readonly channelPanGainR = new Map<number, number>();
  private readonly channelOutputs = new Map<number, number>();
  private readonly channelTone = new Map<number, number | null>();
  private readonly queue: QueuedCommand[] = [];
  private shuttingDown = false;
  private hasReportedQuantumOverflow = false;
  private mixerShare = 0;

  constructor({ wasmBytes, sampleRate, notify }: StringPlayerOptions) {
    this.sampleRate = sampleRate;
    this.notify = notify;
    try {
      this.kernel = startKernel(wasmBytes, sampleRate);
      notify({ type: "kernelReady" });
    } catch (error) {
      const reason = error instanceof Error ? `${error.name}: ${error.message}` : String(error);
      notify({ type: "kernelFailed", reason });
    }
  }

  /** Fills the outputs from a frame on; gives whether there may be more to hear. */
  render(outputs: Float32Array[][], start: number): boolean {
    const frames = clearOutputs(outputs);
    const { kernel } = this;
    if (frames === 0 || !kernel) return !this.shuttingDown;
    const rendered = Math.min(frames, kernel.maxQuantum);
    if (rendered < frames) this.reportQuantumOverflow(frames, kernel.maxQuantum);
    const outputCount = Math.min(outputs.length, kernel.maxOutputs);
    kernel.clearScratch(outputCount);
    this.advanceChannelMixer(frames);

    let position = 0;
    while (this.queue.length > 0 && this.queue[0]!.atFrame < start + frames) {
      const { atFrame, command } = this.queue.shift()!;
      const offset = Math.min(rendered, Math.max(position, atFrame - start));
      this.renderSegment(kernel, outputCount, position, offset);
      position = offset;
      this.apply(kernel, command, start);
    }
    this.renderSegment(kernel, outputCount, position, rendered);
    this.flushScratch(kernel, outputs, outputCount, rendered);
    this.makeRoom(kernel, start + frames + FAREWELL_SECONDS * this.sampleRate);
    return !this.shuttingDown || kernel.activeMask() !== 0;
  }

  private reportQuantumOverflow(frames: number, maxQuantum: number): void {
    if (this.hasReportedQuantumOverflow) return;
    this.hasReportedQuantumOverflow = true;
    this.notify({
      type: "kernelFailed",
      reason: `render quantum ${frames} exceeds the kernel scratch (${maxQuantum}); the tail of each quantum is silent`,
    });
  }

  private renderSegment(kernel: RealtimeStringKernel, outputCount: number, from: number, to: number): void {
    if (to <= from) return;
    const active = kernel.activeMask();
    for (let slot = 0; slot < SLOTS; slot++) {
      if (!isSet(active, slot)) continue;
      const channel = this.slotChannels[slot]!;
      const gain = this.channelCurrentGain.get(channel) ?? 1;
      kernel.render(
        slot,
        this.outputIndexFor(outputCount, channel),
        from,
        to,
        gain * (this.channelPanGainL.get(channel) ?? 1),
        gain * (this.channelPanGainR.get(channel) ?? 1),
      );
    }
  }

  private flushScratch(
    kernel: RealtimeStringKernel,
    outputs: Float32Array[][],
    outputCount: number,
    frames: number,
  ): void {
    for (let output = 0; output < outputCount; output++)
      for (let channel = 0; channel < 2; channel++) {
        const target = outputs[output]![channel];
        const source = kernel.outputView(output, channel);
        // Copied by hand: a subarray would be an allocation.
        if (target) for (let frame = 0; frame < frames; frame++) target[frame] = source[frame]!;
      }
  }

  private outputIndexFor(outputCount: number, channel: number): number {
    const output = this.channelOutputs.get(channel) ?? 0;
    return output >= 0 && output < outputCount ? output : 0;
  }

  /** Moves every channel's gain and pan some way towards what the mixer asks for. */
  private advanceChannelMixer(frames: number): void {
    if (this.channelTargetGain.size === 0) return;
    this.mixerShare = 1 - Math.exp(-frames / (this.sampleRate * FADER_TIME_CONSTANT));
    this.channelTargetGain.forEach(this.advanceChannel);
  }

  // Made once: the audio thread is no place to leave garbage in every quantum.
  private readonly advanceChannel = (targetGain: number, channel: number): void => {
    const gain = this.channelCurrentGain.get(channel) ?? 1;
    const pan = this.channelCurrentPan.get(channel) ?? 0;
    const targetPan = this.channelTargetPan.get(channel) ?? 0;
    const nextPan = pan + this.mixerShare * (targetPan - pan);
    this.channelCurrentGain.set(channel, gain + this.mixerShare * (targetGain - gain));
    this.channelCurrentPan.set(channel, nextPan);
    this.channelPanGainL.set(channel, levelOnSide(0, nextPan));
    this.channelPanGainR.set(channel, levelOnSide(1, nextPan));
  };

  /** Takes a command; what is none is ignored. */
  tell(message: unknown): void {
    const command = message as KarplusWorkletCommand | null;
    switch (command?.type) {
      case "allNotesOff":
        this.releaseAll();
        break;
      case "shutdown":
        this.shuttingDown = true;
        this.releaseAll();
        break;
      case "setChannelOutputs":
        this.setChannelOutputs(command.entries);
        break;
      case "setChannelTone":
        this.applyToneToChannel(command.channel, command.cutoffHz);
        break;
      case "setChannelMixer":
        this.channelTargetGain.set(command.channel, command.muted ? 0 : command.gain);
        this.channelTargetPan.set(command.channel, command.pan);
        break;
      case "noteOn":
      case "noteOff":
      case "bend":
      case "reexcite":
        this.addToQueue(command);
    }
  }

  /** Notes are handed over ahead of their time: those that wait would sound after the stop. */
  private releaseAll(): void {
    this.queue.length = 0;
    const active = this.kernel?.activeMask() ?? 0;
    for (let slot = 0; slot < SLOTS; slot++)
      if (isSet(active, slot)) this.kernel?.release(slot, this.slotReleaseTaus[slot]!);
  }

  private setChannelOutputs(entries: unknown): void {
    if (!Array.isArray(entries)) return;
    this.channelOutputs.clear();
    for (const entry of entries) {
      if (!Array.isArray(entry)) continue;
      const [channel, output] = entry;
      if (typeof channel === "number" && typeof output === "number") this.channelOutputs.set(channel, output);
    }
  }

  private addToQueue(command: TimedWorkletCommand): void {
    const atFrame = command.atTime > 0 ? Math.round(command.atTime * this.sampleRate) : 0;
    let index = this.queue.length;
    while (index > 0 && this.queue[index - 1]!.atFrame > atFrame) index -= 1;
    this.queue.splice(index, 0, { atFrame, command });
  }

  private apply(kernel: RealtimeStringKernel, command: TimedWorkletCommand, quantumStart: number): void {
    if (command.type === "noteOn") {
      this.startNote(kernel, command, quantumStart);
      return;
    }
    const slot = this.slotOf(kernel, command.id);
    if (slot === null) return;
    if (command.type === "noteOff") kernel.release(slot, this.slotReleaseTaus[slot]!);
    else if (command.type === "bend") kernel.bend(slot, command.semitones);
    else if (command.type === "reexcite") kernel.reexcite(slot, command.intensity);
  }

  private startNote(kernel: RealtimeStringKernel, note: NoteOn, quantumStart: number): void {
    const slot = this.acquireSlot(kernel);
    const channel = note.channel ?? 0;
    this.slotIds[slot] = note.id;
    this.slotReleaseTaus[slot] = note.releaseTimeConstant;
    this.slotStartFrames[slot] = quantumStart;
    this.slotChannels[slot] = channel;
    kernel.pluck(slot, note);
    kernel.setTone(slot, this.channelTone.get(channel) ?? null);
  }

  private applyToneToChannel(channel: number, cutoffHz: number | null): void {
    this.channelTone.set(channel, cutoffHz);
    const active = this.kernel?.activeMask() ?? 0;
    for (let slot = 0; slot < SLOTS; slot++)
      if (isSet(active, slot) && this.slotChannels[slot] === channel) this.kernel?.setTone(slot, cutoffHz);
  }

  private slotOf(kernel: RealtimeStringKernel, id: number): number | null {
    const active = kernel.activeMask();
    for (let slot = 0; slot < SLOTS; slot++)
      if (isSet(active, slot) && this.slotIds[slot] === id) return slot;
    return null;
  }

  /** Lets notes fade whose slots are needed before a frame. */
  private makeRoom(kernel: RealtimeStringKernel, until: number): void {
    let needed = 0;
    for (const { atFrame, command } of this.queue) {
      if (atFrame >= until) break;
      if (command.type === "noteOn") needed += 1;
    }
    if (needed === 0) return;
    let staying = kernel.activeMask();
    for (let slot = 0; slot < SLOTS; slot++) {
      if (this.slotStartFrames[slot] === LEAVING) staying &= ~(1 << slot);
      if (!isSet(staying, slot)) needed -= 1;
    }
    for (; needed > 0 && staying !== 0; needed--) {
      const slot = this.nextToLeave(kernel, staying);
      kernel.release(slot, FAREWELL_TIME_CONSTANT);
      this.slotIds[slot] = FREE;
      this.slotStartFrames[slot] = LEAVING;
      staying &= ~(1 << slot);
    }
  }

  /** A free slot, or that of the note that has to leave. */
  private acquireSlot(kernel: RealtimeStringKernel): number {
    const active = kernel.activeMask();
    for (let slot = 0; slot < SLOTS; slot++) if (!isSet(active, slot)) return slot;
    const slot = this.nextToLeave(kernel, active);
    kernel.forceStop(slot);
    return slot;
  }

  /** The oldest note of those in the mask: one that already fades, when there is one. */
  private nextToLeave(kernel: RealtimeStringKernel, mask: number): number {
    const releasing = kernel.releasingMask() & mask;
    return this.oldestOf(releasing === 0 ? mask : releasing);
  }

  private oldestOf(mask: number): number {
    let oldest = -1;
    for (let slot = 0; slot < SLOTS; slot++)
      if (isSet(mask, slot) && (oldest < 0 || this.slotStartFrames[slot]! < this.slotStartFrames[oldest]!))
        oldest = slot;
    return oldest;
  }
}

interface StringPlayerOptions {
  readonly wasmBytes: BufferSource | undefined;
  readonly sampleRate: number;
  readonly notify: (event: KarplusWorkletEvent) => void;
}

type NoteOn = Extract<TimedWorkletCommand, { type: "noteOn" }>;

interface QueuedCommand {
  readonly atFrame: number;
  readonly command: TimedWorkletCommand;
}

/** Zeroes all outputs, and gives the length of the quantum. */
function clearOutputs(outputs: Float32Array[][]): number {
  let frames = 0;
  for (const output of outputs)
    for (const channel of output) {
      channel.fill(0);
      if (channel.length > frames) frames = channel.length;
    }
  return frames;
}

function startKernel(wasmBytes: BufferSource | undefined, sampleRate: number): RealtimeStringKernel {
  if (!wasmBytes) throw new Error("processorOptions.wasmBytes is missing");
  const instance = new WebAssembly.Instance(new WebAssembly.Module(wasmBytes));
  const { realtime } = wrapThrumwellString(instance);
  if (realtime.slots < SLOTS) throw new Error(`kernel exposes ${realtime.slots} slots (need ${SLOTS})`);
  realtime.init(sampleRate);
  return realtime;
}

function isSet(mask: number, bit: number): boolean {
  return ((mask >>> bit) & 1) === 1;
}
