import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { dialogStore, isDialogOpen } from "../../dialogs/frame/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { CaptureAnalyzer, type CaptureOptions } from "../analysis/capture-analyzer.ts";
import type { PendingNote } from "../analysis/note-gate.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { audioDialStore } from "../dial/audio-dial-store.ts";
import { matchDialString } from "../dial/trigger.ts";
import { type Ear, type InputEngine, type Listening, listen } from "../session/listen.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { captureOptionsForTrack } from "./capture-options.ts";
import { captureStore } from "./capture-store.ts";
import { commitCapturedNote } from "./commit-note.ts";

/** What keeps note input from listening, or how it listens to the track at the cursor. */
type Task =
  "off" | "inputOff" | "nonString" | { readonly trackIndex: number; readonly options: CaptureOptions };

/** Writes what is played while note input is on, with the track, the settings and the device as they are then. */
export function enterPlayedNotes(getEngine: () => InputEngine): () => void {
  let listening: Listening | null = null;
  let current = "";
  const update = () => {
    const task = readTask();
    const key = JSON.stringify(task);
    if (key === current) return;
    current = key;
    if (typeof task !== "string") {
      // What kept it from listening is over.
      captureStore.setState({ rejection: null });
      if (listening) listening.renew();
      else listening = listen("capture", getEngine, hearNotes);
      return;
    }
    listening?.end();
    listening = null;
    if (task === "off") captureStore.clear();
    else captureStore.noteRejected(task);
  };
  update();
  const ends = [
    captureStore.subscribe(update),
    audioInputStore.subscribe(update),
    scoreStore.subscribe(update),
    dialogStore.subscribe((state) => {
      if (!isDialogOpen(state)) captureStore.dismissRejection("dialog");
    }),
    playbackStore.subscribe(({ isPlaying }) => {
      if (!isPlaying) captureStore.dismissRejection("playing");
    }),
  ];
  return () => {
    for (const end of ends) end();
    listening?.end();
  };
}

function readTask(): Task {
  if (!captureStore.getState().isOn) return "off";
  if (!audioInputStore.getState().isEnabled) return "inputOff";
  const { trackIndex } = scoreStore.getState().selection.focus;
  const track = focusedTrack();
  return track && isStringsTrack(track)
    ? { trackIndex, options: captureOptionsForTrack(track) }
    : "nonString";
}

function hearNotes(input: AnalysisInput): Ear {
  const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(focusedTrack()!));
  captureStore.setListening(true);
  return {
    hear: () => {
      for (const { note, pending } of analyzer.analyze()) {
        if (note) commitCapturedNote(note);
        if (audioDialStore.getState().dial) audioDialStore.setPending(pending && onDial(pending));
      }
    },
    dispose: () => {
      analyzer.dispose();
      captureStore.setListening(false);
    },
  };
}

function onDial(pending: PendingNote) {
  const track = focusedTrack();
  return { ...pending, string: track ? matchDialString(pending.midi, track) : null };
}

const focusedTrack = (): TrackModel | undefined => {
  const { model, selection } = scoreStore.getState();
  return model.tracks[selection.focus.trackIndex];
};
