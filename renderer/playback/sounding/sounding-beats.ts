import {
  leadingCount,
  midiVelocity,
  type SequenceDocument,
  type SequenceSource,
  type SoundingAddress,
} from "@quavrelle/sequence";

/** One sound of a track; times in seconds. */
interface Sound {
  readonly source: SequenceSource;
  readonly start: number;
  end: number;
  /** 1 to 127. */
  readonly velocity: number;
  /** When it slides on to the next note of its string. */
  readonly slides: number[];
}

/** A beat, or the grace notes of one, while any of its notes sounds. */
export interface SoundingBeat {
  readonly address: SoundingAddress;
  readonly startedAt: number;
  readonly endsAt: number;
  /** No other beat started later; several can be current at once. */
  readonly isCurrent: boolean;
  /** That of its loudest note, 1 to 127. */
  readonly velocity: number;
  /** How many notes each string has slid on since the beat. */
  readonly slides: ReadonlyMap<number, number>;
}

/** Finds what a track sounds at any time. Made once for a document, since it is asked at every frame. */
export class TrackSounds {
  /** Ascending by start. */
  readonly #sounds: readonly Sound[];
  /** The latest end of each sound and all before it, so that a search knows when to stop. */
  readonly #latestEnds: readonly number[];

  constructor(document: SequenceDocument, trackIndex: number) {
    this.#sounds = soundsOf(document, trackIndex);
    let latest = 0;
    this.#latestEnds = this.#sounds.map(({ end }) => {
      latest = Math.max(latest, end);
      return latest;
    });
  }

  /** In the order in which they started. A note sounds from its start until just before its end. */
  beatsAt(seconds: number): readonly SoundingBeat[] {
    const beats = new Map<string, SoundingBeat>();
    for (const sound of this.#soundingAt(seconds)) {
      const { address } = sound.source;
      const { trackIndex, barIndex, voiceIndex, beatIndex, isGrace = false } = address;
      const key = [trackIndex, barIndex, voiceIndex, beatIndex, isGrace].join(":");
      beats.set(key, joined(beats.get(key), sound, seconds));
    }
    const latest = Math.max(...[...beats.values()].map(({ startedAt }) => startedAt));
    return [...beats.values()].map((beat) => ({ ...beat, isCurrent: beat.startedAt === latest }));
  }

  #soundingAt(seconds: number): readonly Sound[] {
    const sounding: Sound[] = [];
    let index = leadingCount(this.#sounds, ({ start }) => start <= seconds) - 1;
    for (; index >= 0 && this.#latestEnds[index]! > seconds; index -= 1) {
      if (this.#sounds[index]!.end > seconds) sounding.push(this.#sounds[index]!);
    }
    return sounding.reverse();
  }
}

function soundsOf({ events }: SequenceDocument, trackIndex: number): readonly Sound[] {
  const voices = new Map<string, Sound>();
  const sounds: Sound[] = [];
  for (const event of events) {
    if (event.kind === "noteOff") {
      const voice = voices.get(event.voiceId);
      if (voice) voice.end = event.at;
    } else if (event.kind === "reexcite") voices.get(event.voiceId)?.slides.push(event.at);
    else if ((event.kind === "noteOn" || event.kind === "drumHit") && event.trackIndex === trackIndex) {
      const end = event.kind === "drumHit" ? event.at + event.duration : Number.POSITIVE_INFINITY;
      const velocity = midiVelocity(event.velocity);
      const sound: Sound = { source: event.source, start: event.at, end, velocity, slides: [] };
      sounds.push(sound);
      if (event.kind === "noteOn") voices.set(event.voiceId, sound);
    }
  }
  return sounds;
}

function joined(beat: SoundingBeat | undefined, sound: Sound, seconds: number): SoundingBeat {
  const { source, start, end, velocity } = sound;
  const slides = new Map(beat?.slides);
  if (source.string !== undefined)
    slides.set(source.string, sound.slides.filter((at) => at <= seconds).length);
  return {
    address: beat?.address ?? source.address,
    startedAt: Math.min(start, beat?.startedAt ?? start),
    endsAt: Math.max(end, beat?.endsAt ?? end),
    isCurrent: false,
    velocity: Math.max(velocity, beat?.velocity ?? 0),
    slides,
  };
}
