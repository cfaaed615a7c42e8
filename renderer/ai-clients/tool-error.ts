import type { ToolErrorDetail } from "@quavrelle/bridge";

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
