import { getIpcClient } from "@quavrelle/bridge";
import {
  type BeatModel,
  collapseTo,
  type EditCommand,
  isCollapsed,
  type Selection,
  toMainBeat,
} from "@quavrelle/model";
import { getTranslator, showError, withdrawError } from "../state/index.ts";
import {
  copiedSelection,
  extractBeats,
  firstSelected,
  parsePayload,
  selectedVoices,
} from "./clipboard-payload.ts";
import { notesWithoutString } from "./copied-notes.ts";
import { isAtPasted } from "./history.ts";
import { atMoment } from "./moments.ts";
import { pasteBeats } from "./paste.ts";
import { endPickupBefore, toRestBeat } from "./rests.ts";
import { holdSelection, scoreStore } from "./score-store.ts";
import { withoutSelectedSimiles } from "./similes.ts";
import { editResult, forEachBeatInRange, startOfSelection } from "./steps.ts";
import { typeInScore } from "./trailing-score.ts";

export const copy = (): Promise<boolean> => writeSelection("copy");

/** Clears the copied beats once they are safe on the clipboard, unless the song has changed meanwhile. */
export async function cut(): Promise<void> {
  const { model, selection } = scoreStore.getState();
  if (!(await writeSelection("cut"))) return;
  typeInScore(() =>
    scoreStore.apply((state) => (state.model === model ? clearBeats()({ model, selection }) : null)),
  );
}

/** Leaves rests where there was the music that copying takes: the second half of cutting, after the copy has succeeded. */
export const clearBeats = (): EditCommand => (state) => {
  const rest = (beat: BeatModel) => (beat.notes.length > 0 || beat.deadSlapped ? toRestBeat(beat) : beat);
  const selected = copiedSelection(state.model, state.selection);
  const cleared = selectedVoices({ ...state, selection: selected }).reduce(
    (model, selection) => forEachBeatInRange({ model, selection }, "command.cut", rest)?.model ?? model,
    state.model,
  );
  const selection = isCollapsed(state.selection) ? state.selection : startOfSelection(selected);
  const silent = editResult(state, withoutSelectedSimiles(state, cleared), "command.cut");
  const result = endPickupBefore({ ...state, selection: selected }, silent);
  if (!result)
    return selection === state.selection ? null : { model: state.model, selection, label: "command.cut" };
  // As pasting reads them.
  const writes = parsePayload(JSON.stringify(extractBeats(state.model, state.selection)));
  return { ...result, selection, opposite: { at: firstSelected(selection), does: { writes } } };
};

/**
 * Text that isn't copied beats does nothing. The beats land where the cursor stood when they were asked for; if it has
 * moved on since, it stays where it is now. Pasted again from there, they follow those pasted before.
 */
export async function paste(): Promise<void> {
  const { selection: cursor, undoStack, documentInstance } = scoreStore.getState();
  const goesOn = isAtPasted(cursor, undoStack.at(-1));
  const letGo = holdSelection(cursor);
  try {
    const payload = parsePayload(await getIpcClient().clipboard.readText());
    if (!payload || scoreStore.getState().documentInstance !== documentInstance) return;
    const { model, selection } = scoreStore.getState();
    const held = letGo();
    const isGone = held.focus.beatIndex < 0;
    const place = isGone ? selection : goesOn ? behind(held) : held;
    const result = atMoment(pasteBeats(payload))({ model, selection: place });
    const lacking = notesWithoutString(payload, model.tracks[place.focus.trackIndex]);
    const pasted = lacking === "all" ? null : result;
    if (!pasted) tellOfMisfit(result ? "app.error.pasteStrings" : "app.error.pasteMisfit");
    const hasMovedOn = selection !== cursor;
    const isPasted = typeInScore(() =>
      scoreStore.apply(() => pasted && (hasMovedOn ? { ...pasted, selection } : pasted)),
    );
    if (isPasted && lacking === "some") tellOfMisfit("app.error.pasteSomeStrings");
  } catch (error) {
    console.error("[clipboard] paste failed:", error);
  } finally {
    letGo();
  }
}

/** Notes that the instrument can't play are not pasted, and the banner says so until the song is written on. */
function tellOfMisfit(misfit: `app.error.paste${"Misfit" | "Strings" | "SomeStrings"}`): void {
  const text = getTranslator().t(misfit);
  showError(text);
  const unsubscribe = scoreStore.subscribe(({ model }, before) => {
    if (model === before.model) return;
    unsubscribe();
    withdrawError(text);
  });
}

const behind = ({ focus }: Selection): Selection =>
  collapseTo({ ...toMainBeat(focus), beatIndex: focus.beatIndex + 1 });

/** Copies the selected beats. False when there are none, or the clipboard can't be written. */
async function writeSelection(action: "copy" | "cut"): Promise<boolean> {
  const { model, selection } = scoreStore.getState();
  const payload = extractBeats(model, selection);
  if (!payload) return false;
  try {
    const text = JSON.stringify(payload);
    await getIpcClient().clipboard.writeText(text);
    // Whoever pastes it next doesn't wait for that.
    requestIdleCallback(() => parsePayload(text));
    return true;
  } catch (error) {
    console.error(`[clipboard] ${action} failed:`, error);
    return false;
  }
}
