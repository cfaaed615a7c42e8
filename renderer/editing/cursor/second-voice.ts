import {
  type CommandResult,
  collapseTo,
  createRestBar,
  type EditCommand,
  type EditState,
  type SongModel,
  toMainBeat,
  updateBar,
  type VoiceModel,
} from "@quavrelle/model";
import { createCapacityResolver, withVoiceBeats } from "../steps/index.ts";

/** Gives a bar that has only one voice a second one, full of rests, and goes there. */
export const createVoice = (): EditCommand => (state) => {
  const { focus } = state.selection;
  const voiceIndex = focus.voiceIndex === 0 ? 1 : 0;
  const bar = state.model.tracks[focus.trackIndex]?.bars[focus.barIndex];
  return bar?.voices.length === voiceIndex ? enterNewVoice(state, focus.barIndex, voiceIndex) : null;
};

/**
 * Goes on into the next bar in a voice that has no beats there yet, and fills it with rests. Null where the
 * voice already has beats or cannot be the next one.
 */
export function enterNextBarVoice(state: EditState): CommandResult | null {
  const { trackIndex, barIndex, voiceIndex } = state.selection.focus;
  const voices = state.model.tracks[trackIndex]?.bars[barIndex + 1]?.voices;
  if (!voices || voiceIndex > voices.length || voices[voiceIndex]?.beats.length) return null;
  return enterNewVoice(state, barIndex + 1, voiceIndex);
}

function enterNewVoice({ model, selection }: EditState, barIndex: number, voiceIndex: number): CommandResult {
  const position = { ...toMainBeat(selection.focus), barIndex, voiceIndex, beatIndex: 0 };
  const { beats } = restVoice(model, barIndex);
  return {
    model: updateBar(model, position, (bar) => withVoiceBeats(bar, voiceIndex, beats)),
    selection: collapseTo(position),
    label: "command.createVoice",
  };
}

const restVoice = (model: SongModel, barIndex: number): VoiceModel =>
  createRestBar(createCapacityResolver(model)(barIndex)).voices[0]!;
