import type { PushChannel } from "@quavrelle/bridge";
import type { ShellWindow } from "@quavrelle/shell/api";

/** Tells one window. */
export const push = <Payload>(window: ShellWindow, channel: PushChannel<Payload>, payload: Payload): void =>
  window.send(channel, payload);
