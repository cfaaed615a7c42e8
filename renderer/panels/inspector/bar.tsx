/*
 * Shows and edits what belongs to one bar, and works out the signature labels that such a view
 * needs. Time signature, key and section appear as buttons that start an action, while repeats,
 * endings and tempo changes build edit commands for `scoreStore`. None of those commands is given
 * `barIndex`, which serves the title alone, so the bar passed in must be the one the editing state
 * points at. `useSignatureLabels` turns model and cursor into plain strings that fit the props of
 * `BarSection`. Text for endings goes through a single parser, both to judge it and to build the
 * command.
 */
import {
  type CursorPosition,
  type EditCommand,
  type MasterBarModel,
  type Section,
  type SongModel,
  staffKeyAt,
  type TempoChange,
  timeSignatureAt,
} from "@quavrelle/model";
import { memo, useState } from "react";
import { runAction } from "../../actions/index.ts";
import {
  AddPopover,
  AddPopoverSubmit,
  IconRepeatEnd,
  IconRepeatStart,
  IconTempoRamp,
  IconToggle,
  InspectorList,
  InspectorRow,
  NumberField,
  ValueButton,
} from "../../controls/index.ts";
import {
  addTempoChange,
  removeTempoChange,
  scoreStore,
  setAlternateEndings,
  setRepeatEnd,
  toggleRepeatStart,
  toggleTempoChangeLinear,
} from "../../editing/index.ts";
import { tonicName, useT } from "../../state/index.ts";
import { listSummary, QuarterEquals, RemovableItem, SongSection, TextRow } from "./rows.tsx";

/**
 * `memo` compares these props shallowly. The labels are strings, so freshly built ones with the
 * same text do not cause a render, whereas `masterBar` is compared by identity and has to be a new
 * object for a change in it to show.
 */
interface BarSectionProps {
  barIndex: number;
  masterBar: MasterBarModel;
  /** The signatures in force at the bar. */
  timeSignatureLabel: string;
  keyLabel: string;
  keyFullName: string;
}

/** What all tracks share at the bar under the cursor: signatures, section, repeats and tempo. */
export const BarSection = memo(function BarSection(props: BarSectionProps) {
  const { t } = useT();
  const { barIndex, masterBar, timeSignatureLabel, keyLabel, keyFullName } = props;
  const { repeatEnd, section } = masterBar;
  // The name falls back to the section's marker when its text is empty, because `nameOf` joins the
  // two with `||`. Without a section it is undefined and the word for none is shown.
  const sectionName = nameOf(section) ?? t("common.none");
  return (
    <SongSection title={t("inspector.bar.title", { number: barIndex + 1 })}>
      <InspectorRow label={t("inspector.bar.timeSignature")}>
        <ValueButton
          value={timeSignatureLabel}
          ariaLabel={t("inspector.bar.timeSignatureA11y", { value: timeSignatureLabel })}
          onClick={() => runAction("bar.timeKey")}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.keySignature")}>
        <ValueButton
          value={keyLabel}
          ariaLabel={t("inspector.bar.keySignatureA11y", { value: keyFullName })}
          onClick={() => runAction("bar.timeKey")}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.section")}>
        <ValueButton
          value={sectionName}
          isEmpty={!section}
          ariaLabel={t("inspector.bar.sectionA11y", { value: sectionName })}
          onClick={() => runAction("bar.section")}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.repeat")}>
        <IconToggle
          label={t("inspector.bar.repeatStart")}
          boxed
          pressed={masterBar.repeatStart === true}
          onToggle={() => scoreStore.apply(toggleRepeatStart())}
        >
          <IconRepeatStart />
        </IconToggle>
        <NumberField
          ariaLabel={t("inspector.bar.repeatEndA11y")}
          prefix={
            <>
              <IconRepeatEnd />×
            </>
          }
          width={92}
          min={0}
          max={16}
          value={repeatEnd?.count ?? 0}
          onCommit={(count) => scoreStore.apply(setRepeatCount(count, repeatEnd?.count ?? 0))}
        />
      </InspectorRow>
      <TextRow
        label="inspector.bar.alternateEndings"
        placeholder="inspector.bar.alternateEndingsPlaceholder"
        value={masterBar.alternateEndings?.join(",")}
        refused={NO_ENDINGS}
        command={setEndingsText}
      />
      <TempoChangeList masterBar={masterBar} />
    </SongSection>
  );
});

/** A section may have a letter alone. */
const nameOf = (section: Section | undefined): string | undefined =>
  section && (section.text || section.marker);

