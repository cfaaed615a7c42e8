import { version } from "../package.json";

/** The program's version, as package.json tells it: shown in "About", written into files, compared by updates. */
export const APP_VERSION: string = version;

/** The same in every language. */
export const PRODUCT_NAME = "Quavrelle";
