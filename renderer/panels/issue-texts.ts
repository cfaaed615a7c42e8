import type { MessageKey, Translator } from "@quavrelle/i18n";
import type { IssueLocation, ValidationIssue } from "@quavrelle/model";

/** A place in the song as the user counts it; empty when nothing is known of it. */
export function formatIssueLocation({ t, format }: Translator, location: IssueLocation | undefined): string {
  if (!location) return "";
  const part = (key: MessageKey, position: number | undefined) =>
    position === undefined ? [] : [t(key, { index: format.number(position + 1) })];
  return [
    ...part("validation.location.track", location.trackIndex),
    ...part("validation.location.bar", location.barIndex),
    ...part("validation.location.voice", location.voiceIndex || undefined),
    ...part("validation.location.beat", location.beatIndex),
    ...(location.inGrace ? [t("validation.location.grace")] : []),
  ].join(t("validation.location.separator"));
}

/** An issue as a sentence for the user, with its place in front where that is known. */
export function describeIssue(translator: Translator, issue: ValidationIssue): string {
  const message = translator.t(`validation.${issue.code}` as MessageKey, issue.params);
  const location = formatIssueLocation(translator, issue.location);
  return location ? translator.t("validation.at", { location, message }) : message;
}
