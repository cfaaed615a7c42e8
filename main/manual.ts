import { MANUAL_PAGES, type ManualHelpTopic } from "@quavrelle/bridge";
import type { Locale } from "@quavrelle/i18n";
import type { Shell } from "@quavrelle/shell/api";
import { mainTranslator } from "./locale.ts";

/** Opens the manual in the user's browser; what goes wrong is logged. */
export const openManual = async (
  { opener, log }: Shell,
  site: string | null,
  topic?: ManualHelpTopic,
): Promise<void> => {
  if (!site) return log.warn("manual: this build knows no site with a manual");
  const url = buildManualUrl(site, mainTranslator().locale, topic);
  await opener.url(url).catch((error) => log.warn(`manual: could not open ${url}: ${error}`));
};

/** Opens the page of a topic that a document window names; anything else is ignored and logged. */
export const openManualTopic = async (shell: Shell, site: string | null, topic: unknown): Promise<void> => {
  if (isTopic(topic)) await openManual(shell, site, topic);
  else shell.log.warn(`manual: ignored an unknown help topic ${JSON.stringify(topic)}`);
};

const isTopic = (value: unknown): value is ManualHelpTopic =>
  typeof value === "string" && Object.hasOwn(MANUAL_PAGES, value);

/** The manual's page on the topic, or its first page; Japanese has pages of its own, all others read English. */
export const buildManualUrl = (site: string, locale: Locale, topic?: ManualHelpTopic): string => {
  const root = `${site}${locale === "ja" ? "/ja" : ""}/manual/`;
  if (!topic) return root;
  const [page, anchor] = MANUAL_PAGES[topic].split("#");
  return `${root}${page}/${anchor ? `#${anchor}` : ""}`;
};
