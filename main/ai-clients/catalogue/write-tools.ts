/*
 * Describes the tools that change notes, beats, tracks and the song's texts, as data without
 * handlers. The zod schemas bound the arguments, so a value outside them is refused before the
 * window is called. Choices such as note values and track presets come from toolChoices in the
 * bridge package, not from lists kept here. insertBeat spreads the shared beat address first and
 * then names beatIndex again: the later key wins, which gives that field its own description while
 * the rest stays shared. undo and redo declare no input, and an argument sent to them is refused.
 */
import { toolChoices } from "@quavrelle/bridge";
import { z } from "zod";
import { beatAddress, stringNumber } from "./fields.ts";
import type { WindowToolEntry } from "./window-tools.ts";

/**
 * Part of the descriptions of setFret and insertBeat, the two tools here that take a duration and
 * can so leave a bar short or over-full. The client has to learn this from the text, because the
 * call itself can succeed while the bar no longer adds up.
 */
const reflowNote =
  "Writes from this server never apply the user's automatic bar reflow (pushing overflow into the next bar, or " +
  'filling gaps with rests). A bar can therefore end up too short or too long: check getValidation for "bar-not-full" ' +
  "and fix the bar yourself.";

/** Only string tracks have a tool that shortens the rest of an empty bar. */
const lengthNote =
  "The note is as long as its beat, and an empty bar is full of long rests: write other rhythms on such tracks with " +
  "replaceDocument.";

/**
 * Required as it stands; each use adds optional() and its own description, because leaving it out
 * means different things. In setFret the duration matters just for a note placed on a rest, while
 * insertBeat falls back to a quarter.
 */
const noteValue = z.enum(toolChoices.noteValues);
/**
 * There is no minimum length on purpose of the contract: setSongInfo tells a missing field, which
 * stays as it is, from an empty one, which clears the text. A min(1) here would take away the way
 * to clear a subtitle or an album.
 */
const text = z.string().optional();

/** Notes, beats, tracks and the song's own texts. */
export const writeTools: readonly WindowToolEntry[] = [
  {
    name: "setSongInfo",
    title: "Set song info",
    description:
      "Changes metadata such as title and artist, and the initial tempo. Only the fields that you pass are updated. " +
      "An empty text clears a field, except the title.",
    input: {
      title: text.describe("Song title"),
      subtitle: text,
      artist: text,
      album: text,
      words: text.describe("Lyricist"),
      music: text.describe("Composer"),
      tempoBpm: z.int().min(10).max(400).optional().describe("Initial tempo in BPM (10-400)"),
    },
  },
  {
    name: "addTrack",
    title: "Add track",
    description:
      "Appends one track, padded with rests to the existing bar count. grandPiano is a grand staff (two staves), so " +
      "it becomes two tracks in the model.",
    input: { preset: z.enum(toolChoices.trackPresets).describe("Instrument preset") },
  },
  {
    name: "setFret",
    title: "Set fret (string tracks)",
    description:
      "Places a fret number at the position on a string track, replacing any note that is already on that string. " +
      "String 1 is the highest-sounding string, on the top tablature line. duration applies only when the note is " +
      "placed on a rest. The beat must already exist. A new empty bar holds a single rest, so write a phrase by " +
      `setting the first note and calling insertBeat for each following beat. ${reflowNote}`,
    input: {
      ...beatAddress,
      string: stringNumber,
      fret: z.int().min(0).max(40).describe("Fret number (0 = open string)"),
      duration: noteValue
        .optional()
        .describe(
          "Note value to use when placing a note on a rest (ignored when overwriting an existing note)",
        ),
    },
  },
  {
    name: "addPitchedNote",
    title: "Add pitched note (piano and similar)",
    description:
      "Adds a note to the beat on a pitched track without tablature (piano, vocals and so on). " +
      `MIDI key = octave × 12 + tone; middle C = octave 5, tone 0. ${lengthNote}`,
    input: {
      ...beatAddress,
      octave: z.int().min(0).max(10).describe("Octave (middle C is 5)"),
      tone: z.int().min(0).max(11).describe("Semitone within the octave (C = 0, C# = 1, and so on)"),
    },
  },
  {
    name: "addPercussionNote",
    title: "Add percussion note",
    description:
      "Adds a hit to the beat on a percussion track. articulation indexes the percussionArticulations list of " +
      "getTracksSummary, where Charley is the hi-hat. Entries of the same name are different strokes: song://current " +
      `has the General MIDI key of each as outputMidiNumber (hi-hat: 42 closed, 44 pedal, 46 open). ${lengthNote}`,
    input: { ...beatAddress, articulation: z.int().min(0).describe("Index into the articulation table") },
  },
  {
    name: "insertBeat",
    title: "Insert beat",
    description:
      "Adds a rest right after the given beat, as the right arrow key does at the end of the song. When the bar is " +
      "full and is the last one, a new bar is appended and the new beat is its first: a rest over the whole bar, " +
      "which a note with a duration shortens. When the bar is full and another bar follows, nothing is added: write " +
      "into the next bar instead. The result reports the new beat as focus. Works on every kind of track. " +
      reflowNote,
    input: {
      ...beatAddress,
      beatIndex: beatAddress.beatIndex.describe(
        "Beat index within the bar (0-based); the new beat goes right after it",
      ),
      duration: noteValue.optional().describe("Note value of the new rest (default: quarter)"),
    },
  },
  {
    name: "undo",
    title: "Undo",
    description: "Undoes the last edit, as Cmd+Z does in the app.",
  },
  {
    name: "redo",
    title: "Redo",
    description: "Redoes the last undone edit, as Shift+Cmd+Z does in the app.",
  },
];
