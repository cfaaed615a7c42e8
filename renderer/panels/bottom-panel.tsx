/*
 * Draws the drawer's tab head and, while it is open, the one panel that belongs to the chosen tab.
 * Whether it is open and on which tab comes from a shared hook, and the head changes it through
 * actions. The problem badge and the name of the instrument tab are worked out from the score and
 * window stores even when the drawer is closed, because the tabs stay visible.
 */
import { scanBarFill } from "@quavrelle/model";
import { useStore } from "zustand";
import { chooseBottomPanelTab, closeBottomPanel, useBottomPanelState } from "../actions/index.ts";
import { IconClose, PanelTabs, ToolButton } from "../controls/index.ts";
import { trailingScore } from "../editing/index.ts";
import { boardTabLabelKey, Fretboard } from "../score/index.ts";
import { type BottomPanelTab, useT, windowStore } from "../state/index.ts";
import { PedalboardPanel } from "./pedalboard/pedalboard.tsx";
import { Problems } from "./warnings.tsx";

/** The drawer under the score: pedalboard, instrument, warnings. Closed, its tabs remain. */
export function BottomPanel() {
  const { t } = useT();
  const { isOpen, tab } = useBottomPanelState();
  // The selector returns a key, not the track, so moving the cursor between tracks with the same
  // key causes no redraw.
  const boardLabelKey = useStore(trailingScore, ({ model, selection }) =>
    boardTabLabelKey(model.tracks[selection.focus.trackIndex]),
  );
  const warningCount = useStore(trailingScore, (state) => state.importWarnings.length);
  // The scan runs over the model whenever the selector does. Only its length is returned: a fresh
  // array would differ each time and force a redraw.
  const barFillCount = useStore(trailingScore, (state) => scanBarFill(state.model).length);
  const unsupportedCount = useStore(windowStore, (state) => state.unsupported.length);
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  // Two import warnings, one bar of wrong length and two undrawn items give a badge of 5.
  const problemCount = warningCount + barFillCount + unsupportedCount;
  return (
    <section className={isOpen ? "bottom-panel is-open" : "bottom-panel"}>
      <div className="bottom-panel-head">
        <PanelTabs<BottomPanelTab>
          compact
          ariaLabel={t("panel.bottom.a11y")}
          tabs={[
            { id: "pedalboard", label: t("panel.bottom.tab.pedalboard") },
            { id: "fretboard", label: t(boardLabelKey) },
            { id: "warnings", label: t("panel.bottom.tab.warnings"), badge: problemCount, warn: true },
          ]}
          value={isOpen ? tab : null}
          onChange={chooseBottomPanelTab}
        />
        {isOpen && (
          <ToolButton label={t("panel.bottom.close")} className="is-mini" onClick={closeBottomPanel}>
            <IconClose size={12} />
          </ToolButton>
        )}
      </div>
      {isOpen && tab === "pedalboard" && <PedalboardPanel />}
      {isOpen && tab === "fretboard" && <Fretboard sequencePort={sequencePort} />}
      {isOpen && tab === "warnings" && <Problems />}
    </section>
  );
}
