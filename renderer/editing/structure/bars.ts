import {
  type BarModel,
  barCapacityTicks,
  clampPosition,
  collapseTo,
  createEmptyMasterBar,
  createFollowingBar,
  type EditCommand,
  insertAt,
  type MasterBarModel,
  mapAllSystemBreaks,
  removeAt,
  replaceAt,
  shiftSystemBreaksForDelete,
  shiftSystemBreaksForInsert,
  timeSignatureAt,
} from "@quavrelle/model";
import { masterBarAtFocus, withField } from "../steps/index.ts";
import { removeBarKeepingPedals } from "./sustain-pedals.ts";

/** Adds a bar of rests after the one under the cursor, in all tracks, and goes there. */
export const insertBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const focused = masterBarAtFocus(state);
  const signature = focused && timeSignatureAt(model.masterBars, focused.barIndex);
  if (!signature) return null;
  const { trackIndex, string } = selection.focus;
  const barIndex = focused.barIndex + 1;
  const capacity = barCapacityTicks(signature);
  const masterBars = insertAt(model.masterBars, barIndex, createEmptyMasterBar());
  const tracks = model.tracks.map((track) => ({
    ...track,
    bars: insertAt(track.bars, barIndex, createFollowingBar(track.bars[barIndex - 1], capacity)),
  }));
  return {
    model: mapAllSystemBreaks({ ...model, masterBars, tracks }, (breaks) =>
      shiftSystemBreaksForInsert(breaks, barIndex, masterBars.length),
    ),
    selection: collapseTo({ trackIndex, barIndex, voiceIndex: 0, beatIndex: 0, string }),
    label: "command.insertBar",
  };
};

/**
 * Removes the bar under the cursor from all tracks, unless it is the only one. The bars after it keep the
 * signatures, staff keys and pedal that they had from it.
 */
export const deleteBar = (): EditCommand => (state) => {
  const { model, selection } = state;
  const focused = masterBarAtFocus(state);
  if (!focused || model.masterBars.length === 1) return null;
  const { barIndex, masterBar } = focused;
  const masterBars = removeAt(preserveInheritedSignatures(model.masterBars, barIndex, masterBar), barIndex);
  const tracks = model.tracks.map((track) => ({
    ...track,
    bars: carryStaffKey(removeBarKeepingPedals(track.bars, barIndex), barIndex, track.bars),
  }));
  const changed = mapAllSystemBreaks({ ...model, masterBars, tracks }, (breaks) =>
    shiftSystemBreaksForDelete(breaks, barIndex, masterBars.length),
  );
  const position = { ...selection.focus, barIndex, beatIndex: 0 };
  return {
    model: changed,
    selection: collapseTo(clampPosition(changed, position)),
    label: "command.deleteBar",
  };
};

/** The bar after the one to be deleted gets the signatures that it inherits from it. */
function preserveInheritedSignatures(
  masterBars: readonly MasterBarModel[],
  barIndex: number,
  { timeSignature, keySignature }: MasterBarModel,
): readonly MasterBarModel[] {
  const next = masterBars[barIndex + 1];
  if (!next) return masterBars;
  const withTime = withField(next, "timeSignature", next.timeSignature ?? timeSignature);
  const withBoth = withField(withTime, "keySignature", next.keySignature ?? keySignature);
  return replaceAt(masterBars, barIndex + 1, withBoth);
}

/** The bar that followed a deleted one takes over the track's own key that began there. */
function carryStaffKey(
  bars: readonly BarModel[],
  barIndex: number,
  formerBars: readonly BarModel[],
): readonly BarModel[] {
  const next = bars[barIndex];
  if (!next) return bars;
  const keySignature = next.keySignature ?? formerBars[barIndex]?.keySignature;
  return replaceAt(bars, barIndex, withField(next, "keySignature", keySignature));
}
