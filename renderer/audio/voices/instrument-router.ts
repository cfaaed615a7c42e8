import type { InstrumentProfile } from "../routes.ts";
import { setOrDelete } from "../set-or-delete.ts";
import type { InstrumentVoiceSource } from "./oscillator-source.ts";
import { recipeOfProgram } from "./recipes.ts";
import type { VoiceSource } from "./voice-source.ts";

/** A voice source that knows which instrument each channel plays. */
export interface InstrumentRouter extends VoiceSource {
  /** Which strings the channel is played on; null forgets them. */
  setChannelInstrument(channel: number, profile: InstrumentProfile | null): void;
  /** The General MIDI program of a channel without strings; null makes it a string channel. */
  setChannelProgram(channel: number, program: number | null): void;
}

/** Plays a channel by its program's recipe where there is one, and everything else on strings. */
export function createInstrumentRouter(
  strings: VoiceSource,
  oscillators: InstrumentVoiceSource,
): InstrumentRouter {
  const programs = new Map<number, number>();
  const profiles = new Map<number, InstrumentProfile>();
  return {
    type: strings.type,
    start(request) {
      const program = programs.get(request.channel);
      const recipe = program === undefined ? null : recipeOfProgram(program);
      if (recipe) return oscillators.start(request, recipe);
      return strings.start({ ...request, ...profiles.get(request.channel) });
    },
    stringKernelSource: () => strings.stringKernelSource?.() ?? "unavailable",
    allNotesOff() {
      strings.allNotesOff?.();
      oscillators.allNotesOff();
    },
    setChannelInstrument: (channel, profile) => setOrDelete(profiles, channel, profile),
    setChannelProgram: (channel, program) => setOrDelete(programs, channel, program),
    setMixer(channel, state) {
      strings.setMixer?.(channel, state);
      oscillators.setMixer(channel, state);
    },
    setChannelTone: (channel, cutoffHz) => strings.setChannelTone?.(channel, cutoffHz),
    setChannelOutputs: (outputs) => strings.setChannelOutputs?.(outputs),
    dispose() {
      strings.dispose?.();
      oscillators.dispose();
    },
  };
}
