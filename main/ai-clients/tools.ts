import { toolChoices, type WindowTool } from "@quavrelle/bridge";
import { type ZodType, z } from "zod";
import { isRecord } from "../files/read.ts";
import type { CallOptions } from "./window-calls.ts";

/** A tool that the document window carries out, under the same name and with the arguments as they were checked. */
export interface WindowToolEntry extends Pick<CallOptions, "minTimeoutMs"> {
  name: WindowTool;
  title: string;
  description: string;
  input?: Record<string, ZodType>;
}

/** What several tools are given, with the words that clients read about it. */
const index = (description: string) => z.int().min(0).describe(description);

export const trackIndex = index("Track index (0-based)");

export const barRange = {
  fromBar: index("First bar (0-based, inclusive)"),
  toBar: index("Last bar (0-based, inclusive)"),
};

const barAddress = {
  trackIndex,
  barIndex: index("Bar index (0-based; the bar number shown in the app minus 1)"),
};

const beatAddress = {
  ...barAddress,
  voiceIndex: z.int().min(0).max(3).default(0).describe("Voice index (0-based; normally 0)"),
  beatIndex: index("Beat index within the bar (0-based)"),
};

const stringNumber = z
  .int()
  .min(1)
  .describe("String number (1 = the highest string = the top line of the tab staff)");

export const readTools: readonly WindowToolEntry[] = [
  {
    name: "getSongMetadata",
    title: "Get song info",
    description:
      "Returns the title, artist, tempo, track count, bar count and unsaved state of the open song. " +
      "Call this first, before editing.",
  },
  {
    name: "getTracksSummary",
    title: "Get track list",
    description:
      "Returns the index, name, kind, tuning and bar count of each track. The kind decides which tool writes " +
      "notes: setFret for strings (fretted tablature), addPitchedNote for pitched (pitched staff), " +
      "addPercussionNote for percussion.",
  },
  {
    name: "getValidation",
    title: "Get validation results",
    description:
      "Returns the validation errors and warnings of the song, and the conversion warnings of a .gp import. " +
      "Use it after writing to confirm that the edits are sound.",
  },
  {
    name: "getBarRange",
    title: "Get bar range",
    description:
      "Returns the contents of a range of bars on one track: beats, note values, notes, techniques, and how full " +
      "each bar is. At most 32 bars per request. All indexes are 0-based.",
    input: { trackIndex, ...barRange },
  },
  {
    name: "getExportWarnings",
    title: "Check .gp export loss",
    description:
      "Returns what exporting to a .gp file would lose or alter as the song stands. Check it before exportGp.",
  },
];

const reflowNote =
  "Writes from this server never apply the user's automatic bar reflow (pushing overflow into the next bar, or " +
  "filling gaps with rests). A bar can therefore end up too short or too long: the answer names it, getValidation lists " +
  'it as "bar-not-full", and you put it right yourself, with insertBeat, undo or replaceDocument.';

/** Only string tracks have a tool that shortens the rest of an empty bar. */
const lengthNote =
  "The note is as long as its beat, and an empty bar is full of long rests: write other rhythms on such tracks with " +
  "replaceDocument.";

const noteValue = z.enum(toolChoices.noteValues);
const text = z.string().optional();

/** Notes, beats, tracks and the song's own texts. */
export const writeTools: readonly WindowToolEntry[] = [
  {
    name: "setSongInfo",
    title: "Set song info",
    description:
      "Changes metadata such as title and artist, and the initial tempo. Only the fields that you pass are updated. " +
      "An empty text clears a field; a song without a title is shown as untitled.",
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
      "Notes that are tied to it change along. String 1 is the highest-sounding string, on the top tablature line. " +
      "duration applies only when the note is placed on a rest; a longer note takes the rests behind it, too. The beat " +
      "must already exist. A new empty bar holds only long rests, one in 4/4 and two in 3/4, so write a phrase by " +
      `setting the first note and calling insertBeat for each following beat that is not there yet. ${reflowNote}`,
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
      "getTracksSummary, which names each stroke with its General MIDI key. It is not that key itself: look it up there " +
      `first. The answer names the drum that was written. ${lengthNote}`,
    input: { ...beatAddress, articulation: z.int().min(0).describe("Index into the articulation table") },
  },
  {
    name: "insertBeat",
    title: "Insert beat",
    description:
      "Adds a rest right after the given beat, as the right arrow key does at the end of the song. When the bar is " +
      "full and is the last one, a new bar is appended and the new beat is its first: a long rest, which a note with " +
      "a duration shortens. When the bar is full and a rest or another bar follows, nothing is added: write there " +
      "instead. The result reports the new beat as focus. Works on every kind of track. " +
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
    description:
      "Undoes the last edit, as Cmd+Z does in the app, when it was made through this server; the answer names it. An edit " +
      "of the user's own is undone only with their approval.",
  },
  {
    name: "redo",
    title: "Redo",
    description:
      "Redoes the last undone edit, as Shift+Cmd+Z does in the app, under the same condition as undo.",
  },
];

