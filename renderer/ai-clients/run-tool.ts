import { formatCombo, type ToolPayload, type ToolRequest } from "@quavrelle/bridge";
import {
  type BeatAddress,
  clampSelection,
  type EditCommand,
  type SongModel,
  validateSong,
  validationErrors,
  withField,
} from "@quavrelle/model";
import { captureStore } from "../audio-input/index.ts";
import { commitFocusedField } from "../controls/index.ts";
import { lastStep, scoreStore } from "../editing/index.ts";
import { getTranslator, playbackStore, TRACK_PRESET_LABEL_KEYS, windowStore } from "../state/index.ts";
import { leavesTyping, obstacleTo, runAppAction } from "./app-actions.ts";
import { type ApprovalContext, approvalFor, approveAppAction, requestApproval } from "./ask-user.ts";
import {
  appPayload,
  readIndex,
  refused,
  type TargetProblem,
  UNCHANGED_DIAGNOSIS,
  type WritePlan,
} from "./plans/plan.ts";
import { planForTool } from "./plans/plans.ts";
import { placeText } from "./plans/targets.ts";
import { describeIssue, describeWarning, type ReadContext, readContext, unfilledBars } from "./reading.ts";
import { editFor, isElsewhere, movedSince, noteEarlierReading, notePart, noteReading } from "./seen-songs.ts";
import { type RefusedEdit, ToolError } from "./tool-error.ts";
import { aiLabel } from "./words.ts";

/**
 * Carries out what an AI client asks for. A refusal that belongs to the edit itself is an answer; rejects with a
 * `ToolError` when the call makes no sense. The signal says that nobody waits for the answer any more.
 */
export async function runTool(request: ToolRequest, signal: AbortSignal): Promise<ToolPayload> {
  const { client, hasRead, tool, args } = request;
  const planned = planForTool(tool, args, {
    trackPresetName: (presetId) => getTranslator().t(TRACK_PRESET_LABEL_KEYS[presetId]),
  });
  if (!planned.ok) throw new ToolError(planned.error);
  const { plan } = planned;
  if (hasRead) noteEarlierReading(client);
  if (plan.kind === "read") {
    noteReading(client, tool === "readSongDocument");
    notePart(client, tool, args);
    return plan.read(readContext());
  }
  const approval = await approvalFor(request);
  signal.throwIfAborted();
  if (isElsewhere(client))
    return plan.kind === "app"
      ? appPayload(refused("other-song", REFUSALS["other-song"]))
      : writePayload(OTHER_SONG, scoreStore.getState().model, readContext());
  const named = { trackIndex: readIndex(args.trackIndex), barIndex: readIndex(args.barIndex) };
  const moved = plan.kind === "write" && movedSince(client, named);
  if (moved) return writePayload(movedAway(moved), scoreStore.getState().model, readContext());

  // What the user is typing gets into the song first: files are to have it, and between a question and its answer it would
  // make the edit stale.
  const needsText = approval || (plan.kind === "app" && !leavesTyping(plan.action, client));
  if (needsText && windowStore.getState().isTyping) commitFocusedField();
  if (plan.kind === "app") {
    // Nobody is asked about what can't be done.
    const refusal =
      approval &&
      ((await obstacleTo(plan.action, client)) ?? (await approveAppAction(approval, plan.action)));
    return appPayload(refusal ?? (await runAppAction(plan.action, client, signal)));
  }
  const before = scoreStore.getState().model;
  const outcome = await (plan.kind === "write"
    ? applyCommand(plan, client, approval)
    : applyHistory(plan.kind, client, approval));
  // Under the start screen the edit would stay unseen.
  if (outcome.applied) windowStore.setState({ isStartScreen: false });
  return writePayload(outcome, before, readContext());
}

/*
 * Edits go through the score store like the user's own, so the same history takes them back. They are never reflowed:
 * a client counts on the bars that it wrote.
 */

