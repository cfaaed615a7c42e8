export { durationName } from "./duration-name.ts";
export { publishLocale } from "./publish-locale.ts";
export { getTranslator, useT } from "./translator.ts";
