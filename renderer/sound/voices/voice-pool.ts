import type { NoteArticulation } from "@quavrelle/sequence";
import type { InstrumentProfile } from "../rack/routes.ts";
import type { InstrumentVoiceSource } from "./oscillator-source.ts";
import { type InstrumentRecipe, isHeld, recipeOfProgram } from "./recipes.ts";
import type { VoiceHandle, VoiceSource, VoiceStartRequest, VoiceType } from "./voice-source.ts";

const MAX_VOICES = 24;

/** How long a note sounds that is asked to end before it begins: just long enough to be heard. */
const SHORTEST_SECONDS = 0.04;

/**
 * The notes that are held, by their voice ids. Times are engine seconds; without one, now is meant. When too
 * many notes are held, one ends for the new one: the first that began where most are held. So chords get thinner, and no
 * instrument falls silent. Muted channels give way to all others.
 */
export class VoicePool {
  #source: VoiceSource;
  readonly #now: () => number;
  readonly #isMuted: (channel: number) => boolean;
  readonly #voices = new Map<string, HeldVoice>();

  constructor(source: VoiceSource, now: () => number, isMuted: (channel: number) => boolean) {
    this.#source = source;
    this.#now = now;
    this.#isMuted = isMuted;
  }

  /** A note that is still held under the id ends first. */
  noteOn(
    id: string,
    midiKey: number,
    velocity: number,
    atTime = this.#now(),
    articulation?: NoteArticulation,
  ): void {
    this.noteOff(id, atTime);
    const channel = channelOfVoiceId(id);
    if (this.#voices.size >= MAX_VOICES) {
      const unheard = this.#nextToEnd(this.#isMuted);
      if (unheard === undefined && this.#isMuted(channel)) return;
      this.noteOff(unheard ?? this.#nextToEnd()!, atTime);
    }
    const handle = this.#source.start({ midiKey, velocity, atTime, articulation, channel });
    this.#voices.set(id, { handle, startedAt: atTime });
  }

  /**
   * With `isStruckAgain`, the same key begins another note at that time. A note that is yet to begin may be asked to end
   * before, when the song gets faster meanwhile: it is heard all the same.
   */
  noteOff(id: string, atTime = this.#now(), isStruckAgain = false): void {
    const voice = this.#voices.get(id);
    if (!voice) return;
    const { handle, startedAt } = voice;
    const end = atTime < startedAt ? startedAt + SHORTEST_SECONDS : atTime;
    if (isStruckAgain && handle.leave) handle.leave(end);
    else handle.stop(end);
    this.#voices.delete(id);
  }

  pitchBend(id: string, semitones: number, atTime = this.#now()): void {
    this.#voices.get(id)?.handle.bend(semitones, atTime);
  }

  reexcite(id: string, intensity: number, atTime = this.#now()): void {
    this.#voices.get(id)?.handle.reexcite?.(intensity, atTime);
  }

  /** Also ends what is no longer held but still sounds, or is yet to start. */
  allNotesOff(): void {
    const now = this.#now();
    for (const { handle } of this.#voices.values()) handle.stop(now);
    this.#voices.clear();
    this.#source.allNotesOff?.();
  }

  /** Silences and ends the old source. */
  setSource(source: VoiceSource): void {
    this.allNotesOff();
    this.#source.dispose?.();
    this.#source = source;
  }

  /** The id of the note to end first, among those on the channels asked for. */
  #nextToEnd(isAskedFor: (channel: number) => boolean = () => true): string | undefined {
    const voices = [...this.#voices].map(([id, { startedAt }]) => ({
      id,
      startedAt,
      channel: channelOfVoiceId(id),
    }));
    const heldOn = (channel: number) => voices.filter((voice) => voice.channel === channel).length;
    const [first] = voices
      .filter(({ channel }) => isAskedFor(channel))
      .sort((a, b) => heldOn(b.channel) - heldOn(a.channel) || a.startedAt - b.startedAt);
    return first?.id;
  }
}

interface HeldVoice {
  readonly handle: VoiceHandle;
  readonly startedAt: number;
}

/** Voice ids begin with the index of their track. */
export const channelOfVoiceId = (id: string): number => Number(/^\d+/.exec(id)?.[0] ?? 0);

