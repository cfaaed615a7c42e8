import type { ToolErrorDetail } from "@quavrelle/bridge";

/** No document window can take a tool call. */
export class McpNoWindowError extends Error {
  override readonly name = "McpNoWindowError";
  readonly code = "no-window";

  constructor() {
    super("No document window is open. Open a file in Quavrelle first.");
  }
}

/** The window has not answered in time, and was told to give the call up. */
export class McpTimeoutError extends Error {
  override readonly name = "McpTimeoutError";
  readonly code = "timeout";

  constructor(limitMs: number) {
    super(`Quavrelle did not respond within ${limitMs}ms.`);
  }
}

/** The window or its page has gone. */
export class McpWindowClosedError extends Error {
  override readonly name = "McpWindowClosedError";
  readonly code = "window-closed";

  constructor() {
    super("The document window was closed while the request was in flight.");
  }
}

/** The call was refused, by the window or on the way there. */
export class McpToolFailure extends Error {
  override readonly name = "McpToolFailure";
  readonly code: string;
  readonly detail: ToolErrorDetail;

  constructor(detail: ToolErrorDetail) {
    super(detail.message);
    this.code = detail.code;
    this.detail = detail;
  }
}

/** The call ended for this reason while the window had it. Nobody waits to hear whether it was carried out. */
export class McpUnansweredError extends Error {
  override readonly name = "McpUnansweredError";
  readonly code: string;

  constructor(reason: Error) {
    super(`${reason.message} The change may have been made: read the song before you make it again.`);
    this.code = errorCodeOf(reason);
  }
}

/** Another program listens on the port. */
export class McpPortInUseError extends Error {
  override readonly name = "McpPortInUseError";
  readonly port: number;

  constructor(port: number) {
    super(`Port ${port} is already in use`);
    this.port = port;
  }
}

/** What AI clients get to tell failures apart by. */
export const errorCodeOf = (error: unknown): string => {
  const code = (error as { code?: unknown } | null)?.code;
  return typeof code === "string" ? code : "internal";
};

export const messageOf = (error: unknown, otherwise = "The tool call failed."): string =>
  error instanceof Error ? error.message : otherwise;
