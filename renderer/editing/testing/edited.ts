import {
  type CommandResult,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  type EditState,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import { at, deepFreeze, song } from "@quavrelle/model/testing";
import { setSongInfo } from "../song-info.ts";

/** The cursor at a beat of the first bar. */
export const cursor = (beatIndex: number, string = 1): Selection =>
  collapseTo({ ...at(0, beatIndex), string });

/** The beats of the first bar from one to another. */
export const range = (from: number, to: number): Selection => ({ anchor: at(0, from), focus: at(0, to) });

/**
 * What the commands make of a song, or a written one, with this selection or cursor, one after the other.
 * Null when the last one does not apply.
 */
export function edited(
  before: SongModel | string,
  place: Selection | CursorPosition,
  ...commands: readonly EditCommand[]
): CommandResult | null {
  let state: EditState = {
    model: deepFreeze(typeof before === "string" ? song(before) : before),
    selection: "focus" in place ? place : collapseTo(place),
  };
  let result: CommandResult | null = null;
  for (const command of commands) {
    result = command(state);
    state = result ?? state;
  }
  return result;
}

/** An edit that tells one version of a song from another. */
export const retitle = (title: string): EditCommand => setSongInfo({ title });
