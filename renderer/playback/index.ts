export { attachSequenceBridge, type PlaybackParts } from "./sequence-bridge.ts";
export { createSequenceSoundingFeed } from "./sounding/sounding-feed.ts";
