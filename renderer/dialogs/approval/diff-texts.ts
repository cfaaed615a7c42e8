/*
 * Turns the parts of an edit's diff into texts in the user's language. A location is a chain of
 * labels, each formatted like a single field label and then joined.
 */
import type { MessageKey, Translator } from "@quavrelle/i18n";
import type { DiffLabel, DiffValue } from "../../contracts/index.ts";

/**
 * Without a key the fallback is shown untranslated. The index is compared with undefined, so 0 is
 * still printed.
 */
export function formatDiffLabel({ t, format }: Translator, { key, fallback, index }: DiffLabel): string {
  const name = key === null ? fallback : t(key as MessageKey);
  return index === undefined ? name : t("diff.indexed", { name, index: format.number(index) });
}

/** From the outside in: "Track 3 / Bar 2". */
export const formatDiffLocation = (translator: Translator, labels: readonly DiffLabel[]): string =>
  labels.map((label) => formatDiffLabel(translator, label)).join(translator.t("diff.locationSeparator"));

/**
 * Any other kind becomes part of the message key, so a new kind needs its own "diff.value."
 * message.
 */
export function formatDiffValue({ t }: Translator, value: DiffValue): string {
  if (value.kind === "text") return value.value;
  if (value.kind === "boolean") return t(value.value ? "diff.value.on" : "diff.value.off");
  return t(`diff.value.${value.kind}`);
}
