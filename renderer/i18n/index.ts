export { publishLocale } from "./publish-locale.ts";
export { getTranslator, useT } from "./translator.ts";
