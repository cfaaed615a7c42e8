import { flushSync } from "react-dom";
import { useStore } from "zustand";
import { ContextMenu } from "../../controls/index.ts";
import {
  CONTEXT_MENU_TREE,
  contextMenuItems,
  documentViewStore,
  playbackStore,
  scoreStore,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { runAction, shownSystemBreakScope } from "../actions/index.ts";
import { windowStore } from "../window-store.ts";

/** The menu of a right click on the score. */
export function ScoreMenu() {
  const place = useStore(windowStore, (state) => state.scoreMenuAt);
  return place && <OpenScoreMenu {...place} />;
}

function OpenScoreMenu({ x, y }: { x: number; y: number }) {
  const { t } = useT();
  const { model, selection } = useStore(scoreStore);
  const { isPlaying, isLoopEnabled } = useStore(playbackStore);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const systemBreakScope = shownSystemBreakScope();
  const context = { model, selection, isPlaying, isLoopEnabled, scoreViewMode, systemBreakScope };
  return (
    <ContextMenu
      x={x}
      y={y}
      ariaLabel={t("app.scoreMenu.a11y")}
      items={contextMenuItems(CONTEXT_MENU_TREE, context, t, runAction)}
      onClose={closeScoreMenu}
    />
  );
}

/** The menu is gone when this returns: actions are refused while a menu is open, and the choice comes next. */
const closeScoreMenu = (): void => flushSync(() => windowStore.setState({ scoreMenuAt: null }));
