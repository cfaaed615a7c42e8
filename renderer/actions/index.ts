export { type ActionContext, isActionOn, MENU_COMMANDS, runAction } from "./actions.ts";
export { KEYMAP, type KeyAction, Keyboard } from "./keyboard.tsx";
export { CONTEXT_MENU_TREE, contextMenuItems, ScoreMenu } from "./score-menu.tsx";
export {
  addPresetTrack,
  askToDeleteTrack,
  chooseBottomPanelTab,
  closeBottomPanel,
  DeleteTrackDialog,
  jumpToAddress,
  jumpToBar,
  nextBarFillIssue,
  playFromCursor,
  prevBarFillIssue,
  toggleBottomPanel,
  useBottomPanelState,
} from "./window-steps.tsx";
