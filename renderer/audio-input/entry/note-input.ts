/*
 * Carries note input from a change in the stores to a note in the score. enterPlayedNotes boils
 * the stores down to a task and starts, renews or ends listening when that task changes; while
 * listening, hearNotes passes what the analyser finds to commitCapturedNote. Deciding is kept
 * apart from acting: planFor takes a snapshot of the stores, planAudioNote makes a plan from it,
 * and commitCapturedNote carries the plan out on the score, the dial or the capture store.
 */
import {
  type EditCommand,
  isStringsTrack,
  type Selection,
  type SongModel,
  type TrackModel,
} from "@quavrelle/model";
import { enterFret, scoreStore } from "../../editing/index.ts";
import { dialogStore, isDialogOpen, playbackStore } from "../../state/index.ts";
import {
  CaptureAnalyzer,
  type CaptureNoteEvent,
  type CaptureOptions,
  type PendingNote,
} from "../analysis/capture-analyzer.ts";
import { type InharmonicityEstimate, usableInharmonicity } from "../analysis/inharmonicity.ts";
import type { AnalysisInput } from "../analysis/sound-tap.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { audioDialStore, isAudioDialAccepting } from "../dial/dial.ts";
import {
  type AudioCommandTrigger,
  audioCommandTriggerReport,
  isAudioCommandTriggerUsable,
  matchDialString,
} from "../dial/layout.ts";
import { advanceFromCursor, selectDialString } from "../dial/run-command.ts";
import { type GuitarProfile, stiffnessForTrack } from "../guitars.ts";
import { type CaptureRejection, captureStore } from "../input-stores.ts";
import { captureOptionsForTrack, type Ear, type InputEngine, type Listening, listen } from "../listen.ts";
import { choosePosition, type FretPosition, previousFretOf } from "../positions.ts";

/** Writes what is played while note input is on, with the track, the settings and the device as they are then. */
export function enterPlayedNotes(getEngine: () => InputEngine): () => void {
  let listening: Listening | null = null;
  let current = "";
  const update = () => {
    const task = readTask();
    const key = JSON.stringify(task);
    // The stores report many changes that don't matter here, such as each edit of the score.
    // Comparing the task as JSON lets only a real change through.
    if (key === current) return;
    // Has to be set before any store is written: update is itself subscribed to captureStore, and
    // the nested call must find the key current, or it would act on the same task again and again.
    current = key;
    if (typeof task !== "string") {
      // What kept it from listening is over.
      captureStore.setState({ rejection: null });
      // A task that changes while listening, for example to another track, renews what is running
      // instead of starting a second listener.
      if (listening) listening.renew();
      else listening = listen("capture", getEngine, hearNotes);
      return;
    }
    listening?.end();
    listening = null;
    // The two tasks left here, inputOff and nonString, double as the rejection that the user is
    // shown.
    if (task === "off") captureStore.clear();
    else captureStore.noteRejected(task);
  };
  // Subscriptions report only later changes, so the state at the start is read once by hand.
  update();
  const ends = [
    captureStore.subscribe(update),
    audioInputStore.subscribe(update),
    scoreStore.subscribe(update),
    dialogStore.subscribe((state) => {
      // planAudioNote refuses notes while a dialog is open, and that reason is out of date once
      // none is. The same goes for playback below.
      if (!isDialogOpen(state)) captureStore.dismissRejection("dialog");
    }),
    playbackStore.subscribe(({ isPlaying }) => {
      if (!isPlaying) captureStore.dismissRejection("playing");
    }),
  ];
  return () => {
    // Unsubscribing comes first, so that what the ending writes to the stores no longer runs
    // update.
    for (const end of ends) end();
    listening?.end();
  };
}

/** What keeps note input from listening, or how it listens to the track at the cursor. */
type Task =
  "off" | "inputOff" | "nonString" | { readonly trackIndex: number; readonly options: CaptureOptions };

/**
 * The first obstacle wins: whether the track has strings matters only once note input and the
 * audio input are both on.
 */
function readTask(): Task {
  if (!captureStore.getState().isOn) return "off";
  if (!audioInputStore.getState().isEnabled) return "inputOff";
  const { trackIndex } = scoreStore.getState().selection.focus;
  const track = focusedTrack();
  // The index is part of the task so that moving between two tracks with equal options still
  // counts as a change.
  return track && isStringsTrack(track)
    ? { trackIndex, options: captureOptionsForTrack(track) }
    : "nonString";
}

