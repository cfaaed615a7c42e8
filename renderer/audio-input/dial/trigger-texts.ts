import type { Translator } from "@quavrelle/i18n";
import type { AudioCommandTriggerReport } from "./trigger.ts";

/** What the settings say of a trigger: why it can't work, or what to know about it. */
export interface TriggerNotice {
  readonly isError: boolean;
  readonly head: string;
  readonly body?: string;
}

/** Null for a trigger without an issue. */
export function audioCommandTriggerNotice(
  { t }: Translator,
  { issues }: AudioCommandTriggerReport,
): TriggerNotice | null {
  // What keeps the dial from opening comes first.
  const [issue] = issues;
  switch (issue?.kind) {
    case "unavailable":
      return { isError: true, head: t("dialog.settings.audioCommandsUnavailable") };
    case "openString":
      return {
        isError: true,
        head: t("dialog.settings.audioCommandsOpenString", { string: issue.string }),
        body: t("dialog.settings.audioCommandsOpenStringDetail"),
      };
    case "sharedPitch": {
      const [lowest, ...others] = issue.positions.toSorted((a, b) => a.fret - b.fret);
      const position = t("dialog.settings.audioCommandsPosition", { ...lowest! });
      const head =
        others.length > 0
          ? t("dialog.settings.audioCommandsSharedMore", { position, count: others.length })
          : t("dialog.settings.audioCommandsShared", { position });
      return { isError: false, head };
    }
    default:
      return null;
  }
}
