export { clearBeats } from "./cut.ts";
export { parsePayload } from "./parse-payload.ts";
export { pasteBeats } from "./paste.ts";
export { type BeatClipboardPayload, extractBeats, type SourceArticulation } from "./payload.ts";
