export { keepCursorInSight } from "./cursor-in-sight.ts";
export { answerHost } from "./host.ts";
export { followLoop, followPlayback } from "./playback.ts";
export { playScore } from "./sequence.ts";
export { keepSettings } from "./settings.ts";
export { playSound } from "./sound.ts";
export { answerStartScreenKeys, fillStartScreen } from "./start-screen.ts";
export { countUsage } from "./usage.ts";
export { publishWindowTitle } from "./window-title.ts";
