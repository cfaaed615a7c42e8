import type { MessageKey } from "@quavrelle/i18n";
import type { ValidationIssue } from "@quavrelle/model";
import { describeIssue } from "./song-texts.ts";
import { getTranslator } from "./translator.ts";

/** What the user reads of the failures that may come to them, by the codes of their errors. */
const FAILURES: Readonly<Partial<Record<string, MessageKey>>> = {
  "unreadable-file": "app.error.unreadableSong",
  "newer-format-version": "app.error.newerFormatVersion",
  "invalid-song": "app.error.unfitSong",
  "endless-song": "app.error.endlessSong",
  "song-too-long": "app.error.songTooLong",
  "wav-too-long": "app.error.wavTooLong",
};

/** What went wrong, for a message to the user: in their language where it is anything that they can do about. */
export function detailOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { code = "", issues = [] } = error as { code?: string; issues?: readonly ValidationIssue[] };
  const translator = getTranslator();
  const detail = issues[0] ? describeIssue(translator, issues[0]) : error.message;
  const key = FAILURES[code];
  return key ? translator.t(key, { detail }) : detail;
}
