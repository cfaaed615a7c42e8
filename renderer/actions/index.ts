export { type ActionContext, askToDeleteTrack, isActionOn, MENU_COMMANDS, runAction } from "./actions.ts";
export { chooseBottomPanelTab, closeBottomPanel, useBottomPanelState } from "./bottom-panel-state.ts";
export { jumpToAddress, jumpToBar } from "./jumps.ts";
export { KEYMAP, type KeyAction, Keyboard } from "./keyboard.tsx";
export { CONTEXT_MENU_TREE, contextMenuItems, ScoreMenu } from "./score-menu.tsx";
