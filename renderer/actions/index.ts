export {
  type ActionContext,
  askToDeleteTrack,
  isActionAvailable,
  isActionOn,
  runAction,
} from "./actions.ts";
export { chooseBottomPanelTab, closeBottomPanel, useBottomPanelState } from "./bottom-panel-state.ts";
export { jumpToAddress, jumpToBar } from "./jumps.ts";
export { Keyboard } from "./keyboard.tsx";
export { KEYMAP, type KeyAction } from "./keymap.ts";
export { ScoreMenu } from "./score-menu.tsx";
