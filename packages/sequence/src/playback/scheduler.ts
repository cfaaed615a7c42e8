import type {
  NoteOnEvent,
  SequenceArticulation,
  SequenceDocument,
  SequenceEvent,
} from "../document/sequence-document.ts";
import type { EngineMessage, EngineMessageBatch, NoteArticulation } from "./engine-messages.ts";
import { Upcoming } from "./upcoming.ts";

/** A voice that sounds, and what its pitch is made of: all in semitones. */
interface LiveVoice {
  readonly trackIndex: number;
  /** As the engine knows it. */
  readonly poolVoiceId: string;
  readonly baseKey: number;
  /** It follows the track's whammy bar. */
  readonly isCarrier: boolean;
  /** From its first key to the one that it has slid to. */
  legOffsetSemitones: number;
  bendSemitones: number;
  /** What the engine was told last. */
  emittedSemitones: number;
}

/**
 * Turns the events of a performance into messages for an audio engine, a little ahead of the position. It
 * has no clock and no engine: whoever drives it hands the batches on. After `reset` it no longer knows the
 * voices that sounded before, so the caller silences the engine.
 */
export class SequenceScheduler {
  readonly #upcoming: Upcoming<SequenceEvent>;
  readonly #live = new Map<string, LiveVoice>();
  readonly #trackBends = new Map<number, number>();

  constructor(document: SequenceDocument, options: { readonly lookaheadSeconds?: number } = {}) {
    this.#upcoming = new Upcoming(document.events, options.lookaheadSeconds);
  }

  get liveCount(): number {
    return this.#live.size;
  }

  /**
   * The messages that have come due since the last call, one batch for each moment. `position` and `ceiling`
   * are seconds of the song, and what lies at the ceiling or later waits. `engineTime` is the engine's clock
   * at the position.
   */
  advance(
    position: number,
    engineTime: number,
    speed: number,
    ceiling?: number,
  ): readonly EngineMessageBatch[] {
    return this.#upcoming
      .take(position, engineTime, speed, ceiling)
      .map(({ atTime, entries }) => ({ atTime, messages: entries.flatMap((event) => this.#convert(event)) }))
      .filter(({ messages }) => messages.length > 0);
  }

  /** Ends the voices that sound, and forgets them. */
  release(): readonly EngineMessage[] {
    const voices = [...this.#live.values()];
    this.#live.clear();
    return voices.map(({ poolVoiceId: voiceId }) => ({ kind: "noteOff", voiceId }));
  }

  /** Goes on from the position, or a little before it where the floor allows. */
  reset(position: number, floor?: number): void {
    this.#live.clear();
    this.#trackBends.clear();
    this.#upcoming.reset(position, floor);
  }

  #convert(event: SequenceEvent): readonly EngineMessage[] {
    switch (event.kind) {
      case "tempo":
        return [];
      case "soundChange":
        return [{ kind: "trackSound", trackIndex: event.trackIndex, program: event.midiProgram }];
      case "drumHit": {
        const { gmNumber: drum, velocity, trackIndex } = event;
        return [{ kind: "drumHit", drum, velocity, trackIndex }];
      }
      case "noteOn":
        return this.#noteOn(event);
      case "bend":
        if (event.voiceId === undefined) return this.#bendTrack(event.trackIndex, event.semitones);
        return this.#withVoice(event.voiceId, (voice) => {
          voice.bendSemitones = event.semitones;
          return this.#pitchBendOf(voice);
        });
      case "noteOff":
        return this.#withVoice(event.voiceId, ({ poolVoiceId }) => {
          this.#live.delete(event.voiceId);
          return [{ kind: "noteOff", voiceId: poolVoiceId }];
        });
      case "reexcite":
        return this.#withVoice(event.voiceId, (voice) => {
          voice.legOffsetSemitones = event.key - voice.baseKey;
          const { poolVoiceId: voiceId } = voice;
          return [{ kind: "reexcite", voiceId, intensity: event.intensity }, ...this.#pitchBendOf(voice)];
        });
    }
  }

  /** Nothing for a voice that does not sound, or started before the last reset. */
  #withVoice(
    voiceId: string,
    convert: (voice: LiveVoice) => readonly EngineMessage[],
  ): readonly EngineMessage[] {
    const voice = this.#live.get(voiceId);
    return voice ? convert(voice) : [];
  }

  #noteOn(event: NoteOnEvent): readonly EngineMessage[] {
    const { voiceId, trackIndex, key: midiKey, velocity } = event;
    const voice: LiveVoice = {
      trackIndex,
      poolVoiceId: `${trackIndex}:${voiceId}`,
      baseKey: midiKey,
      isCarrier: event.pitchControl === true,
      legOffsetSemitones: 0,
      bendSemitones: 0,
      emittedSemitones: 0,
    };
    this.#live.set(voiceId, voice);
    const articulation = toNoteArticulation(event.articulation);
    return [
      {
        kind: "noteOn",
        voiceId: voice.poolVoiceId,
        midiKey,
        velocity,
        ...(articulation && { articulation }),
      },
      ...this.#pitchBendOf(voice),
    ];
  }

  #bendTrack(trackIndex: number, semitones: number): readonly EngineMessage[] {
    this.#trackBends.set(trackIndex, semitones);
    return [...this.#live.values()]
      .filter((voice) => voice.trackIndex === trackIndex)
      .flatMap((voice) => this.#pitchBendOf(voice));
  }

  /** Brings the engine's voice to its pitch; nothing when it already has it. */
  #pitchBendOf(voice: LiveVoice): readonly EngineMessage[] {
    const whammy = voice.isCarrier ? (this.#trackBends.get(voice.trackIndex) ?? 0) : 0;
    const semitones = whammy + voice.bendSemitones + voice.legOffsetSemitones;
    if (semitones === voice.emittedSemitones) return [];
    voice.emittedSemitones = semitones;
    return [{ kind: "pitchBend", voiceId: voice.poolVoiceId, semitones }];
  }
}

/** What the engine is told of a note's playing: all but its vibrato, which comes as bends. */
function toNoteArticulation(articulation?: SequenceArticulation): NoteArticulation | undefined {
  if (!articulation) return undefined;
  const { vibrato: _vibrato, ...flags } = articulation;
  return Object.keys(flags).length > 0 ? flags : undefined;
}
