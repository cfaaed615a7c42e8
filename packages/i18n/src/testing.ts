import { loadLanguage } from "./index.ts";

/** Runs before every test file: tests read English texts without waiting for them. */
await loadLanguage("en");
