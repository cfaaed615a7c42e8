/*
 * Decides what a single played note leads to, without changing the score or the dial itself.
 * planAudioNote works on a note number and a context that the caller has gathered, and returns a
 * plan: a refusal with its reason, a place on the strings, or a step for the dial. The score
 * changes only when the caller applies the command inside a place plan.
 */
import {
  type Dots,
  type EditCommand,
  getBeat,
  isStringsTrack,
  type NoteValue,
  type Selection,
  type SongModel,
  type TrackModel,
} from "@quavrelle/model";
import type { AudioCommandTrigger, CaptureRejection, GuitarProfile } from "../../contracts/index.ts";
import { setFret } from "../../editing/index.ts";
import type { InharmonicityEstimate } from "../analysis/inharmonicity.ts";
import { audioCommandTriggerReport, isAudioCommandTriggerUsable, matchDialString } from "../dial/trigger.ts";
import { choosePosition, type FretPosition, previousFretOf } from "../strings/positions.ts";
import { stiffnessForTrack, usableInharmonicity } from "../strings/stiffness.ts";

/** What a played note leads to. */
export type AudioNotePlan =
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

export interface AudioNoteContext {
  readonly song: SongModel;
  readonly selection: Selection;
  readonly isPlaying: boolean;
  readonly isDialogOpen: boolean;
  /** What a rest under the cursor becomes as long as. */
  readonly duration: NoteValue;
  readonly dots: Dots;
  readonly guitars: readonly GuitarProfile[];
  readonly activeGuitarId: string | null;
  /** Null while audio commands are off. */
  readonly commands: AudioCommands | null;
  readonly inharmonicity?: InharmonicityEstimate | undefined;
}

/**
 * Goes from what blocks every note to what concerns this one. The first check that fails gives the
 * reason, so during playback the answer is "playing" even on a track without strings.
 */
export function planAudioNote(midi: number, context: AudioNoteContext): AudioNotePlan {
  const { song, selection, commands } = context;
  const { focus } = selection;
  const track = song.tracks[focus.trackIndex];
  const reject = (reason: CaptureRejection): AudioNotePlan => ({ kind: "reject", reason });
  if (context.isPlaying) return reject("playing");
  if (context.isDialogOpen) return reject("dialog");
  if (!track || !isStringsTrack(track)) return reject("nonString");
  // Gives null both when the commands are off and when they don't want the note; in either case it
  // goes on to be written.
  const command = commands && planAudioCommand(midi, track, commands);
  if (command) return command;
  // Stands after the commands, so the dial can be used even where the cursor has no beat to write
  // to.
  if (!getBeat(song, focus)) return reject("noBeat");

  const position = choosePosition(midi, track, {
    string: focus.string,
    previousFret: previousFretOf(song, focus),
    stiffness: stiffnessForTrack(track, context.guitars, context.activeGuitarId),
    measuredB: usableInharmonicity(context.inharmonicity),
  });
  if (!position) return reject("outOfRange");
  // Only the string changes; the beat, bar and voice of the cursor stay as they were.
  const onString = { ...selection, focus: { ...focus, string: position.string } };
  return {
    kind: "place",
    position,
    // Position, duration and dots are fixed when the plan is made, while the rest of the state is
    // whatever the command is applied to.
    command: (state) =>
      setFret(position.fret, context.duration, context.dots)({ ...state, selection: onString }),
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
  // A trigger that isn't usable on this track doesn't open the dial, and its pitch is treated like
  // any other note.
  if (!isDialOpen)
    return midi === report.pitch && isAudioCommandTriggerUsable(report) ? { kind: "dialOpen" } : null;
  // Checked before the strings are matched, so the trigger's pitch closes an open dial and can't
  // be taken as a choice.
  if (midi === report.pitch) return { kind: "dialClose" };
  const string = matchDialString(midi, track);
  return string === null ? { kind: "dialUnknown", midi } : { kind: "dialSelect", string };
}
