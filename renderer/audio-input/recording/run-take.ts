import type { CursorPosition, SongModel } from "@quavrelle/model";
import { type PedalboardEngine, recordingLatencySeconds } from "../../audio/index.ts";
import { CaptureAnalyzer } from "../analysis/capture-analyzer.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { captureOptionsForTrack } from "../entry/capture-options.ts";
import { audioInputLatencyMs } from "../session/audio-input-session.ts";
import { type Ear, listen } from "../session/listen.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import type { FretPosition } from "../strings/positions.ts";
import type { StringStiffness } from "../strings/stiffness.ts";
import { clicksOfTake, type RecordingPosition } from "./clicks.ts";
import { createTakePlacer } from "./place-take.ts";
import { type RecordedTake, TakeRecorder } from "./take-recorder.ts";

export type RecordingEngine = Pick<
  PedalboardEngine,
  "audioContext" | "inputNode" | "handleMessages" | "latencyInfo"
>;

/** What a take is made for. It stays the same to the end, whatever happens in the window. */
export interface TakeRequest {
  readonly song: SongModel;
  /** The first beat of the bar where it begins, in its voice and on the string where the hand is. */
  readonly cursor: CursorPosition;
  readonly stiffness: StringStiffness;
  readonly secondsPerQuarter: number;
}

/** What a running take shows. */
export interface RecordingReadout {
  /** Null before the first click. */
  readonly position: RecordingPosition | null;
  readonly noteCount: number;
  readonly lastMidi: number | null;
  /** Where the last note was played; each has its own number. */
  readonly flash: (FretPosition & { readonly serial: number }) | null;
}

export const EMPTY_READOUT: RecordingReadout = { position: null, noteCount: 0, lastMidi: null, flash: null };

export interface RunningTake {
  /** Ends it. Null when nothing has been heard yet, not even the first click. */
  stop(): RecordedTake | null;
}

/** Records as soon as there is an input, and calls `show` whenever there is something new. */
export function runTake(
  getEngine: () => RecordingEngine,
  { song, cursor, stiffness, secondsPerQuarter }: TakeRequest,
  show: (readout: RecordingReadout) => void,
): RunningTake {
  const { trackIndex, barIndex } = cursor;
  const track = song.tracks[trackIndex]!;
  const placeOf = createTakePlacer(song, cursor, stiffness);
  let recorder: TakeRecorder | null = null;
  let now = () => 0;
  let readout = EMPTY_READOUT;

  const begin = ({ context, isVirtual }: AnalysisInput): TakeRecorder => {
    now = () => context.currentTime;
    return new TakeRecorder({
      now: now(),
      clicks: clicksOfTake(song, barIndex, secondsPerQuarter),
      click: (isDownbeat, at) => {
        if (!isVirtual) getEngine().handleMessages([{ kind: "metronomeTick", isDownbeat }], at);
      },
      latencySeconds: isVirtual ? 0 : latencyOf(getEngine(), trackIndex),
    });
  };
  const update = ({ position, onsets }: TakeRecorder): void => {
    const isNew = position !== readout.position || onsets.length > readout.noteCount;
    if (!isNew) return;
    const places = onsets.slice(readout.noteCount).map(placeOf);
    const place = places.at(-1);
    readout = {
      position,
      noteCount: onsets.length,
      lastMidi: onsets.at(-1)?.midi ?? null,
      flash: place === undefined ? readout.flash : place && { ...place, serial: onsets.length },
    };
    show(readout);
  };
  const makeEar = (input: AnalysisInput): Ear => {
    const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(track));
    // Another device may take over in the middle of a take.
    const take = recorder ?? begin(input);
    recorder = take;
    return {
      hear: () => {
        for (const analysis of analyzer.analyze()) take.hear(analysis, analyzer.frameSeconds);
        update(take);
      },
      dispose: () => analyzer.dispose(),
    };
  };

  const listening = listen("recording", getEngine, makeEar);
  return {
    stop: () => {
      const take = recorder?.stop(now()) ?? null;
      listening.end();
      return take;
    },
  };
}

/** How late a note comes in, against the clicks that were played to. */
function latencyOf(engine: RecordingEngine, trackIndex: number): number {
  const latency = engine.latencyInfo(trackIndex);
  const inputMs = audioInputLatencyMs();
  return recordingLatencySeconds(
    {
      baseSeconds: latency?.baseLatency ?? 0,
      outputSeconds: latency?.outputLatency ?? 0,
      inputSeconds: inputMs === null ? null : inputMs / 1000,
    },
    audioInputStore.getState().recordingOffsetMs,
  );
}
