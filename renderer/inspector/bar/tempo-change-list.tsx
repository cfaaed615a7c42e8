/*
 * Lists the tempo changes inside one bar and offers a popover to add another. Rows come straight
 * from `masterBar`, and adding, removing or toggling goes through `scoreStore`. The values of a
 * change being added live in the popover's form until it is submitted.
 */
import type { MasterBarModel, TempoChange } from "@quavrelle/model";
import { useState } from "react";
import {
  AddPopover,
  AddPopoverSubmit,
  IconToggle,
  InspectorList,
  InspectorRow,
  NumberField,
} from "../../controls/index.ts";
import {
  addTempoChange,
  removeTempoChange,
  scoreStore,
  toggleTempoChangeLinear,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconTempoRamp } from "../../icons/index.ts";
import { listSummary } from "../options.tsx";
import { QuarterEquals } from "../quarter-equals.tsx";
import { RemovableItem } from "../removable-item.tsx";

interface TempoChangeListProps {
  masterBar: MasterBarModel;
}

export function TempoChangeList({ masterBar }: TempoChangeListProps) {
  const { t } = useT();
  // A bar without tempo changes may have no array at all, and the empty one lets the summary and
  // the rows work the same way.
  const changes = masterBar.tempoChanges ?? [];
  return (
    <InspectorList
      label={t("inspector.bar.tempoChanges")}
      summary={listSummary(t, changes)}
      headAction={
        <AddPopover label={t("inspector.bar.tempoAdd")}>
          {(close) => (
            <TempoChangeAdder
              onAdd={(bpm, position) => {
                // The form hands over a fraction of the bar, which goes into the command as it is.
                scoreStore.apply(addTempoChange(bpm, position));
                close();
              }}
            />
          )}
        </AddPopover>
      }
    >
      {changes.map((change, index) => (
        <TempoChangeRow key={index} change={change} index={index} />
      ))}
    </InspectorList>
  );
}

interface TempoChangeRowProps {
  change: TempoChange;
  /**
   * Place of the change in the bar's list. The remove and toggle commands find the change by it,
   * so rows must be drawn in the order of the stored list, without sorting or filtering.
   */
  index: number;
}

function TempoChangeRow({ change: { position, bpm, isLinear }, index }: TempoChangeRowProps) {
  const { t } = useT();
  // Rounded for reading only, so two close changes can show the same number: 0.125 and 0.13 both
  // read 13 %.
  const percent = Math.round(position * 100);
  const name = t("inspector.bar.tempoChangeRow", { percent, bpm });
  return (
    <RemovableItem label={t("inspector.list.remove", { name })} remove={removeTempoChange(index)}>
      <span className="num insp-position">{percent} %</span>
      <span className="num insp-tempo">
        <QuarterEquals />
        &nbsp;{bpm}
      </span>
      <IconToggle
        label={t("inspector.bar.tempoLinear")}
        boxed
        pressed={isLinear === true}
        onToggle={() => scoreStore.apply(toggleTempoChangeLinear(index))}
      >
        <IconTempoRamp />
      </IconToggle>
    </RemovableItem>
  );
}

/** `position` goes from 0, the start of the bar, to 1. */
function TempoChangeAdder({ onAdd }: { onAdd: (bpm: number, position: number) => void }) {
  const { t } = useT();
  // Drafts for the two fields, starting at 120 on the first instant of the bar. Nothing reaches
  // the song until submit, where a percent of 50 becomes position 0.5.
  const [bpm, setBpm] = useState(120);
  const [percent, setPercent] = useState(0);
  return (
    <>
      <InspectorRow label={t("inspector.tempo.bpmA11y")}>
        <NumberField
          ariaLabel={t("inspector.tempo.bpmA11y")}
          width={80}
          prefix={<QuarterEquals />}
          scrub
          min={10}
          max={400}
          value={bpm}
          onCommit={setBpm}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.tempo.positionA11y")}>
        <NumberField
          ariaLabel={t("inspector.tempo.positionA11y")}
          width={80}
          suffix="%"
          min={0}
          max={100}
          value={percent}
          onCommit={setPercent}
        />
      </InspectorRow>
      <AddPopoverSubmit onClick={() => onAdd(bpm, percent / 100)} />
    </>
  );
}
