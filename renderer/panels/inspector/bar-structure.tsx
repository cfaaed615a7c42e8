/*
 * Draws the inspector section for the structure of one bar. Some rows show the master bar:
 * attributes, directions and bar lines. Others show the bar of the given track: clef, simile mark,
 * bar number and sustain pedal. Nothing is held in state: values come in as props, and each
 * control applies an edit command or hands one to its row. The option lists at the end are
 * functions of the translator, and small wrappers there turn "auto" and "default" into the null
 * that the commands take.
 */
import {
  BAR_LINE_STYLES,
  type BarLineStyle,
  type BarModel,
  type BarNumberDisplay,
  CLEFS,
  type Clef,
  clamp,
  DIRECTION_TEXTS,
  DIRECTIONS,
  type Direction,
  type EditCommand,
  type FermataType,
  type MasterBarModel,
  replaceAt,
  SIMILE_MARKS,
  type SimileMark,
  type SustainPedal,
  type TrackModel,
  usualClef,
} from "@quavrelle/model";
import { type KeyboardEvent, memo, type ReactNode, useRef } from "react";
import {
  IconCommonTime,
  IconFermata,
  IconFermataLong,
  IconFermataShort,
  IconPedalDown,
  IconPedalUp,
  InspectorGroup,
  InspectorList,
  InspectorRow,
  InspectorSquareButton,
  NumberField,
  SegmentedControl,
  type SegmentedOption,
  type SelectOption,
} from "../../controls/index.ts";
import {
  addSustainPedal,
  pedalStateAfter,
  removeSustainPedal,
  scoreStore,
  setBarLine,
  setBarNumberDisplay,
  setClef,
  setClefOttava,
  setFermata,
  setSimileMark,
  setSustainPedals,
  toggleAnacrusis,
  toggleDirection,
  toggleFreeTime,
  toggleTimeSignatureCommon,
} from "../../editing/index.ts";
import { useT } from "../../state/index.ts";
import { ottavaOptions } from "./beat-options.tsx";
import {
  AddMenu,
  ChoiceRow,
  iconOption,
  listSummary,
  noneOption,
  RemovableItem,
  SelectRow,
  SongSection,
  type Translate,
} from "./rows.tsx";

/**
 * masterBar is required, while the track may be missing. The section then shrinks to the rows that
 * need no track.
 */
interface StructureSectionProps {
  trackIndex: number;
  barIndex: number;
  masterBar: MasterBarModel;
  track: TrackModel | undefined;
  /** That of the beat under the cursor, null for none; undefined without such a beat. */
  fermata: FermataType | null | undefined;
}

