/*
 * Connects a page's channels to a Usage: events and edits are passed on as they come in, and
 * control requests are answered with the result of usage.control.
 */
import { ipcChannels } from "@quavrelle/bridge";
import type { LogFacility } from "@quavrelle/shell/api";
import type { DocumentChannels } from "../channels/page-channels.ts";
import { parseRendererUsageEvent } from "./events.ts";
import type { Usage } from "./usage.ts";

export const registerTelemetryChannels = (
  { answer, listen }: DocumentChannels,
  usage: Usage,
  log: LogFacility,
): void => {
  listen(ipcChannels.telemetryRecord, (payload) => {
    // Null also for a well-formed session.end, which a page may not send.
    const event = parseRendererUsageEvent(payload);
    if (event) usage.record(event);
    else log.warn("telemetry: dropped a malformed event from the renderer");
  });
  listen(ipcChannels.telemetryCountEdit, () => usage.countEdit());
  answer(ipcChannels.telemetryControl, (request) => usage.control(request));
};
