export * from "./advance.ts";
export * from "./moves.ts";
export * from "./positions.ts";
export { createVoice, enterNextBarVoice } from "./second-voice.ts";