/** Bars, their signatures, and tunings. */
export const structureTools: readonly WindowToolEntry[] = [
  {
    name: "setTimeSignature",
    title: "Set time signature",
    description:
      "Sets an explicit time signature on the bar. Later bars inherit it until another one is set. Existing beats are " +
      "not moved: the answer names the bars that are now short or over-full, and so does the fill field of getBarRange.",
    input: {
      ...barAddress,
      numerator: z.int().min(1).max(32).describe("Numerator (1-32)"),
      denominator: z.literal(toolChoices.denominators).describe("Denominator (1 / 2 / 4 / 8 / 16 / 32)"),
    },
  },
  {
    name: "setKeySignature",
    title: "Set key signature",
    description:
      "Sets an explicit key signature on the bar, for all tracks, as it is written on that track's staff. Later bars " +
      "inherit it. The notes stay as they are: to transpose the music, change them as well. accidentals counts sharps as " +
      "positive and flats as negative (G major = 1, F major = -1).",
    input: {
      ...barAddress,
      accidentals: z
        .int()
        .min(-7)
        .max(7)
        .describe("Number of sharps (positive) or flats (negative), -7 to +7"),
      mode: z.enum(toolChoices.modes).default("major").describe("Major or minor"),
    },
  },
  {
    name: "insertBar",
    title: "Insert bar",
    description:
      "Inserts an empty bar immediately after the given bar, on every track at once, so that bar counts stay in step " +
      "across tracks. The new bar is filled with rests that match the time signature.",
    input: barAddress,
  },
  {
    name: "deleteBar",
    title: "Delete bar",
    description:
      "Deletes the bar from every track. The last remaining bar cannot be deleted. Time and key signatures carry over " +
      "to the next bar where needed.",
    input: barAddress,
  },
  {
    name: "setTuning",
    title: "Set tuning",
    description:
      "Sets the tuning of a string track as MIDI numbers, lowest string first. Standard is [40,45,50,55,59,64], drop D " +
      "is [38,45,50,55,59,64]. Notes keep their frets, and so sound at another pitch. When the string count " +
      "shrinks, outOfRange says what happens to notes that fall outside.",
    input: {
      trackIndex,
      tuning: z
        .array(z.int().min(0).max(127))
        .min(3)
        .max(10)
        .describe("Open-string MIDI number for each string (lowest string first)"),
      outOfRange: z
        .enum(toolChoices.outOfRange)
        .default("delete")
        .describe(
          "Whether to delete out-of-range notes or move them to the lowest string when the string count shrinks",
        ),
    },
  },
];

const flags = Object.fromEntries(toolChoices.flags.map((name) => [name, z.boolean().optional()]));

/** Null takes the technique away. */
const technique = <const Choices extends readonly string[]>(choices: Choices) =>
  z.enum(choices).nullable().optional();

const point = z.strictObject({
  offset: z.int().min(0).max(60).describe("Time position within the beat (0-60)"),
  quarterTones: z.int().min(0).max(12).describe("Pitch in quarter-tone steps (4 = a whole tone)"),
});

/** Playing techniques. */
export const effectTools: readonly WindowToolEntry[] = [
  {
    name: "setNoteEffects",
    title: "Set note techniques",
    description:
      "Sets techniques on the note. It is an explicit set, not a toggle, so the same call twice gives the same result. " +
      "Techniques that you don't pass stay as they are, and null clears one. A tie is set on the second of the two " +
      "notes, which takes over the pitch of the first; a hammer-on, pull-off or slide is set on the first. On string " +
      "tracks it targets the one note " +
      "on the given string; on other tracks (piano, percussion) every note of the beat.",
    input: {
      ...beatAddress,
      string: stringNumber.describe(`${stringNumber.description}. Ignored on non-string tracks`),
      ...flags,
      harmonic: technique(toolChoices.harmonics).describe("Harmonic type"),
      vibrato: technique(toolChoices.vibratos).describe("Vibrato"),
      accent: technique(toolChoices.accents).describe("Accent or tenuto"),
      slide: technique(toolChoices.slides).describe(
        "Slide into the next note (shift = re-picked / legato = not re-picked)",
      ),
    },
  },
  {
    name: "setBend",
    title: "Set bend",
    description:
      "Sets the bend curve of a note; type null clears it. points are two or more pairs in ascending offset order: " +
      "offset 0 is the start of the beat and 60 its end; quarterTones counts quarter-tone steps (2 = a semitone, 4 = a " +
      'whole tone, 12 at most). A whole-tone bend: type "bend" with points ' +
      '[{"offset":0,"quarterTones":0},{"offset":60,"quarterTones":4}].',
    input: {
      ...beatAddress,
      string: stringNumber,
      type: z.enum(toolChoices.bendTypes).nullable().describe("Bend type (null clears it)"),
      points: z
        .array(point)
        .min(2)
        .optional()
        .describe("Control points of the curve, in ascending offset order. Required unless type is null"),
    },
  },
];

