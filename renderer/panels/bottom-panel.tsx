import { scanBarFill } from "@quavrelle/model";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import {
  chooseBottomPanelTab,
  closeBottomPanel,
  jumpToAddress,
  jumpToBar,
  useBottomPanelState,
} from "../actions/index.ts";
import { IconClose, PanelTabs, ToolButton } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { boardTabLabelKey, Fretboard } from "../score/index.ts";
import { type BottomPanelTab, type SequencePort, useT, windowStore } from "../state/index.ts";
import { PedalboardPanel } from "./pedalboard/pedalboard.tsx";
import { Problems, type ProblemsProps } from "./warnings.tsx";

export interface BottomPanelProps extends ProblemsProps {
  readonly isOpen: boolean;
  readonly tab: BottomPanelTab;
  /** Opens the panel too. */
  readonly onTabChange: (tab: BottomPanelTab) => void;
  readonly onClose: () => void;
  readonly sequencePort: SequencePort | null;
  /** The content of the pedalboard's tab. */
  readonly pedalboard: ReactNode;
}

/** The drawer under the score: pedalboard, instrument, warnings. Closed, its tabs remain. */
export function BottomPanel(props: BottomPanelProps) {
  const { isOpen, tab, onTabChange, onClose } = props;
  const { t } = useT();
  const boardLabelKey = useStore(scoreStore, ({ model, selection }) =>
    boardTabLabelKey(model.tracks[selection.focus.trackIndex]),
  );
  const barFillCount = useStore(scoreStore, (state) => scanBarFill(state.model).length);
  const problemCount = props.warnings.length + barFillCount + props.unsupported.length;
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
          onChange={onTabChange}
        />
        {isOpen && (
          <ToolButton label={t("panel.bottom.close")} className="is-mini" onClick={onClose}>
            <IconClose size={12} />
          </ToolButton>
        )}
      </div>
      {isOpen && tab === "pedalboard" && props.pedalboard}
      {isOpen && tab === "fretboard" && <Fretboard sequencePort={props.sequencePort} />}
      {isOpen && tab === "warnings" && <Problems {...props} />}
    </section>
  );
}

/** The bottom panel, at work on the open song. */
export function Drawer() {
  const { isOpen, tab } = useBottomPanelState();
  const warnings = useStore(scoreStore, (state) => state.importWarnings);
  const unsupported = useStore(windowStore, (state) => state.unsupported);
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  const latency = useStore(windowStore, (state) => state.latency);
  return (
    <BottomPanel
      isOpen={isOpen}
      tab={tab}
      onTabChange={chooseBottomPanelTab}
      onClose={closeBottomPanel}
      warnings={warnings}
      unsupported={unsupported}
      sequencePort={sequencePort}
      pedalboard={<PedalboardPanel latency={latency} />}
      onJumpToBar={jumpToBar}
      onJumpToAddress={jumpToAddress}
    />
  );
}
