import type { MessageKey, Translator } from "@quavrelle/i18n";
import type { ConversionWarning, IssueLocation, IssueParams, ValidationIssue } from "@quavrelle/model";

/** The message of a code. One that has none comes back as its key. */
const lookup = ({ t }: Translator, namespace: string, code: string, params?: IssueParams): string =>
  t(`${namespace}.${code}` as MessageKey, params);

/** What an import or export changed or lost. */
export const translateWarning = (translator: Translator, { code, params }: ConversionWarning): string =>
  lookup(translator, "warning", code, params);

export const translateIssue = (translator: Translator, { code, params }: ValidationIssue): string =>
  lookup(translator, "validation", code, params);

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
  const message = translateIssue(translator, issue);
  const location = formatIssueLocation(translator, issue.location);
  return location ? translator.t("validation.at", { location, message }) : message;
}
