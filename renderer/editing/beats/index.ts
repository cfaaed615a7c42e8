export { deleteBeat, insertBeat, insertBeatAfter } from "./beat-list.ts";
export { asRest, toggleRest } from "./rests.ts";
export { changeDuration, setDuration, toggleDot, toggleDoubleDot, withLength } from "./rhythm.ts";
export { cycleDynamics } from "./techniques.ts";
export { whammyEditorTarget } from "./whammy.ts";
