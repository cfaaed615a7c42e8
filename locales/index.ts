export type { Catalogue, Message, MessageKey, Messages, PluralForms, Translation } from "./catalogue.ts";
export { en } from "./en/index.ts";
