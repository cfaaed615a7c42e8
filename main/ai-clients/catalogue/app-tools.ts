/*
 * Describes the tools that act on files or on the whole song: saving, three exports and replacing
 * the document. The entries are data only; the catalogue registers them last, and calls go to the
 * document window. The descriptions are what a client reads to choose a tool, so they state limits
 * and consequences, while the zod schemas reject malformed input. Replacing the song takes confirm
 * as the literal true, so false or a missing value fails. Audio export asks for at least 180,000
 * ms: at the stated 15% of the song's length, that covers a song of 20 minutes.
 */
import { z } from "zod";
import { isRecord } from "../../files/read-json.ts";
import type { WindowToolEntry } from "./window-tools.ts";

/**
 * Ends the description of the three exports, because the path a client asked for may differ from
 * the one written; the result holds the real one.
 */
const sandboxNote =
  "In the Mac App Store build the user is asked where to save, so the file may land elsewhere: read the path in the " +
  "result.";

/**
 * Builds the input shared by the exports. The schema checks that path is not empty, and its
 * description tells the client which extension to use. A call without overwrite arrives as false,
 * so replacing a file has to be asked for. The note goes inside the parentheses: " = do not
 * overwrite" gives "(default false = do not overwrite)", and no note gives "(default false)".
 */
const exportTo = (extension: string, overwriteNote = "") => ({
  path: z.string().min(1).describe(`Absolute path to write to (must end in ${extension})`),
  overwrite: z
    .boolean()
    .default(false)
    .describe(`Whether an existing file may be overwritten (default false${overwriteNote})`),
});

/** A song shows only the fields that it uses, and a misspelt one changes nothing. */
const songNames =
  "Fields that a plain song does not show: repeatStart: true, repeatEnd: {count: 2}, alternateEndings: [1] and " +
  'section: {text: "Chorus"} of a master bar; dots: 1, tuplet: {numerator: 3, denominator: 2}, dynamics: "mf", ' +
  'lyrics: ["la"] (a syllable for each verse) and text of a beat. A rest is {duration: "quarter", isRest: true, ' +
  "notes: []}; a note is {string, fret}, {octave, tone} or {articulation}.";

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
      "errors is refused and the errors are returned. For partial changes the individual tools are safer, and they " +
      "can be undone. What they cannot do is done here: change the value of a note that is there, take notes away, " +
      "write dotted notes and tuplets, or put a bar before the first. The song then has no file until the user saves it. " +
      songNames,
    input: {
      song: anyRecord.describe(
        "An object with the same shape as the model in a .quavrelle file (the shape returned by song://current)",
      ),
      confirm: z.literal(true).describe("Pass true only if you accept discarding the undo history"),
    },
  },
];
