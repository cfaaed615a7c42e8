/*
 * Draws the inspector's group for how a bar is written and sends each change to the song as a
 * command. Attributes, directions and bar lines come from `masterBar`; clef, simile mark, bar
 * number and pedals come from the track's own bar. Settings the song leaves unset are shown as a
 * word such as "auto", which the small functions at the end turn back into null. The component
 * keeps no state, so what it shows changes with its props and the language.
 */
import type {
  BarLineStyle,
  BarNumberDisplay,
  EditCommand,
  FermataType,
  MasterBarModel,
  TrackModel,
} from "@quavrelle/model";
import { memo } from "react";
import { CollapsibleGroup, InspectorGroup, InspectorRow } from "../../controls/index.ts";
import {
  scoreStore,
  setBarLine,
  setBarNumberDisplay,
  setClef,
  setClefOttava,
  setFermata,
  setSimileMark,
  toggleAnacrusis,
  toggleFreeTime,
  toggleTimeSignatureCommon,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconCommonTime } from "../../icons/index.ts";
import { ottavaOptions } from "../beat/beat-options.tsx";
import { ChoiceRow, SelectRow } from "../rows.tsx";
import { CheckList } from "./check-list.tsx";
import { DirectionList } from "./direction-list.tsx";
import {
  barNumberOptions,
  clefOptions,
  fermataOptions,
  leftBarLineOptions,
  rightBarLineOptions,
  simileOptions,
} from "./structure-options.tsx";
import { SustainPedalList } from "./sustain-pedal-list.tsx";

interface StructureSectionProps {
  /**
   * Goes to the pedal list alone; the commands of the other rows are built without a track or a
   * bar.
   */
  trackIndex: number;
  barIndex: number;
  masterBar: MasterBarModel;
  /**
   * May be missing, in which case the rows for the track's own bar are left out and the shared
   * ones stay.
   */
  track: TrackModel | undefined;
  /** That of the beat under the cursor, null for none; undefined without such a beat. */
  fermata: FermataType | null | undefined;
}

/** How the bar is written, and how the music goes through it. Its lower half belongs to the track's own bar. */
export const StructureSection = memo(function StructureSection(props: StructureSectionProps) {
  const { t } = useT();
  const { trackIndex, barIndex, masterBar, track, fermata } = props;
  // Undefined without a track, and also when the track has no bar at this index. Every row that
  // reads `bar` is therefore behind a check of it.
  const bar = track?.bars[barIndex];
  // The fermata has three states: undefined hides its row, null shows the row with none selected,
  // and "short" shows it with that choice. A plain truth test would hide the row on a beat without
  // a fermata, just where one would be added. A bar without a clef shows "g2", but that is for
  // display: nothing is written to the song until the user picks.
  return (
    <CollapsibleGroup title={t("inspector.struct.title")}>
      <InspectorRow label={t("inspector.struct.barAttrs")} wide>
        <CheckList
          ariaLabel={t("inspector.struct.barAttrs")}
          items={[
            {
              id: "freeTime",
              label: t("inspector.struct.freeTime"),
              checked: masterBar.isFreeTime === true,
              // The new state that the list hands over is ignored, since the command toggles. This
              // relies on the box showing the song's present state, in which an absent flag counts
              // as unticked. The two items below work the same way.
              onChange: () => scoreStore.apply(toggleFreeTime()),
            },
            {
              id: "anacrusis",
              label: t("inspector.struct.anacrusisShort"),
              title: t("inspector.struct.anacrusis"),
              checked: masterBar.isAnacrusis === true,
              onChange: () => scoreStore.apply(toggleAnacrusis()),
            },
            {
              id: "common",
              label: t("inspector.struct.commonShort"),
              title: t("inspector.struct.common"),
              icon: <IconCommonTime />,
              checked: masterBar.timeSignatureCommon === true,
              onChange: () => scoreStore.apply(toggleTimeSignatureCommon()),
            },
          ]}
        />
      </InspectorRow>
      {fermata !== undefined && (
        <ChoiceRow
          label="inspector.struct.fermata"
          name="inspector.struct.fermataA11y"
          options={fermataOptions}
          value={fermata}
          command={setFermata}
        />
      )}
      <DirectionList directions={masterBar.directions ?? []} />
      {bar && (
        <>
          <InspectorGroup title={t("inspector.group.clef")} />
          <SelectRow
            label="inspector.struct.clef"
            options={clefOptions}
            value={bar.clef ?? "g2"}
            command={setClef}
          />
          <SelectRow
            label="inspector.struct.clefOttava"
            name="inspector.struct.clefOttavaA11y"
            options={ottavaOptions}
            value={bar.clefOttava}
            command={setClefOttava}
          />
        </>
      )}
      <InspectorGroup title={t("inspector.group.barDisplay")} />
      {bar && (
        <>
          <SelectRow
            label="inspector.struct.simile"
            name="inspector.struct.simileA11y"
            options={simileOptions}
            value={bar.simileMark}
            command={setSimileMark}
          />
          <SelectRow
            label="inspector.struct.barNumber"
            name="inspector.struct.barNumberA11y"
            options={barNumberOptions}
            value={bar.barNumberDisplay ?? "default"}
            command={setBarNumbers}
          />
        </>
      )}
      <SelectRow
        label="inspector.struct.barLineLeft"
        name="inspector.struct.barLineLeftA11y"
        options={leftBarLineOptions}
        value={masterBar.barLineLeft ?? "auto"}
        command={setLeftBarLine}
      />
      <SelectRow
        label="inspector.struct.barLineRight"
        name="inspector.struct.barLineRightA11y"
        options={rightBarLineOptions}
        value={masterBar.barLineRight ?? "auto"}
        command={setRightBarLine}
      />
      {bar && track && (
        <>
          <InspectorGroup title={t("inspector.group.pedal")} />
          <SustainPedalList trackIndex={trackIndex} barIndex={barIndex} bars={track.bars} />
        </>
      )}
    </CollapsibleGroup>
  );
});

/**
 * "default" exists for the list alone, and the command gets null for it; "hide" goes on unchanged.
 * Together with `?? "default"` in the row this makes a round trip: an unset bar shows "default",
 * and picking "default" unsets it.
 */
const setBarNumbers = (display: BarNumberDisplay | "default"): EditCommand =>
  setBarNumberDisplay(display === "default" ? null : display);

/**
 * "auto" becomes null, as on the right. "lightLight" can arrive here, because the left list offers
 * it.
 */
const setLeftBarLine = (style: BarLineStyle | "auto"): EditCommand =>
  setBarLine("left", style === "auto" ? null : style);

/**
 * The right list leaves out "lightLight", so that row cannot send it, though the type allows it.
 * Standing below the component does no harm: the name is read when the component renders, after
 * the module has run.
 */
const setRightBarLine = (style: BarLineStyle | "auto"): EditCommand =>
  setBarLine("right", style === "auto" ? null : style);
