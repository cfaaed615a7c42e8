import { scanBarFill } from "@quavrelle/model";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { boardTabLabelKey, Fretboard } from "../boards/index.ts";
import type { BottomPanelTab, SequencePort } from "../contracts/index.ts";
import { PanelTabs } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { IconClose } from "../icons/index.ts";
import { ToolButton } from "./tool-button.tsx";
import { Problems, type ProblemsProps } from "./warnings/problems.tsx";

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