/** The command as a step of its own: it neither merges into what the user has just done at the same place, nor takes it back. */
const asClients =
  (command: EditCommand): EditCommand =>
  (state) => {
    const made = command(state);
    const own = made && withField(made, "coalesceKey", null);
    return own && !lastStep(scoreStore.getState())?.isByClient ? withField(own, "deed", null) : own;
  };

/** Makes the edit, once the user has approved it where that is asked for. */
async function applyCommand(
  { command: asked, diagnose, findUnmet, describe }: WritePlan,
  client: string,
  approval: ApprovalContext | null,
): Promise<WriteOutcome> {
  const command = asClients(asked);
  const noOp = (): RefusedEdit => ({
    applied: false,
    reason: "no-op",
    noChange: diagnose(scoreStore.getState().model),
  });
  if (isLocked()) return PLAYBACK_LOCKED;
  if (approval) {
    const edit = scoreStore.tryOut(command, { reflow: REFLOW_OFF });
    if (!edit) return noOp();
    const refusal = await requestApproval(approval, getTranslator().t(edit.label), edit.model);
    if (refusal) return refusal;
    if (isLocked()) return PLAYBACK_LOCKED;
  }
  // A field forgets what was typed for a beat that moves.
  if (windowStore.getState().isTyping && command(scoreStore.getState())?.change) commitFocusedField();
  const before = scoreStore.getState();
  const result = command(before);
  const keepsSelection = needsCursor();
  const options = { reflow: REFLOW_OFF, keepsSelection, isByClient: true };
  if (!result || !editFor(client, () => scoreStore.apply(() => result, Date.now(), options))) return noOp();
  const { model, undoStack } = scoreStore.getState();
  const hasPlace = result.selection !== before.selection;
  const isTakingBack = model === before.undoStack.at(-1)?.model;
  const place = isTakingBack ? result.selection : undoStack.at(-1)!.end;
  const { trackIndex, barIndex, voiceIndex, beatIndex } = clampSelection(model, place).focus;
  const unmet = findUnmet(model);
  return {
    applied: true,
    undoLabel: aiLabel(undoStack.at(-1)!.label),
    ...(hasPlace && { focus: { trackIndex, barIndex, voiceIndex, beatIndex } }),
    isCursorThere: !keepsSelection,
    about: describe(model, before.model),
    wayBack: `The user can undo it with ${formatCombo("Mod+z")}${unmet ? `. But ${unmet.message}` : ""}`,
  };
}

/**
 * Whether the user needs the cursor where it is: they have put it there, are typing a text for the beat, or are playing notes
 * in. One that nobody but clients has moved goes along with their edits, and shows them.
 */
const needsCursor = (): boolean =>
  scoreStore.getState().isCursorPlaced ||
  windowStore.getState().isTyping ||
  captureStore.getState().isListening;

/** Takes back the last edit, or makes it again. The user's own ones are touched only with their consent. */
async function applyHistory(
  kind: "undo" | "redo",
  client: string,
  approval: ApprovalContext | null,
): Promise<WriteOutcome> {
  if (isLocked()) return PLAYBACK_LOCKED;
  const state = scoreStore.getState();
  const step = state[`${kind}Stack`].at(-1);
  if (!step) return refusedStep(null, `there is nothing to ${kind}`);
  const name = `“${aiLabel(step.label)}”`;
  if (approval) {
    const { t } = getTranslator();
    const summary = t(`mcp.approval.${kind}`, { target: t(step.label) });
    const warning = step.isByClient ? null : t("mcp.approval.ownEdit");
    const refusal = await requestApproval(approval, summary, step.model, warning);
    if (refusal) return refusal;
    if (isLocked()) return PLAYBACK_LOCKED;
  } else if (!step.isByClient) {
    const keys = formatCombo(kind === "undo" ? "Mod+z" : "Mod+Shift+z");
    return refusedStep(
      "users-edit",
      `the last edit, ${name}, is the user's own. They can ${kind} it with ${keys}; correct yours with another edit`,
    );
  }
  editFor(client, () => scoreStore[kind]({ keepsSelection: needsCursor(), isByClient: true }));
  return {
    applied: true,
    undoLabel: aiLabel(`command.${kind}`),
    about: kind === "undo" ? `${name} is undone` : `${name} is made again`,
    wayBack: kind === "undo" ? "Call redo to bring it back" : "Call undo to take it back",
  };
}

