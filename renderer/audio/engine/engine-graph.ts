/*
 * Wires up the parts of one audio context: the master section first, then a meter on its analyser,
 * then the pedal rack that plays into it, and last the two drum machines, if a kernel was loaded.
 * Voices aren't made here but on request, since their type can change while the graph stays.
 * Strings, instruments and percussion each ask the rack for their input by track, so the rack has
 * to exist before any of them.
 */
import type { VoiceType } from "../../contracts/index.ts";
import { createDrumMachine, type DrumMachine } from "../drums/drum-machine.ts";
import { type BodyIrFor, buildMasterSection, type MasterSection } from "../master/master-section.ts";
import { PedalRack } from "../rack/pedal-rack.ts";
import type { PickupResonanceFor } from "../rack/transducer.ts";
import { createInstrumentRouter, type InstrumentRouter } from "../voices/instrument-router.ts";
import { createKarplusStrongVoiceSource } from "../voices/karplus-source.ts";
import { createInstrumentVoiceSource } from "../voices/oscillator-source.ts";
import { createSubtractiveVoiceSource } from "../voices/subtractive-source.ts";
import { createSilentStringVoiceSource, type VoiceSource } from "../voices/voice-source.ts";
import { createWorkletKarplusVoiceSource } from "../voices/worklet-source.ts";
import { RmsMeter } from "./rms-meter.ts";
import type { LoadedKernel } from "./string-assets.ts";

interface EngineGraphOptions {
  readonly context: BaseAudioContext;
  readonly masterGain: number;
  readonly bodyIrFor: BodyIrFor;
  readonly pickupResonanceFor?: PickupResonanceFor | undefined;
  /** Null leaves strings and drums silent. */
  readonly loaded: LoadedKernel | null;
  readonly onFault: (reason: string) => void;
}

/** Everything that sounds in one audio context, but for the notes. */
export class EngineGraph {
  readonly context: BaseAudioContext;
  readonly master: MasterSection;
  readonly rack: PedalRack;
  /** Null without the string kernel, which makes the drums too. */
  readonly drumMachine: DrumMachine | null = null;
  readonly metronome: DrumMachine | null = null;
  readonly outputMeter: RmsMeter;
  readonly #options: EngineGraphOptions;

  constructor(options: EngineGraphOptions) {
    const { context, masterGain, bodyIrFor, pickupResonanceFor, loaded, onFault } = options;
    // Kept because `createVoices` can be called again later and needs the kernel and the fault
    // callback then.
    this.#options = options;
    this.context = context;
    this.master = buildMasterSection(context, masterGain, bodyIrFor);
    this.outputMeter = new RmsMeter(this.master.analyser);
    // The rack gets the master section's own members as options. `pickupResonanceFor` is left out
    // altogether when it isn't given, instead of being passed as undefined.
    this.rack = new PedalRack({ context, ...this.master, ...(pickupResonanceFor && { pickupResonanceFor }) });
    // Both drum machines keep their initial null here; callers have to allow for that.
    if (!loaded) return;
    const createDrums = (destinationOf: (track: number) => AudioNode) =>
      createDrumMachine(context, destinationOf, loaded.kernel, onFault);
    // Hits go through the pedals of their track, whereas the metronome below ignores the track and
    // plays straight into the master's drum bus, so no pedal colours the click.
    this.drumMachine = createDrums((track) => this.rack.inputFor("percussion", track));
    this.metronome = createDrums(() => this.master.drumBus);
  }

  /** `isWorkletReady` tells whether the context can make string worklets. */
  createVoices(type: VoiceType, isWorkletReady: boolean): InstrumentRouter {
    return createInstrumentRouter(
      this.#createStrings(type, isWorkletReady),
      createInstrumentVoiceSource(this.context, (track) => this.rack.inputFor("instrument", track)),
    );
  }

  /** The master falls silent at once. */
  disconnect(): void {
    // Cuts only what leaves the analyser. Everything before it stays connected.
    this.master.analyser.disconnect();
  }

  /**
   * Picks the string source. The order matters: subtractive strings need no kernel, so they are
   * chosen before the check for one and still sound without it. "workletKarplus" with a kernel but
   * no ready worklet gets the pre-rendered strings at the end.
   */
  #createStrings(type: VoiceType, isWorkletReady: boolean): VoiceSource {
    const { context, loaded, onFault } = this.#options;
    const destinationOf = (track: number) => this.rack.inputFor("string", track);
    if (type === "subtractive") return createSubtractiveVoiceSource(context, destinationOf);
    if (!loaded) return createSilentStringVoiceSource();
    if (type === "workletKarplus" && isWorkletReady)
      try {
        // Takes the rack's string outputs as a whole instead of a destination per track, and the
        // kernel as bytes instead of the loaded instance.
        return createWorkletKarplusVoiceSource(context, this.rack.stringOutputs, loaded.bytes, onFault);
      } catch (error) {
        // Not rethrown: control drops out of the `if` to the pre-rendered source below, so there
        // are still strings.
        console.error(
          "[pedalboard] failed to create the worklet voice source (falling back to pre-synthesized Karplus-Strong):",
          error,
        );
      }
    return createKarplusStrongVoiceSource(context, destinationOf, loaded.kernel, onFault);
  }
}
