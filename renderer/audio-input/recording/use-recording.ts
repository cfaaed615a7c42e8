import {
  type CursorPosition,
  collapseTo,
  normalizeRange,
  type SongModel,
  toMainBeat,
} from "@quavrelle/model";
import { tempoAtBarStart } from "@quavrelle/sequence";
import { useEffect, useState } from "react";
import { holdSelection, scoreStore } from "../../editing/index.ts";
import { playbackStore } from "../../state/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { stiffnessForTrack } from "../guitars.ts";
import { endTake, type RecordedTake, takeStore } from "../input-stores.ts";
import {
  createTakePlacer,
  EMPTY_READOUT,
  type RecordingEngine,
  type RecordingReadout,
  runTake,
  type TakeRequest,
} from "./take.ts";
import { GRID_TICKS, quantizeTake, recordTakeCommand, takeBarCount } from "./take-bars.ts";

/** What a take left in the score; bars from 0. */
export interface TakeResult {
  readonly written: number;
  /** Notes that the instrument doesn't have. */
  readonly skipped: number;
  readonly fromBar: number;
  readonly toBar: number;
}

type RecordingPhase =
  /** After a take with nothing to write, `missed` says how many notes it had that the instrument lacks. */
  | { readonly kind: "ready"; readonly missed: number | null }
  | { readonly kind: "recording"; readonly request: TakeRequest }
  | { readonly kind: "done"; readonly result: TakeResult; readonly before: SongModel };

interface Recording {
  readonly phase: RecordingPhase;
  readonly readout: RecordingReadout;
  /** Where the next take begins, from 0. */
  readonly startBar: number;
  readonly start: () => void;
  /** Ends the take and writes it into the score. */
  readonly write: () => void;
  readonly discard: () => void;
  /** Takes the last take out of the score; the next one begins in its place. */
  readonly undo: () => void;
}

const READY: RecordingPhase = { kind: "ready", missed: null };

/** Takes, one after the other: the first begins with the selection, each other one where the last one ended. */
export function useRecording(getEngine: () => RecordingEngine, stopPlayback: () => void): Recording {
  const [startBar, setStartBar] = useState(
    () => normalizeRange(scoreStore.getState().selection).startBarIndex,
  );
  const [phase, setPhase] = useState<RecordingPhase>(READY);
  const [readout, setReadout] = useState(EMPTY_READOUT);
  useEffect(() => () => void endTake(), []);

  const writeFrom = (request: TakeRequest, cursor: CursorPosition) => {
    const recorded = endTake();
    // The score takes no edits while it plays, and a take can't be played again.
    if (playbackStore.getState().isPlaying) stopPlayback();
    const { model: before } = scoreStore.getState();
    const result = recorded ? writeTake(recorded, { ...request, cursor }) : NOTHING;
    const isWritten = result.written > 0;
    setPhase(isWritten ? { kind: "done", result, before } : { kind: "ready", missed: result.skipped });
    if (isWritten) setStartBar(result.toBar + 1);
  };

  return {
    phase,
    readout,
    startBar,
    start: () => {
      const request = requestTake(startBar);
      setReadout(EMPTY_READOUT);
      setPhase({ kind: "recording", request });
      const running = runTake(getEngine, request, setReadout);
      const letGo = holdSelection(collapseTo(request.cursor));
      // Written from the start of the bar on in which it began, wherever that stands by then.
      const cursorNow = () => {
        const { focus } = letGo();
        const barIndex = focus.barIndex < 0 ? request.cursor.barIndex : focus.barIndex;
        return { ...focus, barIndex, beatIndex: 0 };
      };
      const write = () => writeFrom(request, cursorNow());
      // Nobody can go on playing to clicks that have stopped: what was played by then is written.
      const leaveInput = audioInputStore.subscribe(({ error }) => {
        if (error) write();
      });
      const stop = () => {
        letGo();
        leaveInput();
        return running.stop();
      };
      takeStore.setState({ take: { stop, write } });
    },
    write: () => takeStore.getState().take?.write(),
    discard: () => {
      endTake();
      setPhase(READY);
    },
    undo: () => {
      if (phase.kind !== "done") return;
      scoreStore.undo();
      // While the song plays nothing is undone, and what an AI client has written since goes first.
      if (scoreStore.getState().model !== phase.before) return;
      setStartBar(phase.result.fromBar);
      setPhase(READY);
    },
  };
}

function requestTake(barIndex: number): TakeRequest {
  const { model: song, selection } = scoreStore.getState();
  const { guitars, activeGuitarId, recordingGrid, recordingSpeed } = audioInputStore.getState();
  const cursor = { ...toMainBeat(selection.focus), barIndex, beatIndex: 0 };
  return {
    song,
    cursor,
    stiffness: stiffnessForTrack(song.tracks[cursor.trackIndex]!, guitars, activeGuitarId),
    secondsPerQuarter: 60 / (tempoAtBarStart(song, barIndex) * recordingSpeed),
    grid: recordingGrid,
  };
}

const NOTHING: TakeResult = { written: 0, skipped: 0, fromBar: 0, toBar: 0 };

/** Changes nothing where no note can be written. */
function writeTake(take: RecordedTake, request: TakeRequest): TakeResult {
  const { cursor, stiffness, secondsPerQuarter, grid } = request;
  const { model } = scoreStore.getState();
  const placeOf = createTakePlacer(model, cursor, stiffness);
  const notes = quantizeTake(take, { secondsPerQuarter, gridTicks: GRID_TICKS[grid] }).map((note) => ({
    ...note,
    place: placeOf(note),
  }));
  const skipped = notes.filter(({ place }) => !place).length;
  if (!scoreStore.apply(recordTakeCommand(notes, cursor))) return { ...NOTHING, skipped };
  const barCount = takeBarCount(model, cursor.barIndex, notes);
  return {
    written: notes.length - skipped,
    skipped,
    fromBar: cursor.barIndex,
    toBar: cursor.barIndex + barCount - 1,
  };
}
