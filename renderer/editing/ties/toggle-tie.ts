import {
  type BeatAddress,
  beatsInRange,
  type EditCommand,
  type EditState,
  getBeat,
  isCollapsed,
  isPitchedNote,
  type NoteModel,
} from "@quavrelle/model";
import { applyToNotes, collectTargetNotes, withField } from "../steps/index.ts";
import { soundingBeatBefore, tieSource, withSoundOf } from "./source.ts";

/**
 * Ties the selected notes to what sounds before them, or unties them when all are tied that can be. The note under
 * a mere cursor takes over the fret or pitch that it goes on with; in a range only repeated notes are tied.
 */
export const toggleTie = (): EditCommand => (state) => {
  const tied = tiedNotes(state);
  const isOn = [...tied.keys()].some((note) => !note.tiedToPrevious);
  return setTies(state, tied, isOn);
};

/** Ties the selected notes, or unties them, whatever they were. */
export const setTie =
  (on: boolean): EditCommand =>
  (state) =>
    setTies(state, tiedNotes(state), on);

const setTies = (state: EditState, tied: ReadonlyMap<NoteModel, NoteModel>, on: boolean) =>
  applyToNotes(state, [...tied.keys()], "command.tie", (note) =>
    on ? tied.get(note)! : withField(note, "tiedToPrevious", null),
  );

/** The selected notes that are tied or can be, each with what it is when it is tied. */
function tiedNotes(state: EditState): ReadonlyMap<NoteModel, NoteModel> {
  const { model, selection } = state;
  const targets = new Set(collectTargetNotes(state));
  const tied = new Map<NoteModel, NoteModel>();
  for (const address of beatsInRange(model, selection)) {
    for (const note of getBeat(model, address)?.notes ?? []) {
      if (!targets.has(note)) continue;
      const sound = note.tiedToPrevious ? note : soundToGoOn(state, address, note);
      if (sound) tied.set(note, withField(sound, "tiedToPrevious", true));
    }
  }
  return tied;
}

/** The note as it sounds when it goes on with the one before; undefined when there is none to go on with. */
function soundToGoOn(
  { model, selection }: EditState,
  address: BeatAddress,
  note: NoteModel,
): NoteModel | undefined {
  const { bars } = model.tracks[address.trackIndex]!;
  const source = tieSource(bars, address, note)?.note ?? loneNoteBefore(bars, address, note);
  const sound = source && withSoundOf(note, source);
  return sound === note || isCollapsed(selection) ? sound : undefined;
}

/** A single key after another single one can only be meant to hold that. */
function loneNoteBefore(...[bars, address, note]: Parameters<typeof tieSource>): NoteModel | undefined {
  const own = bars[address.barIndex]!.voices[address.voiceIndex]!.beats[address.beatIndex]!;
  const notes = soundingBeatBefore(bars, address)?.notes ?? [];
  return isPitchedNote(note) && own.notes.length === 1 && notes.length === 1 ? notes[0] : undefined;
}
