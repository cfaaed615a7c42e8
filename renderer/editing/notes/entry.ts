import {
  type BeatAddress,
  type BeatModel,
  barCapacityTicks,
  beatDurationTicks,
  type CommandResult,
  type CursorPosition,
  createRestBeat,
  type Dots,
  type EditCommand,
  type EditState,
  isExemptBar,
  isIntegerInRange,
  isPlayableString,
  MAX_FRET,
  type NoteModel,
  type NoteValue,
  replaceAt,
  restsToFillBar,
  type SongModel,
  timeSignatureAt,
  updateBeat,
  updateVoice,
} from "@quavrelle/model";
import { withLength } from "../beats/index.ts";
import { editResult, withField } from "../steps/index.ts";
import { setGraceFret } from "./grace-notes.ts";
import { appendNote, isValidArticulation, isValidPitch, trackAt } from "./places.ts";

/**
 * Puts the fret on the cursor's string: a rest becomes a note, a chord gains one, and a note that is there
 * moves with all its techniques. The length is for rests only. Frets typed at one place in quick succession
 * make one step of the history. On a grace note it changes that one.
 */
export const setFret =
  (fret: number, duration?: NoteValue, dots?: Dots): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    if (focus.isGrace) return setGraceFret(fret)(state);
    const track = state.model.tracks[focus.trackIndex];
    if (!isIntegerInRange(fret, 0, MAX_FRET) || !track || !isPlayableString(track, focus.string)) return null;
    const model = updateBeat(withMaterializedVoice(state.model, focus, duration, dots), focus, (beat) =>
      withFret(beat.isRest ? withLength(beat, duration, dots) : beat, focus.string, fret),
    );
    const { trackIndex, barIndex, voiceIndex, beatIndex, string } = focus;
    const place = `${trackIndex}.${barIndex}.${voiceIndex}.${beatIndex}:${string}`;
    return editResult(state, model, "command.setFret", `fret:${place}`);
  };

function withFret(beat: BeatModel, string: number, fret: number): BeatModel {
  const index = beat.notes.findIndex((note) => note.string === string);
  const present = beat.notes[index];
  if (!present) return appendNote(beat, { string, fret });
  const moved = withField(present, "fret", fret);
  return moved === present ? beat : { ...beat, notes: replaceAt(beat.notes, index, moved) };
}

/**
 * A voice without beats gets a rest to write on and further rests that fill its bar. The very same song when
 * the position is not the start of such a voice.
 */
export function withMaterializedVoice(
  model: SongModel,
  position: CursorPosition,
  duration: NoteValue = "quarter",
  dots?: Dots,
): SongModel {
  const { barIndex, beatIndex } = position;
  return updateVoice(model, position, (voice) => {
    const signature = timeSignatureAt(model.masterBars, barIndex);
    if (voice.beats.length > 0 || beatIndex !== 0 || !signature) return voice;
    const first = withLength(createRestBeat(duration), duration, dots);
    const missing = isExemptBar(model.masterBars[barIndex])
      ? []
      : restsToFillBar(beatDurationTicks(first) - barCapacityTicks(signature));
    return { ...voice, beats: [first, ...missing.map(createRestBeat)] };
  });
}

/** Does nothing when the beat has that drum already. */
export const addPercussionNote =
  (address: BeatAddress, articulation: number): EditCommand =>
  (state) => {
    const track = trackAt(state.model, address, "percussion");
    return track && isValidArticulation(track, articulation)
      ? addNote(state, address, { articulation })
      : null;
  };

/** Does nothing when the beat has that key already. */
export const addPitchedNote =
  (address: BeatAddress, octave: number, tone: number): EditCommand =>
  (state) =>
    trackAt(state.model, address, "pitched") && isValidPitch(octave, tone)
      ? addNote(state, address, { octave, tone })
      : null;

const addNote = (state: EditState, address: BeatAddress, note: NoteModel): CommandResult | null =>
  editResult(
    state,
    updateBeat(state.model, address, (beat) => appendNote(beat, note)),
    "command.addNote",
  );
