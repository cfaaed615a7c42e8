export type { Catalogue, Message, MessageKey, Messages, PluralForms } from "./catalogue.ts";
export { en } from "./en/index.ts";
