import type { Locale } from "@quavrelle/i18n";

/** What is counted, with no content of the user's songs. The props are exactly those listed. */
export type UsageEvent =
  | {
      name: "session.start";
      props: {
        version: string;
        os: "mac" | "windows" | "linux";
        arch: "arm64" | "x64" | "other";
        locale: Locale;
        firstLaunch: boolean;
      };
    }
  | { name: "session.end"; props: { durationSec: number; editsCount: number } }
  | { name: "update.check"; props: { result: "up-to-date" | "available" | "failed" } }
  | PageUsageEvent;

/** The events that a page may send. */
export type PageUsageEvent =
  | { name: "file.open"; props: { kind: "gp" | "quavrelle" | "sample" | "new" } }
  | { name: "feature.use"; props: { feature: "pedalboard" | "mcp" | "audioInput" } };

export interface TelemetryControlRequest {
  action: "status" | "setEnabled" | "regenerateId" | "dismissNotice";
  /** For "setEnabled". */
  enabled?: boolean;
}

export interface TelemetryControlResult {
  /** False in builds that never send usage data. */
  available: boolean;
  enabled: boolean;
  showNotice: boolean;
}
