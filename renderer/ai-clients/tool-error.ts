import type { ToolErrorDetail } from "@quavrelle/bridge";
import type { TargetProblem } from "./plans/plan.ts";

/** A call that can't be carried out as it was made. */
export class ToolError extends Error {
  override readonly name = "ToolError";
  readonly code: string;

  constructor({ code, message }: ToolErrorDetail) {
    super(message);
    this.code = code;
  }
}

export const errorCodeOf = (error: unknown): string => (error instanceof ToolError ? error.code : "internal");

export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : "the tool call failed";

/** An edit that makes sense and still wasn't made: an answer, no error. */
export interface RefusedEdit {
  readonly applied: false;
  readonly reason: "playback-locked" | "no-op" | "rejected" | "approval-timeout" | "stale" | "other-song";
  /** With "no-op", why nothing changed. */
  readonly noChange?: TargetProblem;
}