/** A passage that is played once is not repeated: from 2 the number goes to 0, and back. */
const setRepeatCount = (count: number, before: number): EditCommand => {
  // `before` tells which way the field is moving. From 0, a count of 1 becomes 2, the smallest
  // real repeat; from 2, a count of 1 stays 1 and becomes null on the next line, which the field
  // shows as 0.
  const passes = count === 1 && before === 0 ? 2 : count;
  return setRepeatEnd(passes > 1 ? passes : null);
};

/**
 * The field shows the stored endings joined by commas, and `readEndings` reads that form back: [1,
 * 2, 3] is shown as "1,2,3" and gives the same list again.
 */
const setEndingsText = (text: string): EditCommand => setAlternateEndings(readEndings(text));

/**
 * The numbers that a text lists as musicians write endings: "1,2", "1-3", "1. 2.". Null when it says anything else or
 * names an ending that no bar can have.
 */
function readEndings(text: string): readonly number[] | null {
  // NFKC turns full-width digits and commas into plain ones. Then a dash or tilde, with the spaces
  // and dots before it and the spaces after it, shrinks to one "-", so "1. – 3." becomes "1-3."
  // and survives the split below as one piece.
  const plain = text.normalize("NFKC").replace(/[\s.]*[-–~〜]\s*/g, "-");
  // `match` gives null when nothing is left between the separators. The empty list used instead
  // passes the check at the end, so blank text yields an empty list and not null.
  const pieces = plain.match(/[^\s.,;、]+/g) ?? [];
  const endings = pieces.map((piece) => {
    // A single number has no second group, so `last` takes the value of `first`: "2" is read as 2
    // to 2. A piece that does not match leaves both undefined.
    const [, first, last = first] = /^([1-8])(?:-([1-8]))?$/.exec(piece) ?? [];
    // `Number(undefined)` is NaN and every comparison with it is false, so an unreadable piece
    // such as "9" or "12" gives no endings. A backward range such as "3-1" gives none either.
    return ENDINGS.filter((ending) => ending >= Number(first) && ending <= Number(last));
  });
  // One piece without endings spoils the whole text. Otherwise the order and any duplicates stay
  // as typed: "1,1-2" gives [1, 1, 2].
  return endings.every(({ length }) => length > 0) ? endings.flat() : null;
}

/**
 * The pattern in `readEndings` spells out the same range, 1 to 8, so the two have to change
 * together.
 */
const ENDINGS = [1, 2, 3, 4, 5, 6, 7, 8];

const NO_ENDINGS = {
  // Asks the parser that builds the command, so what is refused and what can be read cannot drift
  // apart. Blank text is not refused.
  test: (text: string) => readEndings(text) === null,
  reason: "inspector.bar.alternateEndingsRefused",
} as const;

interface SignatureLabels {
  /** "4/4". */
  timeSignatureLabel: string;
  /** "Em". */
  keyLabel: string;
  /** "E Minor". */
  keyFullName: string;
}

/** The signatures that hold where the cursor stands, as its staff shows them, wherever they were set. */
export function useSignatureLabels(model: SongModel, focus: CursorPosition): SignatureLabels {
  const { t } = useT();
  // The time signature depends on the bar alone, but the key is looked up with the whole cursor
  // position, since it is that of a staff.
  const time = timeSignatureAt(model.masterBars, focus.barIndex);
  const key = staffKeyAt(model, focus);
  // Both lookups can come back empty. Blank labels then stand in for all three, even if just one
  // of them is missing, so callers always get strings.
  if (!time || !key) return { timeSignatureLabel: "", keyLabel: "", keyFullName: "" };
  const note = tonicName(key);
  return {
    timeSignatureLabel: `${time.numerator}/${time.denominator}`,
    keyLabel: key.mode === "minor" ? `${note}m` : note,
    keyFullName: t("music.key.name", { note, mode: t(`music.key.${key.mode}`) }),
  };
}

interface TempoChangeListProps {
  masterBar: MasterBarModel;
}

function TempoChangeList({ masterBar }: TempoChangeListProps) {
  const { t } = useT();
  // The order of this array matters: a row hands its index to the commands that remove or change a
  // tempo change, so sorting or filtering here would make them hit the wrong one.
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
                // The popover closes after the change has been applied. Until this point the
                // values live in the adder's own state and the score is untouched.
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
  index: number;
}

function TempoChangeRow({ change: { position, bpm, isLinear }, index }: TempoChangeRowProps) {
  const { t } = useT();
  // Rounded for display only: a position of 0.333 reads as 33 %. The commands of the row use the
  // index, so the rounding never gets back into the score.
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
  const [bpm, setBpm] = useState(120);
  // Held as a whole percentage for the field and divided by 100 on submit, so 25 is handed on as
  // position 0.25. The limits 0 and 100 keep the result between 0 and 1.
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
