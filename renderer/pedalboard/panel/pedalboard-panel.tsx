/*
 * Puts together the panel from one view of the shown board: the scope controls, the presets, the
 * output readout and the pedal row. The view decides what may be changed, and its `editable` both
 * hides the presets and locks the row.
 */
import type { LatencyInfo } from "../../audio/index.ts";
import { chainForBoard } from "../boards/chains.ts";
import { OutputReadout } from "./output-readout.tsx";
import { PedalRow } from "./pedal-row.tsx";
import { PresetControls } from "./preset-controls.tsx";
import { ScopeControls } from "./scope-controls.tsx";
import { useShownBoard } from "./shown-board.ts";

interface PedalboardPanelProps {
  /** Null while the engine does not run. */
  readonly latency: LatencyInfo | null;
}

/** The pedals that the focused track plays through. */
export function PedalboardPanel({ latency }: PedalboardPanelProps) {
  const view = useShownBoard();
  // Worked out once and handed to the three parts, so that saving a preset or a default stores the
  // same chain that the row shows.
  const chain = chainForBoard(view.board);
  return (
    <div className="pedalboard">
      <div className="board-head">
        <ScopeControls view={view} chain={chain} />
        {view.editable && <PresetControls chain={chain} />}
        <OutputReadout latency={latency} />
      </div>
      <PedalRow chain={chain} readOnly={!view.editable} />
    </div>
  );
}