/** What each channel plays, at every moment. */
export interface ChannelInstruments {
  /** The General MIDI programs of channels without strings. */
  readonly programs: ReadonlyMap<number, number>;
  /** The strings of the others, and those that the hand damps for dead notes where a program plays all else. */
  readonly instruments: ReadonlyMap<number, InstrumentProfile>;
}

/** By which recipe a channel plays a note; null for strings. */
export function recipeFor(
  channel: number,
  articulation: NoteArticulation | undefined,
  { programs, instruments }: ChannelInstruments,
): InstrumentRecipe | null {
  const program = programs.get(channel);
  const isThud = articulation?.dead === true && instruments.has(channel);
  return program === undefined || isThud ? null : recipeOfProgram(program);
}

/**
 * Whether a channel's note sounds for as long as it is held, also with strings of that type. Those that only ring on don't
 * count: struck together, they would be much louder than what is left of them.
 */
export function isHeldNote(
  channel: number,
  articulation: NoteArticulation | undefined,
  settings: ChannelInstruments & { readonly voiceType: VoiceType },
): boolean {
  const recipe = recipeFor(channel, articulation, settings);
  return recipe ? isHeld(recipe) : settings.voiceType === "subtractive" && !articulation?.letRing;
}

/** Plays a channel by its program's recipe where there is one, and everything else on strings. */
export function createInstrumentRouter(
  strings: VoiceSource,
  oscillators: InstrumentVoiceSource,
  channels: ChannelInstruments,
): VoiceSource {
  const latenessOf = createStroke();
  return {
    type: strings.type,
    start(request) {
      const recipe = recipeFor(request.channel, request.articulation, channels);
      if (recipe) {
        const voice = oscillators.start(request, recipe);
        return isHeld(recipe) ? onKey(voice, request.atTime) : voice;
      }
      const lateness = latenessOf(request);
      const instrument = channels.instruments.get(request.channel);
      const note = { ...request, ...instrument, atTime: request.atTime + lateness };
      return later(strings.start(note), lateness);
    },
    stringKernelSource: () => strings.stringKernelSource?.() ?? "unavailable",
    allNotesOff() {
      strings.allNotesOff?.();
      oscillators.allNotesOff();
    },
    setMixer(channel, state) {
      strings.setMixer?.(channel, state);
      oscillators.setMixer(channel, state);
    },
    setChannelTone(channel, cutoffHz) {
      strings.setChannelTone?.(channel, cutoffHz);
      oscillators.setChannelTone(channel, cutoffHz);
    },
    setChannelOutputs: (outputs) => strings.setChannelOutputs?.(outputs),
    dispose() {
      strings.dispose?.();
      oscillators.dispose();
    },
  };
}

/** A finger leaves its key so long before it strikes that again; a short note sounds for most of its time. */
const LEAVING_SECONDS = 0.025;
const LONGEST_LEAVING_SHARE = 0.25;

const onKey = (voice: VoiceHandle, startAt: number): VoiceHandle => ({
  ...voice,
  leave: (atTime) =>
    voice.stop(atTime - Math.min(LEAVING_SECONDS, LONGEST_LEAVING_SHARE * (atTime - startAt))),
});

/** What a hand takes from one string of a chord to the next. */
const STRING_SECONDS = 0.0035;
const MOST_STRINGS = 6;

/** Gives how much later each note sounds than it is asked for: no hand strikes all strings of a chord at once. */
function createStroke(): (request: Pick<VoiceStartRequest, "channel" | "atTime">) => number {
  const chords = new Map<number, { readonly atTime: number; readonly struck: number }>();
  return ({ channel, atTime }) => {
    const chord = chords.get(channel);
    const struck = chord?.atTime === atTime ? Math.min(chord.struck + 1, MOST_STRINGS - 1) : 0;
    chords.set(channel, { atTime, struck });
    return struck * STRING_SECONDS;
  };
}

/** The same note, with everything that happens to it so many seconds later. */
const later = (voice: VoiceHandle, seconds: number): VoiceHandle =>
  seconds === 0
    ? voice
    : {
        stop: (atTime) => voice.stop(atTime + seconds),
        bend: (semitones, atTime) => voice.bend(semitones, atTime + seconds),
        reexcite: (intensity, atTime) => voice.reexcite?.(intensity, atTime + seconds),
      };
