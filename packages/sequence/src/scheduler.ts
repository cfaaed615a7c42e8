import { leadingCount } from "@quavrelle/model";
import type {
  BeatGridEntry,
  DrumHitEvent,
  NoteArticulation,
  NoteOnEvent,
  SequenceArticulation,
  SequenceDocument,
  SequenceEvent,
} from "./sequence-document.ts";
import { soundsUnderWay } from "./starting-point.ts";

/**
 * Turns the events of a performance into messages for an audio engine, a little ahead of the position. It
 * has no clock and no engine: whoever drives it hands the batches on. After `reset` it no longer knows the
 * voices that sounded before, so the caller silences the engine.
 */
export class SequenceScheduler {
  readonly #document: SequenceDocument;
  readonly #lookaheadSeconds: number | undefined;
  readonly #upcoming: Upcoming<SequenceEvent>;
  /** The notes that sound already where playing begins. */
  #underWay = new Upcoming<SequenceEvent>([]);
  readonly #live = new Map<string, LiveVoice>();
  readonly #trackBends = new Map<number, number>();
  /** Before it only grace notes sound: those that lead to where playing begins. */
  #start = 0;
  #silentTracks: ReadonlySet<number> = new Set();

  constructor(document: SequenceDocument, options: { readonly lookaheadSeconds?: number } = {}) {
    this.#document = document;
    this.#lookaheadSeconds = options.lookaheadSeconds;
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
    const batches = this.#underWay.take(position, engineTime, speed, ceiling).map(
      ({ atTime, entries }): EngineMessageBatch => ({
        atTime,
        messages: entries.flatMap((event) => this.#convert(event)).map(asHeld),
      }),
    );
    for (const { atTime, entries } of this.#upcoming.take(position, engineTime, speed, ceiling)) {
      const struck = new Set(entries.map((event) => (event.kind === "noteOn" ? keyOf(event) : undefined)));
      batches.push({ atTime, messages: entries.flatMap((event) => this.#convert(event, struck)) });
    }
    return batches.filter(({ messages }) => messages.length > 0);
  }

  /**
   * Passes over what lies before the position and nobody has asked for. Gives what has to be made up for: notes that should
   * still sound there are struck late, and those that sound go on, end and are bent as they should have been by then.
   */
  catchUp(position: number): readonly EngineMessage[] {
    const begun = this.#underWay.takeBefore(position);
    const missed = this.#upcoming.takeBefore(position);
    const ended = new Set(missed.map((event) => (event.kind === "noteOff" ? event.voiceId : undefined)));
    const madeUpFor = (events: readonly SequenceEvent[]) =>
      events
        .filter(
          (event) => !(event.kind === "drumHit" || (event.kind === "noteOn" && ended.has(event.voiceId))),
        )
        .flatMap((event) => this.#convert(event))
        .filter(({ kind }) => kind !== "reexcite");
    return [...madeUpFor(begun).map(asHeld), ...madeUpFor(missed)];
  }

  /**
   * Ends the voices that sound, and forgets them: others begin there. With tracks, only theirs: they start no others from
   * then on.
   */
  release(tracks?: ReadonlySet<number>): readonly EngineMessage[] {
    const voices = [...this.#live].filter(([, { trackIndex }]) => !tracks || tracks.has(trackIndex));
    for (const [id] of voices) this.#live.delete(id);
    if (tracks) this.#silentTracks = tracks;
    return voices.map(([, { poolVoiceId: voiceId }]) => ({ kind: "noteOff", voiceId, isStruckAgain: true }));
  }

  /**
   * Goes on from the position, or a little before it where the floor allows. The grace notes of the last `leadIn` seconds
   * before the position sound in any case. Notes that have begun earlier and sound on there come as held ones.
   */
  reset(position: number, floor?: number, leadIn = 0): void {
    this.#live.clear();
    this.#trackBends.clear();
    this.#silentTracks = new Set();
    this.#start = startFor(position, floor);
    const first = Math.min(this.#start, position - leadIn);
    this.#upcoming.reset(first);
    const begun = soundsUnderWay(
      this.#document,
      position,
      (event) => event.at < (event.source.address.isGrace ? first : this.#start),
    );
    this.#underWay = new Upcoming(begun, this.#lookaheadSeconds);
  }

  /** `struck` are the keys that are struck at the same moment. */
  #convert(event: SequenceEvent, struck?: ReadonlySet<string | undefined>): readonly EngineMessage[] {
    switch (event.kind) {
      case "tempo":
        return [];
      case "soundChange":
        return [{ kind: "trackSound", trackIndex: event.trackIndex, program: event.midiProgram }];
      case "drumHit": {
        if (this.#isBeforeStart(event)) return [];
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
        return this.#withVoice(event.voiceId, ({ poolVoiceId: voiceId, trackIndex, ...voice }) => {
          this.#live.delete(event.voiceId);
          const isStruckAgain = struck?.has(
            keyOf({ trackIndex, key: voice.baseKey + voice.legOffsetSemitones }),
          );
          return [{ kind: "noteOff", voiceId, ...(isStruckAgain && { isStruckAgain }) }];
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

  #isBeforeStart({ at, source }: NoteOnEvent | DrumHitEvent): boolean {
    return at < this.#start && !source.address.isGrace;
  }

  #noteOn(event: NoteOnEvent): readonly EngineMessage[] {
    const { voiceId, trackIndex, key: midiKey, velocity } = event;
    if (this.#isBeforeStart(event) || this.#silentTracks.has(trackIndex)) return [];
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

/** Names the key of an instrument. */
const keyOf = ({ trackIndex, key }: Pick<NoteOnEvent, "trackIndex" | "key">): string =>
  `${trackIndex}:${key}`;

const asHeld = (message: EngineMessage): EngineMessage =>
  message.kind === "noteOn" ? { ...message, kind: "noteHeld" } : message;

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

/** What the engine is told of a note's playing: all but its vibrato, which comes as bends. */
function toNoteArticulation(articulation?: SequenceArticulation): NoteArticulation | undefined {
  if (!articulation) return undefined;
  const { vibrato: _vibrato, ...flags } = articulation;
  return Object.keys(flags).length > 0 ? flags : undefined;
}

/** The metronome's counterpart of the scheduler: turns the beats of a performance into ticks as they come due. */
export class MetronomeTicker {
  readonly #upcoming: Upcoming<BeatGridEntry>;

  constructor(beats: readonly BeatGridEntry[], lookaheadSeconds?: number) {
    this.#upcoming = new Upcoming(beats, lookaheadSeconds);
  }

  /** As the scheduler's `advance`. */
  advance(
    position: number,
    engineTime: number,
    speed: number,
    ceiling?: number,
  ): readonly EngineMessageBatch[] {
    return this.#upcoming.take(position, engineTime, speed, ceiling).map(({ atTime, entries }) => ({
      atTime,
      messages: entries.map(({ isDownbeat }) => ({ kind: "metronomeTick", isDownbeat })),
    }));
  }

  reset(position: number, floor?: number): void {
    this.#upcoming.reset(startFor(position, floor));
  }
}

/**
 * What the audio engine is asked to do. A `voiceId` names one sounding note from its noteOn to its noteOff;
 * it begins with the track's index and a colon.
 */
export type EngineMessage =
  | {
      /** "noteHeld" for one that has begun before: plucked and struck ones have faded by then, and stay silent. */
      readonly kind: "noteOn" | "noteHeld";
      readonly voiceId: string;
      /** 69 is the A at 440 Hz; fractions are allowed. */
      readonly midiKey: number;
      /** 0 to 1. */
      readonly velocity: number;
      readonly articulation?: NoteArticulation;
    }
  | {
      readonly kind: "noteOff";
      readonly voiceId: string;
      /** Its key is struck again at this very time. */
      readonly isStruckAgain?: true;
    }
  /** `semitones` is the voice's whole offset from its key, and replaces the one before. */
  | { readonly kind: "pitchBend"; readonly voiceId: string; readonly semitones: number }
  /** Strikes a string again that still sounds. */
  | { readonly kind: "reexcite"; readonly voiceId: string; readonly intensity: number }
  /** `drum` is a General MIDI percussion key. */
  | {
      readonly kind: "drumHit";
      readonly drum: number;
      readonly velocity: number;
      readonly trackIndex: number;
    }
  | { readonly kind: "metronomeTick"; readonly isDownbeat: boolean }
  /** The track changes its General MIDI program inside the song. */
  | { readonly kind: "trackSound"; readonly trackIndex: number; readonly program: number }
  | { readonly kind: "channelProgram"; readonly channel: number; readonly program: number | null }
  | { readonly kind: "allNotesOff" };

/** What is due at one moment, in this order. */
export interface EngineMessageBatch {
  /** Seconds on the engine's clock; a time that has passed means now. */
  readonly atTime: number;
  readonly messages: readonly EngineMessage[];
}

/** How far ahead of the position sounds are handed to the engine: seconds of the song at full speed. */
export const LOOKAHEAD_SECONDS = 0.12;

/** Playing from a place also sounds what lies so many seconds before it, so that its first note is not lost. */
const RESET_BACKOFF_SECONDS = 0.1;

/** A little before the position, but not before the floor. */
const startFor = (position: number, floor = Number.NEGATIVE_INFINITY): number =>
  Math.max(position - RESET_BACKOFF_SECONDS, floor);

/** Gives out a list that ascends by time as playback reaches it: every entry once, a little ahead. */
class Upcoming<Entry extends Timed> {
  readonly #entries: readonly Entry[];
  readonly #lookaheadSeconds: number;
  #index = 0;

  constructor(entries: readonly Entry[], lookaheadSeconds = LOOKAHEAD_SECONDS) {
    this.#entries = entries;
    this.#lookaheadSeconds = lookaheadSeconds;
  }

  /**
   * What has come due since the last call. `position` and `ceiling` are seconds of the song, and what lies
   * at the ceiling or later waits. `engineTime` is the engine's clock at the position; a speed of 0 or less
   * counts as 1.
   */
  take(
    position: number,
    engineTime: number,
    speed: number,
    ceiling = Number.POSITIVE_INFINITY,
  ): readonly Due<Entry>[] {
    const rate = speed > 0 ? speed : 1;
    const horizon = position + this.#lookaheadSeconds * rate;
    const due: { atTime: number; entries: Entry[] }[] = [];
    let last: Entry | undefined;
    for (let next = this.#entries[this.#index]; next && next.at <= horizon && next.at < ceiling; ) {
      if (next.at === last?.at) due.at(-1)!.entries.push(next);
      else due.push({ atTime: engineTime + Math.max(0, (next.at - position) / rate), entries: [next] });
      last = next;
      this.#index += 1;
      next = this.#entries[this.#index];
    }
    return due;
  }

  /** All that lies before a time and has not been given out. */
  takeBefore(time: number): readonly Entry[] {
    const first = this.#index;
    this.#index = Math.max(
      first,
      leadingCount(this.#entries, ({ at }) => at < time),
    );
    return this.#entries.slice(first, this.#index);
  }

  reset(start: number): void {
    this.#index = leadingCount(this.#entries, ({ at }) => at < start);
  }
}

interface Timed {
  readonly at: number;
}

/** The entries of one moment. */
interface Due<Entry> {
  /** Seconds on the engine's clock; never in the past. */
  readonly atTime: number;
  readonly entries: readonly Entry[];
}
