import {
  type BeatModel,
  clampPosition,
  collapseTo,
  compact,
  createRestBeat,
  type EditCommand,
  type EditState,
  getBeat,
  insertAt,
  type NoteValue,
  normalizeRange,
  type SongModel,
  toMainBeat,
  updateVoice,
  type VoiceModel,
  voiceAt,
} from "@quavrelle/model";
import { editResult, updateVoicesInRange } from "../steps/index.ts";

/** A rest before the beat under the cursor, which then stands on it. As long as that beat if not told. */
export const insertBeat =
  (duration?: NoteValue): EditCommand =>
  (state) =>
    editResult(state, withRestAt(state, state.selection.focus.beatIndex, duration), "command.insertRest");

/** A rest behind the beat under the cursor, which goes there. As long as that beat if not told. */
export const insertBeatAfter =
  (duration?: NoteValue): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const count = voiceAt(state.model, focus)?.beats.length ?? 0;
    const beatIndex = Math.min(focus.beatIndex + 1, count);
    const selection = collapseTo(toMainBeat({ ...focus, beatIndex }));
    const model = withRestAt(state, beatIndex, duration);
    return model === state.model ? null : { model, selection, label: "command.insertBeat" };
  };

function withRestAt({ model, selection: { focus } }: EditState, at: number, duration?: NoteValue): SongModel {
  const rest = createRestBeat(duration ?? getBeat(model, focus)?.duration ?? "quarter");
  return updateVoice(model, focus, (voice) => ({ ...voice, beats: insertAt(voice.beats, at, rest) }));
}

/**
 * Removes the selected beats and moves the cursor to the one before. A voice that would lose all its beats
 * keeps a rest as long as the first of them.
 */
export const deleteBeat = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const { startBarIndex, startBeatIndex } = normalizeRange(state.selection);
  const model = updateVoicesInRange(state, withoutBeats);
  if (model === state.model) return null;
  const before = { ...focus, barIndex: startBarIndex, beatIndex: Math.max(0, startBeatIndex - 1) };
  return {
    model,
    selection: collapseTo(clampPosition(model, toMainBeat(before))),
    label: "command.deleteBeat",
  };
};

/** Without the beats from first to last; the very same voice when it has none of them to lose. */
function withoutBeats(voice: VoiceModel, firstIndex: number, lastIndex: number): VoiceModel {
  const [first] = voice.beats;
  const beats = voice.beats.filter((_, index) => index < firstIndex || index > lastIndex);
  if (!first || beats.length === voice.beats.length) return voice;
  if (beats.length > 0) return { ...voice, beats };
  if (first.isRest && voice.beats.length === 1) return voice;
  const { duration, dots, tuplet } = first;
  return { ...voice, beats: [compact<BeatModel>({ ...createRestBeat(duration), dots, tuplet })] };
}