const refusedStep = (cause: TargetProblem["cause"], message: string): RefusedEdit => ({
  applied: false,
  reason: "no-op",
  noChange: { cause, message },
});

const movedAway = (moved: string): RefusedEdit =>
  refusedStep(
    "moved",
    `the user or another client has moved, inserted or deleted tracks or bars since you last read: ${moved}. Read of the song again, for instance with getTracksSummary or getBarRange, then call with the new numbers`,
  );

const isLocked = (): boolean => playbackStore.getState().isPlaying;

const REFLOW_OFF = { pushOverflow: false, fillShortage: false };
const PLAYBACK_LOCKED: RefusedEdit = { applied: false, reason: "playback-locked" };
const OTHER_SONG: RefusedEdit = { applied: false, reason: "other-song" };

/** What became of an edit, an undo or a redo. */
type WriteOutcome = AppliedEdit | RefusedEdit;

interface AppliedEdit {
  readonly applied: true;
  /** What the user's history calls it, in English. */
  readonly undoLabel: string;
  /** Where the edit ended; not told after undo and redo, and when it was made nowhere in the music. */
  readonly focus?: BeatAddress;
  /** The cursor has gone there. Otherwise the user needs it elsewhere. */
  readonly isCursorThere?: boolean;
  /** What it did, where that isn't what the client has just said. */
  readonly about: string | null;
  readonly wayBack: string;
}

/** The most issues that come with an edit; `getValidation` lists them all. */
const MAX_ISSUES = 20;

/** What the client hears of it. */
function writePayload(
  outcome: WriteOutcome,
  before: SongModel,
  { model, importWarnings }: ReadContext,
): ToolPayload {
  const issues = outcome.applied ? validateSong(model) : [];
  const errors = validationErrors(issues);
  return {
    text: outcome.applied
      ? appliedText(outcome, errors.length, unfilledBars(before, model))
      : refusalText(outcome),
    isError: !outcome.applied,
    data: {
      applied: outcome.applied,
      reason: outcome.applied ? null : outcome.reason,
      undoLabel: outcome.applied ? outcome.undoLabel : null,
      cause: (!outcome.applied && outcome.noChange?.cause) || null,
      focus: (outcome.applied && outcome.focus) || null,
      errorCount: errors.length,
      validation: [...new Set([...errors, ...issues])].slice(0, MAX_ISSUES).map(describeIssue),
      warnings: importWarnings.map(describeWarning),
    },
  };
}

const appliedText = (
  { undoLabel, focus, isCursorThere, about, wayBack }: AppliedEdit,
  errorCount: number,
  unfilled: string | null,
): string =>
  [
    `applied(${undoLabel})`,
    ...(about ? [about] : []),
    ...(focus ? [`The ${isCursorThere ? "cursor is now" : "edit is"} at ${placeText(focus)}`] : []),
    errorCount === 0 ? "no validation errors" : `${errorCount} validation error(s)`,
    ...(unfilled ? [unfilled] : []),
    wayBack,
  ].join(". ");

function refusalText({ reason, noChange = UNCHANGED_DIAGNOSIS }: RefusedEdit): string {
  return reason === "no-op"
    ? `nothing changed: ${noChange.message.replace(/^nothing changed: /, "")}`
    : REFUSALS[reason];
}

const REFUSALS = {
  "playback-locked":
    "nothing changed: the song is playing, and cannot be edited until it stops. Ask the user to stop it, then call again",
  rejected:
    "the user did not approve the change; propose something different or explain the intent, then retry",
  "approval-timeout":
    "nothing changed: the user did not respond in time (approval mode is on), and is no longer asked. Tell them, then call again",
  stale:
    "the open song changed while waiting for approval, so nothing was applied; re-read the current state and retry",
  "other-song":
    "nothing was done: another song may be open now than the one that you read. Read of this one first, for instance with getSongMetadata, and call again only if the user wants it there",
} as const;