const sandboxNote =
  "In the Mac App Store build the user is asked where to save, so the file may land elsewhere: read the path in the " +
  "result.";

/** With them a path can read as another one in the question to the user. */
const hiddenCharacters = /[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/u;

const exportTo = (extension: string, overwriteNote = "") => ({
  path: z
    .string()
    .min(1)
    .refine(
      (path) => !hiddenCharacters.test(path),
      "Line breaks, control and direction characters are not allowed",
    )
    .describe(`Absolute path to write to (must end in ${extension})`),
  overwrite: z
    .boolean()
    .default(false)
    .describe(`Whether an existing file may be overwritten (default false${overwriteNote})`),
});

/** A song shows only the fields that it uses, and a misspelt one changes nothing. */
const songNames =
  "Fields that a plain song does not show: repeatStart: true, repeatEnd: {count: 2}, alternateEndings: [1], " +
  'section: {text: "Chorus"} and isAnacrusis: true (an upbeat) of a master bar; ' +
  "tempoChanges: [{position: 0, bpm: 90}] for another tempo from there on " +
  "(position 0 to 1 within the bar); dots: 1, tuplet: {numerator: 3, denominator: 2}, " +
  'dynamics: "mf" (for this beat alone; one without it is f), lyrics: ["la"] (a syllable for each verse), text and ' +
  'chord: {name: "Am", strings: [0, 1, 2, 2, 0, -1]} (frets from the highest string on, -1: not played) of a ' +
  "beat; tiedToPrevious: true of the second of two tied notes. The answer names fields that mean nothing. " +
  'A rest is {duration: "quarter", isRest: true, ' +
  "notes: []}; a note is {string, fret}, {octave, tone} or {articulation}. A new instrument is best added with addTrack " +
  "first and copied from song://current: displayTransposition and the clef of its bars keep a guitar or bass on the " +
  "staff, and drums need their percussionArticulations.";

/** The library's own record type drops a key "__proto__", which the window has to see to refuse it. */
const anyRecord = z.unknown().refine(isRecord).meta({ type: "object", additionalProperties: {} });

/** Files, and the song as a whole. */
export const appTools: readonly WindowToolEntry[] = [
  {
    name: "save",
    title: "Save",
    description:
      "Saves the song over its existing file, as Cmd+S does. It cannot run for a song without a file (new, imported " +
      "from .gp, or a sample score): the user has to save that once from the app first.",
  },
  {
    name: "exportGp",
    title: "Export to .gp",
    description:
      "Writes a .gp file. path must be an absolute path ending in .gp. An existing file is not replaced unless " +
      `overwrite is true. getExportWarnings shows beforehand what the export would lose. ${sandboxNote}`,
    input: exportTo(".gp", " = do not overwrite"),
  },
  {
    name: "exportMidi",
    title: "Export to MIDI",
    description:
      "Writes a Standard MIDI File (format 1, 960 ticks per quarter note) with notes, bends (pitch bend on a second " +
      "channel), tempo and time-signature changes, but no playing techniques and no lyrics. path must be an absolute " +
      `path ending in .mid. An existing file is not replaced unless overwrite is true. ${sandboxNote}`,
    input: exportTo(".mid"),
  },
  {
    name: "exportAudio",
    title: "Export audio (WAV)",
    description:
      "Renders the song with the Thrumwell Engine exactly as it plays in the app (pedalboards, instruments, volume, " +
      "pan, mute and solo) into a 16-bit 44.1 kHz stereo WAV. Rendering takes roughly 15% of the song's length. It " +
      "fails while playback runs. path must be an absolute path ending in .wav. An existing file is not replaced " +
      `unless overwrite is true. ${sandboxNote}`,
    input: exportTo(".wav"),
    minTimeoutMs: 180_000,
  },
  {
    name: "replaceDocument",
    title: "Replace the whole song",
    description:
      "Replaces the entire song and discards the undo history, so confirm: true is required. A model with validation " +
      "errors is refused and the errors are returned, and so is one made from an old copy, when others have changed " +
      "the song since you read song://current. For partial changes the individual tools are safer, and they can be " +
      "undone. What they cannot do is done here: change the value of a note that is there, take notes away, write " +
      "dotted notes, tuplets and further voices, or put a bar before the first. The song then has no file until the " +
      `user saves it. ${songNames}`,
    input: {
      song: anyRecord.describe(
        "An object with the same shape as the model in a .quavrelle file (the shape returned by song://current)",
      ),
      confirm: z.literal(true).describe("Pass true only if you accept discarding the undo history"),
    },
  },
];