function hearNotes(input: AnalysisInput): Ear {
  // The assertion relies on a focused track being there, which readTask has checked before update
  // starts to listen.
  const analyzer = new CaptureAnalyzer(input, captureOptionsForTrack(focusedTrack()!));
  captureStore.setListening(true);
  return {
    hear: () => {
      // One pass can bring several results. They are handled in order, as a note may open the dial
      // that the next one is meant for.
      for (const { note, pending } of analyzer.analyze()) {
        if (note) commitCapturedNote(note);
        // The dial is read again after the note, which may just have opened or closed it. When
        // nothing is pending, that empty value is passed on too.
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
  // A null string means that the pitch, as heard so far, matches none the dial can choose by.
  return { ...pending, string: track ? matchDialString(pending.midi, track) : null };
}

const focusedTrack = (): TrackModel | undefined => {
  const { model, selection } = scoreStore.getState();
  return model.tracks[selection.focus.trackIndex];
};

/** Writes a played note at the cursor, or lets the audio commands have it. What can't be written says why. */
export function commitCapturedNote(note: CaptureNoteEvent, now = performance.now()): void {
  const plan = planFor(note);
  switch (plan.kind) {
    case "reject":
      captureStore.noteRejected(plan.reason);
      break;
    case "place":
      place(plan);
      captureStore.noteAccepted({ midi: note.midi, ...plan.position, at: note.at });
      break;
    case "dialOpen":
      audioDialStore.open(now);
      break;
    case "dialClose":
      audioDialStore.close();
      break;
    case "dialSelect":
      selectDialString(plan.string, now);
      break;
    case "dialUnknown":
      audioDialStore.markUnknown(plan.midi, now);
      break;
  }
}

/**
 * The stores are read at the moment the note arrives, so the plan fits the cursor, settings and
 * dial as they are now, not as they were when listening began.
 */
function planFor({ midi, inharmonicity }: CaptureNoteEvent): AudioNotePlan {
  const { model, selection } = scoreStore.getState();
  const { guitars, activeGuitarId, isCommandsEnabled, commandTrigger } = audioInputStore.getState();
  return planAudioNote(midi, {
    song: model,
    selection,
    isPlaying: playbackStore.getState().isPlaying,
    isDialogOpen: isDialogOpen(),
    guitars,
    activeGuitarId,
    commands: isCommandsEnabled
      ? { trigger: commandTrigger, isDialOpen: isAudioDialAccepting(audioDialStore.getState().dial) }
      : null,
    inharmonicity,
  });
}

/** The note and the way on are one step of undo. */
function place({ command, selection }: Extract<AudioNotePlan, { kind: "place" }>): void {
  scoreStore.group(() => {
    // A note that is there already has nothing to write, but the cursor goes to its string all the same.
    if (!scoreStore.apply(command)) scoreStore.setSelection(selection);
    // Comes last because it starts from the cursor, which by now is on the played string.
    advanceFromCursor();
  });
}

/** What a played note leads to. */
type AudioNotePlan =
  | { readonly kind: "reject"; readonly reason: CaptureRejection }
  | {
      readonly kind: "place";
      readonly position: FretPosition;
      readonly command: EditCommand;
      /** The cursor on the string that was played. */
      readonly selection: Selection;
    }
  | AudioCommandPlan;

type AudioCommandPlan =
  | { readonly kind: "dialOpen" }
  | { readonly kind: "dialClose" }
  | { readonly kind: "dialSelect"; readonly string: number }
  | { readonly kind: "dialUnknown"; readonly midi: number };

interface AudioCommands {
  readonly trigger: AudioCommandTrigger;
  /** The dial takes every note for itself. */
  readonly isDialOpen: boolean;
}

interface AudioNoteContext {
  readonly song: SongModel;
  readonly selection: Selection;
  readonly isPlaying: boolean;
  readonly isDialogOpen: boolean;
  readonly guitars: readonly GuitarProfile[];
  /**
   * With null, or a guitar whose string count doesn't fit the track, stiffnessForTrack takes the
   * first guitar that fits, and failing that the default profile.
   */
  readonly activeGuitarId: string | null;
  /** Null while audio commands are off. */
  readonly commands: AudioCommands | null;
  readonly inharmonicity?: InharmonicityEstimate | undefined;
}

/**
 * The order of the checks matters. Playback and an open dialog refuse every note, even one meant
 * for the dial, and the commands come before the search for a position, so a note they take is
 * never written as well.
 */
function planAudioNote(midi: number, context: AudioNoteContext): AudioNotePlan {
  const { song, selection, commands } = context;
  const { focus } = selection;
  const track = song.tracks[focus.trackIndex];
  const reject = (reason: CaptureRejection): AudioNotePlan => ({ kind: "reject", reason });
  if (context.isPlaying) return reject("playing");
  if (context.isDialogOpen) return reject("dialog");
  if (!track || !isStringsTrack(track)) return reject("nonString");
  const command = commands && planAudioCommand(midi, track, commands);
  if (command) return command;

  // One pitch can lie in several places: 64 is fret 0 on a string tuned to 64 and fret 5 on one
  // tuned to 59. The cursor's string, the previous fret and the stiffness of the strings help to
  // choose.
  const position = choosePosition(midi, track, {
    string: focus.string,
    previousFret: previousFretOf(song, focus),
    stiffness: stiffnessForTrack(track, context.guitars, context.activeGuitarId),
    measuredB: usableInharmonicity(context.inharmonicity),
  });
  if (!position) return reject("outOfRange");
  const onString = { ...selection, focus: { ...focus, string: position.string } };
  return {
    kind: "place",
    position,
    // The selection is swapped inside the command, so the fret lands on the string that was played
    // even though the cursor may still be on another.
    command: (state) => enterFret(position.fret)({ ...state, selection: onString }),
    selection: onString,
  };
}

/** Null for a note that is to be written. */
function planAudioCommand(
  midi: number,
  track: TrackModel,
  { trigger, isDialOpen }: AudioCommands,
): AudioCommandPlan | null {
  const report = audioCommandTriggerReport(trigger, track);
  // While the dial is closed, only a usable trigger is taken; any other note gives null and goes
  // on to be written.
  if (!isDialOpen)
    return midi === report.pitch && isAudioCommandTriggerUsable(report) ? { kind: "dialOpen" } : null;
  // Closing doesn't ask whether the trigger is usable, so an open dial can be closed by its pitch
  // regardless. With the trigger at 85, an 85 closes the dial, while a 61 that matches no string
  // becomes dialUnknown.
  if (midi === report.pitch) return { kind: "dialClose" };
  const string = matchDialString(midi, track);
  return string === null ? { kind: "dialUnknown", midi } : { kind: "dialSelect", string };
}
