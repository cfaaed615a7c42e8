/*
 * Shows the sustain pedal marks of one bar, with a percent field to move a mark, a button to
 * remove it and a head button to add one. Marks are read from `bars` at every render, and changes
 * go back as commands applied to `scoreStore`, so the component keeps no state of its own.
 * Positions are fractions of the bar from 0 to 1, and percent exists only in the fields.
 */
import { type BarModel, clamp, replaceAt, type SustainPedal } from "@quavrelle/model";
import { InspectorList, InspectorSquareButton, NumberField, SegmentedControl } from "../../controls/index.ts";
import {
  addSustainPedal,
  pedalStateAfter,
  removeSustainPedal,
  scoreStore,
  setSustainPedals,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { listSummary } from "../options.tsx";
import { RemovableItem } from "../removable-item.tsx";
import { pedalTypeOptions } from "./structure-options.tsx";

interface SustainPedalListProps {
  trackIndex: number;
  barIndex: number;
  /** All bars of the track. */
  bars: readonly BarModel[];
}

const percentOf = ({ position }: SustainPedal): number => Math.round(position * 100);

/** Where in the bar the pedal is pressed and released. Each mark moves between its neighbours. */
export function SustainPedalList({ trackIndex, barIndex, bars }: SustainPedalListProps) {
  const { t } = useT();
  const marks = bars[barIndex]?.sustainPedals ?? [];
  // The slice runs from the first bar through this one, because a press in an earlier bar can
  // still hold here. The result only words the add button; the command itself is given no type.
  const isDown = pedalStateAfter(bars.slice(0, barIndex + 1)) === "down";
  const move = (index: number, percent: number) => {
    // The exact neighbours bound the move, so marks keep their order. The field limits are rounded
    // and too coarse for that: with the next mark at 0.336 the field allows 34, and 0.34 is pulled
    // back to 0.336. The outermost marks are bounded by 0 and 1.
    const position = clamp(percent / 100, marks[index - 1]?.position ?? 0, marks[index + 1]?.position ?? 1);
    scoreStore.apply(
      setSustainPedals(trackIndex, barIndex, replaceAt(marks, index, { ...marks[index]!, position })),
    );
  };
  return (
    <InspectorList
      label={t("inspector.pedal.title")}
      summary={listSummary(t, marks)}
      headAction={
        <InspectorSquareButton
          kind="add"
          boxed
          label={t("inspector.pedal.addA11y", {
            type: t(isDown ? "inspector.pedal.up" : "inspector.pedal.down"),
          })}
          onClick={() => scoreStore.apply(addSustainPedal(trackIndex, barIndex))}
        />
      }
    >
      {marks.map((mark, index) => (
        <RemovableItem
          key={index}
          label={t("inspector.list.remove", { name: t(`inspector.pedal.${mark.type}`) })}
          remove={removeSustainPedal(trackIndex, barIndex, index)}
        >
          <NumberField
            ariaLabel={t("inspector.pedal.positionA11y", { number: index + 1 })}
            compact
            hideStepper
            suffix="%"
            min={marks[index - 1] ? percentOf(marks[index - 1]!) : 0}
            max={marks[index + 1] ? percentOf(marks[index + 1]!) : 100}
            value={percentOf(mark)}
            onCommit={(percent) => move(index, percent)}
          />
          {/* Presses and releases alternate over the whole track, so none can become the other. */}
          <SegmentedControl
            ariaLabel={t("inspector.pedal.typeA11y", { number: index + 1 })}
            size="sm"
            disabled
            options={pedalTypeOptions(t)}
            value={mark.type}
            onChange={() => {}}
          />
        </RemovableItem>
      ))}
    </InspectorList>
  );
}
