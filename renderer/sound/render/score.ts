import { LOOKAHEAD_SECONDS, type SequenceDocument, SequenceScheduler } from "@quavrelle/sequence";
import { PedalboardEngine } from "../engine/pedalboard-engine.ts";
import type { KarplusWorkletCommand } from "../kernel/worklet-messages.ts";
import type { TrackRoute } from "../rack/routes.ts";
import { type OfflineRenderRequest, setEngineToSong } from "../song-sound.ts";
import { createDrumStrokes } from "../voices/drum-strokes.ts";
import { createPluckTakes, pluckNameOf } from "../voices/karplus-source.ts";
import type { InstrumentRecipe } from "../voices/recipes.ts";
import type { VoiceHandle, VoiceStartRequest, VoiceType } from "../voices/voice-source.ts";
import { createStringCommands } from "../voices/worklet-source.ts";
import type { DrumHit } from "./drum-player.ts";

/** Of everything that is rendered. */
export const SAMPLE_RATE = 44_100;

/** All that one track plays, and through what. Times are seconds of the engine's clock. */
export interface TrackScore {
  readonly strings: KarplusWorkletCommand[];
  readonly drums: DrumHit[];
  readonly notes: RecordedNote[];
  /** Undefined for a track without pedals. The first one is there from the beginning. */
  readonly routes: { readonly from: number; readonly route: TrackRoute | undefined }[];
}

/** A note that audio nodes play. */
interface RecordedNote {
  readonly request: VoiceStartRequest;
  /** Null for strings. */
  readonly recipe: InstrumentRecipe | null;
  /** What happens to it after its start, in that order. */
  readonly moves: ((voice: VoiceHandle, clock: Clock) => void)[];
  endsAt: number;
}

/** Longer than any note rings on after its end. */
export const RELEASE_SECONDS = 3;

/** Gives what another clock shows at a time. */
type Clock = (time: number) => number;

/**
 * A clock that begins later, at a frame. What begins on a frame, or just behind one, begins there on this clock, too: the
 * difference alone would place every other note a frame away.
 */
export const clockFrom =
  (frame: number): Clock =>
  (time) => {
    const moved = time - frame / SAMPLE_RATE;
    const error = Math.ceil(moved * SAMPLE_RATE) - (Math.ceil(time * SAMPLE_RATE) - frame);
    return moved - (Math.sign(error) * 1e-6) / SAMPLE_RATE;
  };

const isWorkletPlaying = ({ strings }: TrackScore): boolean => strings.some(({ type }) => type === "noteOn");

export const isKernelPlaying = (score: TrackScore): boolean =>
  score.drums.length > 0 || isWorkletPlaying(score);

export const hasStringNotes = ({ notes }: TrackScore): boolean => notes.some(({ recipe }) => recipe === null);

/** Whether strings are plucked, by whomever. */
export const isPlucked = (score: TrackScore): boolean => isWorkletPlaying(score) || hasStringNotes(score);

export const isPlaying = (score: TrackScore): boolean => isKernelPlaying(score) || score.notes.length > 0;

/** When the music begins on the engine's clock: its compressors need a third of a second to come to full level. */
export const PRE_ROLL_SECONDS = 0.5;

/** The song is handed over in steps of this. */
const STEP_SECONDS = 0.05;

/**
 * Writes down what the tracks of a song play. An engine hears the whole song as in playback, so that notes give way to
 * each other and take turns in the same way, and only what would sound is recorded instead.
 */
export async function scoreOf(
  document: SequenceDocument,
  request: OfflineRenderRequest,
  context: OfflineAudioContext,
): Promise<readonly TrackScore[]> {
  const score = request.song.tracks.map(
    (): TrackScore => ({ strings: [], drums: [], notes: [], routes: [] }),
  );
  const engine = new PedalboardEngine({
    createContext: () => context,
    autoResume: false,
    players: recordersFor(score, request.voiceType),
  });
  setEngineToSong(engine, () => request);
  await engine.enable();

  const noteRoutes = (from: number) => {
    const routes = engine.currentTrackRoutes();
    score.forEach((track, index) => {
      const route = routes.get(index);
      if (track.routes.length === 0 || track.routes.at(-1)!.route !== route)
        track.routes.push({ from, route });
    });
  };
  noteRoutes(0);
  const scheduler = new SequenceScheduler(document, { lookaheadSeconds: LOOKAHEAD_SECONDS + STEP_SECONDS });
  scheduler.reset(0);
  const listen = (position: number) => {
    for (const { messages, atTime } of scheduler.advance(position, position + PRE_ROLL_SECONDS, 1)) {
      engine.handleMessages(messages, atTime);
      // As long ahead as in playback, so that the pedals change at the same moment.
      if (messages.some(({ kind }) => kind === "trackSound")) noteRoutes(atTime - LOOKAHEAD_SECONDS);
    }
  };
  listen(0);
  for (let step = 1; step * STEP_SECONDS < PRE_ROLL_SECONDS + document.duration; step += 1) {
    const position = step * STEP_SECONDS - PRE_ROLL_SECONDS;
    if (position > 0) listen(position);
  }
  await engine.dispose();
  return score;
}

function recordersFor(score: readonly TrackScore[], voiceType: VoiceType) {
  const nextTake = createPluckTakes();
  const strokeOf = createDrumStrokes();
  const nothing = () => {};
  const record = (request: VoiceStartRequest, recipe: InstrumentRecipe | null): VoiceHandle => {
    const note: RecordedNote = { request, recipe, moves: [], endsAt: Number.POSITIVE_INFINITY };
    score[request.channel]!.notes.push(note);
    return {
      stop(atTime) {
        note.endsAt = Math.min(note.endsAt, atTime);
        note.moves.push((voice, clock) => voice.stop(clock(atTime)));
      },
      bend: (semitones, atTime) => note.moves.push((voice, clock) => voice.bend(semitones, clock(atTime))),
    };
  };
  return {
    strings:
      voiceType === "workletKarplus"
        ? createStringCommands(recordStrings(score))
        : {
            type: voiceType,
            start: (note: VoiceStartRequest) => record({ ...note, take: nextTake(pluckNameOf(note)) }, null),
          },
    instruments: {
      start: record,
      allNotesOff: nothing,
      setMixer: nothing,
      setChannelTone: nothing,
      dispose: nothing,
    },
    drums: {
      kernelSource: "wasm",
      hit(drum: number, velocity: number, at = 0, track = 0) {
        const stroke = strokeOf(drum, velocity);
        if (stroke) score[track]!.drums.push({ ...stroke, at });
      },
      setMixer: nothing,
      allNotesOff: nothing,
      dispose: nothing,
    },
  } as const;
}

/** Gives each track its own commands, but for its place in the mix: it gets that when it is rendered. */
function recordStrings(score: readonly TrackScore[]): (command: KarplusWorkletCommand) => void {
  const trackOfNote: number[] = [];
  return (command) => {
    if (command.type === "setChannelMixer") return;
    if (command.type === "noteOn") trackOfNote[command.id] = command.channel;
    const track =
      "channel" in command ? command.channel : "id" in command ? trackOfNote[command.id] : undefined;
    if (track !== undefined) score[track]?.strings.push(command);
  };
}
