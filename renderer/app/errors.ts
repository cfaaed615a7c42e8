import type { MessageKey } from "@quavrelle/i18n";
import { detailOf, getTranslator } from "../i18n/index.ts";
import { windowStore } from "./window-store.ts";

/** Shows the text in the window's banner. */
export const showError = (error: string): void => windowStore.setState({ error });

export const clearError = (): void => windowStore.setState({ error: null });

/** Logs the failure and shows its message with the error's own words in it. */
export function reportFailure(log: string, key: MessageKey, error: unknown): void {
  console.error(log, error);
  showError(getTranslator().t(key, { detail: detailOf(error) }));
}