/** How the bar is written, and how the music goes through it. Its lower half belongs to the track's own bar. */
export const StructureSection = memo(function StructureSection(props: StructureSectionProps) {
  const { t } = useT();
  const { trackIndex, barIndex, masterBar, track, fermata } = props;
  // Undefined without a track or when the track has no bar at this index. Each group below that
  // edits the track's own bar is drawn only if it is there.
  const bar = track?.bars[barIndex];
  return (
    <SongSection title={t("inspector.struct.title")}>
      <InspectorRow label={t("inspector.struct.barAttrs")} wide>
        <CheckList
          ariaLabel={t("inspector.struct.barAttrs")}
          items={[
            {
              id: "freeTime",
              label: t("inspector.struct.freeTime"),
              checked: masterBar.isFreeTime === true,
              // The command is given no target state, so the value that CheckList passes is
              // ignored. The same goes for the other two entries.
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
      {bar && track && (
        <>
          <InspectorGroup title={t("inspector.group.clef")} />
          <SelectRow
            label="inspector.struct.clef"
            options={clefOptions}
            value={bar.clef ?? usualClef(track)}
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
            // There is nothing before the first bar to repeat.
            disabled={barIndex === 0 && !bar.simileMark}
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
    </SongSection>
  );
});

/**
 * checked comes from outside and is not kept in the list: a click only reports the opposite value,
 * and the tick changes once new items come in.
 */
interface CheckListItem {
  id: string;
  label: string;
  /** The long form of the label. */
  title?: string;
  icon?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

interface CheckListProps {
  items: readonly CheckListItem[];
  ariaLabel: string;
}

/** Things to tick off. One tab stop; the arrow keys move. */
function CheckList({ items, ariaLabel }: CheckListProps) {
  // The buttons by index, for the arrow keys to focus. Its length matches the items as long as
  // their number doesn't shrink, and the wrap from first to last relies on that.
  const rows = useRef<(HTMLButtonElement | null)[]>([]);

  function handleKeyDown(event: KeyboardEvent, index: number) {
    // Any other key gives undefined and is left to the browser, so Space and Enter still press the
    // button.
    const step = STEPS[event.key];
    if (!step) return;
    // Arrow keys would otherwise scroll the panel as well.
    event.preventDefault();
    // Wraps at both ends. With three items, down from index 2 gives 3 % 3 = 0. Up from index 0
    // gives -1 % 3 = -1, which at() takes as the last one; plain brackets would find nothing
    // there.
    rows.current.at((index + step) % items.length)?.focus();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <div className="check-list" role="group" aria-label={ariaLabel}>
      {items.map(({ id, label, title = label, icon, checked, onChange }, index) => (
        // biome-ignore lint/a11y/useSemanticElements: a check box cannot hold an icon
        <button
          key={id}
          type="button"
          ref={(row) => {
            // React calls this with null when the button goes away, which is why the slots are
            // nullable and the focus call is optional.
            rows.current[index] = row;
          }}
          role="checkbox"
          aria-checked={checked}
          title={title}
          tabIndex={index === 0 ? 0 : -1}
          onClick={() => onChange(!checked)}
          onKeyDown={(event) => handleKeyDown(event, index)}
        >
          <span className="check" aria-hidden="true" />
          {icon}
          {label}
        </button>
      ))}
    </div>
  );
}

/**
 * Doubles as the list of keys that the check list handles. Neither step is 0, so a plain truth
 * test is enough to tell them from other keys.
 */
const STEPS: Record<string, 1 | -1> = { ArrowDown: 1, ArrowUp: -1 };

interface DirectionListProps {
  directions: readonly Direction[];
}

/** The signs and jumps of a bar: "Segno", "D.S. al Coda". */
function DirectionList({ directions }: DirectionListProps) {
  const { t } = useT();
  // The menu offers only what the bar doesn't have yet, in the order of DIRECTIONS. It is disabled
  // once nothing is left.
  const missing = DIRECTIONS.filter((direction) => !directions.includes(direction));
  return (
    <InspectorList
      label={t("inspector.struct.directions")}
      summary={listSummary(t, directions)}
      headAction={
        <AddMenu
          label={t("inspector.struct.directionAdd")}
          disabled={missing.length === 0}
          items={missing.map((direction) => ({
            key: direction,
            label: DIRECTION_TEXTS[direction],
            // Adding and removing are the same toggle. It adds here because the menu holds only
            // missing directions, and removes below because that list holds only present ones.
            onSelect: () => scoreStore.apply(toggleDirection(direction)),
          }))}
        />
      }
    >
      {directions.map((direction) => (
        <RemovableItem
          key={direction}
          label={t("inspector.struct.directionRemove", { name: DIRECTION_TEXTS[direction] })}
          remove={toggleDirection(direction)}
        >
          {DIRECTION_TEXTS[direction]}
        </RemovableItem>
      ))}
    </InspectorList>
  );
}

/**
 * The whole track's bars are needed, not just the one shown: whether the pedal is down can depend
 * on a mark several bars back.
 */
interface SustainPedalListProps {
  trackIndex: number;
  barIndex: number;
  /** All bars of the track. */
  bars: readonly BarModel[];
}

/** Where in the bar the pedal is pressed and released. Each mark moves between its neighbours. */
function SustainPedalList({ trackIndex, barIndex, bars }: SustainPedalListProps) {
  const { t } = useT();
  // A bar without marks gives an empty list, and then only the button for adding is of use.
  const marks = bars[barIndex]?.sustainPedals ?? [];
  // The slice includes this bar, so for barIndex 2 it covers bars 0 to 2 and tells the state after
  // this bar's last mark. It serves the button's label alone: pedal down means that the next mark
  // is a release. The add command isn't told the type.
  const isDown = pedalStateAfter(bars.slice(0, barIndex + 1)) === "down";
  // Takes whole percent from the field, while marks store their position as a share of the bar
  // from 0 to 1.
  const move = (index: number, percent: number) => {
    // The field's limits are rounded, so the exact ones are applied again here. With the next mark
    // at 0.756 the field allows 76, and 0.76 is then cut back to 0.756, which keeps the marks in
    // order. The first mark can go down to 0 and the last up to 1.
    const position = clamp(percent / 100, marks[index - 1]?.position ?? 0, marks[index + 1]?.position ?? 1);
    // The command gets the full list with one mark replaced by a copy. Spreading the old mark
    // keeps its type, so moving never turns a press into a release.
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

/**
 * For display and for the field's limits only. A mark at 0.333 shows as 33 and keeps its exact
 * position until a new value is committed.
 */
const percentOf = ({ position }: SustainPedal): number => Math.round(position * 100);

/**
 * A list as a function of the translator can stand at module level and still give its labels in
 * the current language.
 */
type List<Value> = (t: Translate) => readonly SelectOption<Value>[];

const clefOptions: List<Clef> = (t) => CLEFS.map((value) => ({ value, label: t(`inspector.clef.${value}`) }));

/**
 * Null is a real choice here, the bar without a simile mark, and comes first.
 */
const simileOptions: List<SimileMark | null> = (t) => [
  { value: null, label: t("common.none") },
  ...SIMILE_MARKS.map((value) => ({ value, label: t(`inspector.simile.${value}`) })),
];

/** Without a choice of its own the bar goes by the song's setting. */
const barNumberOptions: List<BarNumberDisplay | "default"> = (t) =>
  (["default", "allBars", "firstOfSystem", "hide"] as const).map((value) => ({
    value,
    label: t(`inspector.barNumber.${value}`),
  }));

/** Left to itself, a bar line follows from the music. */
const rightBarLineOptions: List<BarLineStyle | "auto"> = (t) => [
  { value: "auto", label: t("inspector.barLine.auto") },
  ...BAR_LINE_STYLES.filter((value) => value !== "lightLight").map((value) => ({
    value,
    label: t(value === "none" ? "common.none" : `inspector.barLine.${value}`),
  })),
];

/** At the right a light double line is the double bar of the Bar menu. */
const leftBarLineOptions: List<BarLineStyle | "auto"> = (t) => [
  ...rightBarLineOptions(t),
  { value: "lightLight", label: t("inspector.barLine.lightLight") },
];

/**
 * Null stands for no fermata and has its own button. It differs from undefined, for which the
 * section leaves out the whole row.
 */
const fermataOptions = (t: Translate): readonly SegmentedOption<FermataType | null>[] => [
  noneOption(t, null),
  iconOption("short", <IconFermataShort />, t("inspector.fermata.short")),
  iconOption("medium", <IconFermata />, t("inspector.fermata.medium")),
  iconOption("long", <IconFermataLong />, t("inspector.fermata.long")),
];

/**
 * Both types are listed although the control is disabled, so that it can show which one the mark
 * has.
 */
const pedalTypeOptions = (t: Translate): readonly SegmentedOption<SustainPedal["type"]>[] => [
  iconOption("down", <IconPedalDown />, t("inspector.pedal.down")),
  iconOption("up", <IconPedalUp />, t("inspector.pedal.up")),
];

/**
 * "default" exists only in the select. The command takes null for it, matching the ?? "default"
 * with which the row reads the bar.
 */
const setBarNumbers = (display: BarNumberDisplay | "default"): EditCommand =>
  setBarNumberDisplay(display === "default" ? null : display);

/**
 * "auto" becomes null and so removes the bar's own style. "none" is passed on as a style: it asks
 * for no line, which is not the same as leaving the choice to the music.
 */
const setLeftBarLine = (style: BarLineStyle | "auto"): EditCommand =>
  setBarLine("left", style === "auto" ? null : style);

/**
 * The options for this side leave out "lightLight", so choosing from the row never sends it here.
 */
const setRightBarLine = (style: BarLineStyle | "auto"): EditCommand =>
  setBarLine("right", style === "auto" ? null : style);
