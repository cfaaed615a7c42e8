/*
 * Shows the grace note under the cursor with fields to edit it, a button to delete it and the type
 * of the whole grace group. The step comes from the focus, and the note is the one of that step on
 * the focused string. The kind of note then decides the fields: fret, pitch or percussion
 * articulation. Edits are commands applied to `scoreStore`, most of them without naming the step.
 */
import {
  type BeatModel,
  type CursorPosition,
  type GraceNoteModel,
  type GraceType,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  isStringGraceNote,
  type PercussionArticulation,
  type StringGraceNoteModel,
} from "@quavrelle/model";
import {
  CollapsibleGroup,
  InspectorRow,
  InspectorSquareButton,
  Select,
  type SelectOption,
} from "../../controls/index.ts";
import {
  deleteGrace,
  graceNoteOnString,
  graceTransitionOf,
  scoreStore,
  setGraceArticulation,
  setGraceDead,
  setGraceFret,
  setGracePitch,
  setGraceTransition,
  setGraceType,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import type { Translate } from "../options.tsx";
import { CheckRow, SelectRow } from "../rows.tsx";
import { FretRow } from "./fret-row.tsx";
import { articulationLabel } from "./note-texts.ts";
import { PitchFields } from "./pitch-fields.tsx";

interface GraceCursorSectionProps {
  focus: CursorPosition;
  beat: BeatModel;
  articulations: readonly PercussionArticulation[];
}

/** The grace note that the cursor stands on. */
export function GraceCursorSection({ focus, beat, articulations }: GraceCursorSectionProps) {
  const { t } = useT();
  // Stays below `useT`, since hooks must run in the same order at every render.
  if (!beat.grace) return null;
  const count = graceStepCount(beat.grace);
  // Counted from 0, while the title counts from 1: step 1 in a run of 3 is shown as 2 of 3.
  const step = graceIndexOf(focus);
  const isRun = count > 1;
  // A step may have no note on the focused string. The note rows are then left out, but type and
  // removal remain.
  const note = graceNoteOnString(graceStepNotes(beat.grace, step), focus.string);
  return (
    <CollapsibleGroup
      title={isRun ? t("inspector.grace.stepTitle", { index: step + 1, count }) : t("inspector.grace.title")}
      action={
        <InspectorSquareButton
          kind="remove"
          label={t(isRun ? "inspector.grace.removeStep" : "inspector.grace.remove")}
          onClick={() => scoreStore.apply(deleteGrace())}
        />
      }
    >
      {note && <GraceNoteRows note={note} articulations={articulations} />}
      <SelectRow
        label="inspector.grace.type"
        options={typeOptions}
        value={beat.grace.type}
        command={setGraceType}
      />
    </CollapsibleGroup>
  );
}

interface GraceNoteRowsProps {
  note: GraceNoteModel;
  articulations: readonly PercussionArticulation[];
}

function GraceNoteRows({ note, articulations }: GraceNoteRowsProps) {
  const { t } = useT();
  // String notes are told apart first, which narrows the type for the checks below.
  if (isStringGraceNote(note)) return <StringGraceNoteRows note={note} />;
  // Compared with undefined because octave 0 is a valid pitch and would fail a plain truth test.
  if (note.octave !== undefined)
    return (
      <InspectorRow label={t("inspector.grace.pitch")}>
        <PitchFields
          octave={note.octave}
          tone={note.tone}
          octaveLabel={t("inspector.grace.octaveA11y")}
          toneLabel={t("inspector.grace.toneA11y")}
          onCommit={(octave, tone) => scoreStore.apply(setGracePitch(octave, tone))}
        />
      </InspectorRow>
    );
  // What remains is percussion. The note stores its articulation as an index, so the options use
  // their place in `articulations` as value, and that list must keep its order.
  return (
    <InspectorRow label={t("inspector.grace.articulation")}>
      <Select
        ariaLabel={t("inspector.grace.articulation")}
        value={note.articulation}
        options={articulations.map((articulation, index) => ({
          value: index,
          label: articulationLabel(articulation, t),
        }))}
        onChange={(index) => scoreStore.apply(setGraceArticulation(index))}
      />
    </InspectorRow>
  );
}

/**
 * The fret command is given the note's string; the transition and dead commands are not. A missing
 * `isDead` counts as off.
 */
function StringGraceNoteRows({ note }: { note: StringGraceNoteModel }) {
  return (
    <>
      <FretRow
        note={note}
        name="inspector.grace.fretA11y"
        command={(fret) => setGraceFret(fret, note.string)}
      />
      <SelectRow
        label="inspector.grace.transition"
        wide
        options={transitionOptions}
        value={graceTransitionOf(note)}
        command={setGraceTransition}
      />
      <CheckRow label="inspector.grace.dead" checked={note.isDead === true} command={setGraceDead} />
    </>
  );
}

/**
 * A function, as the labels need the translator of the current render. The type belongs to
 * `beat.grace`, so one choice covers all steps of a run.
 */
const typeOptions = (t: Translate): readonly SelectOption<GraceType>[] => [
  { value: "beforeBeat", label: t("inspector.grace.typeBefore") },
  { value: "onBeat", label: t("inspector.grace.typeOn") },
];

/**
 * "none" is a real value here, so a note without a transition has an option to show. `as const`
 * keeps the values literal for the command's type.
 */
const transitionOptions = (t: Translate) =>
  [
    { value: "none", label: t("common.none") },
    { value: "hammer", label: t("inspector.grace.transitionHammer") },
    { value: "legato", label: t("inspector.grace.transitionLegato") },
    { value: "shift", label: t("inspector.grace.transitionShift") },
  ] as const;
