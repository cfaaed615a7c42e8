/*
 * Shows the grace notes of a beat in two ways: a section for editing the one at the cursor, and a
 * list of the steps with buttons that move the cursor there. Both treat grace notes as a run of
 * steps, where a step can hold several notes or none. A note is one of three kinds, on a string,
 * with a pitch or as a percussion articulation, and its fields and summary are chosen by testing
 * in that order. Edits go through `scoreStore` as commands, and navigation changes only the
 * selection.
 */
import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  type GraceNoteModel,
  type GraceType,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  graceStepsOf,
  isStringGraceNote,
  type PercussionArticulation,
  type StringGraceNoteModel,
} from "@quavrelle/model";
import {
  InspectorList,
  InspectorListItem,
  InspectorRow,
  InspectorSquareButton,
  Select,
  type SelectOption,
} from "../../controls/index.ts";
import {
  addGrace,
  deleteGrace,
  graceAt,
  graceNoteOnString,
  graceTransitionOf,
  removeGrace,
  scoreStore,
  setGraceArticulation,
  setGraceDead,
  setGraceFret,
  setGracePitch,
  setGraceTransition,
  setGraceType,
} from "../../editing/index.ts";
import { useHasFlats } from "../../score/index.ts";
import { useT } from "../../state/index.ts";
import { articulationLabel, FretRow, PitchFields, pitchLabel } from "./note-fields.tsx";
import { CheckRow, SelectRow, SongSection, type Translate } from "./rows.tsx";

interface GraceCursorSectionProps {
  focus: CursorPosition;
  beat: BeatModel;
  articulations: readonly PercussionArticulation[];
}

/** The grace note that the cursor stands on. */
export function GraceCursorSection({ focus, beat, articulations }: GraceCursorSectionProps) {
  const { t } = useT();
  if (!beat.grace) return null;
  const count = graceStepCount(beat.grace);
  // Counts from 0, as the step lookup below needs it; the title adds 1, so step 0 of 3 is shown as
  // number 1.
  const step = graceIndexOf(focus);
  const isRun = count > 1;
  // There may be no note on the cursor's string in this step. The note rows are then left out, but
  // the type, which belongs to the whole run, can still be changed.
  const note = graceNoteOnString(graceStepNotes(beat.grace, step), focus.string);
  return (
    <SongSection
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
    </SongSection>
  );
}

interface GraceNoteRowsProps {
  note: GraceNoteModel;
  articulations: readonly PercussionArticulation[];
}

function GraceNoteRows({ note, articulations }: GraceNoteRowsProps) {
  const { t } = useT();
  if (isStringGraceNote(note)) return <StringGraceNoteRows note={note} />;
  // Compared with undefined because octave 0 is a real value that a plain truth test would miss.
  // Once strings and pitches are ruled out, what remains is a percussion note with an
  // `articulation`.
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
  // A percussion note stores its articulation as an index, so the option values are positions in
  // `articulations`. The list must be the one the note was written against, in the same order, or
  // the wrong name is shown and stored.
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
 * The fret command is told which string it is for. Transition and dead note commands get just the
 * new value and find their note through the editing state.
 */
function StringGraceNoteRows({ note }: { note: StringGraceNoteModel }) {
  return (
    <>
      <FretRow
        string={note.string}
        fret={note.fret}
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

const typeOptions = (t: Translate): readonly SelectOption<GraceType>[] => [
  { value: "beforeBeat", label: t("inspector.grace.typeBefore") },
  { value: "onBeat", label: t("inspector.grace.typeOn") },
];

/**
 * Here the absence of a transition is the string "none" and not null. `as const` keeps the values
 * as literals for the command's type.
 */
const transitionOptions = (t: Translate) =>
  [
    { value: "none", label: t("common.none") },
    { value: "hammer", label: t("inspector.grace.transitionHammer") },
    { value: "legato", label: t("inspector.grace.transitionLegato") },
    { value: "shift", label: t("inspector.grace.transitionShift") },
  ] as const;

interface GraceListProps {
  focus: CursorPosition;
  beat: BeatModel;
  articulations: readonly PercussionArticulation[];
  /** Grace notes can be begun on strings only. */
  canAdd?: boolean;
}

/** The grace notes of the beat under the cursor, each with the way there. */
export function GraceList({ focus, beat, articulations, canAdd = false }: GraceListProps) {
  const { t } = useT();
  const hasFlats = useHasFlats();
  // The note is optional so that calling this without one gives the text for an empty step.
  const summaryOf = (note?: GraceNoteModel) => graceNoteSummary(note, articulations, hasFlats, t);
  // Gives an empty list when the beat has no grace notes, so the code below tests the length
  // alone.
  const steps = graceStepsOf(beat.grace);
  if (steps.length === 0) {
    // Without grace notes the list stays visible only where one can be begun, to hold the add
    // button. That button is disabled on a rest.
    if (!canAdd) return null;
    return (
      <InspectorList
        label={t("inspector.grace.title")}
        summary={t("common.none")}
        headAction={
          <InspectorSquareButton
            kind="add"
            boxed
            label={t("inspector.grace.add")}
            disabled={beat.isRest}
            onClick={() => scoreStore.apply(addGrace(0))}
          />
        }
      />
    );
  }
  // The button in the head removes the grace notes as a whole. A row's button goes to its step and
  // to the string of the step's first note, so that the cursor lands on a note; an empty step, or
  // notes without a string, keep the current string.
  return (
    <InspectorList
      label={t("inspector.grace.title")}
      summary={
        steps.length > 1
          ? t("inspector.grace.runCount", { count: steps.length })
          : t("inspector.grace.single")
      }
      headAction={
        <InspectorSquareButton
          kind="remove"
          boxed
          label={t("inspector.grace.remove")}
          onClick={() => scoreStore.apply(removeGrace())}
        />
      }
    >
      {steps.map((notes, step) => (
        <InspectorListItem
          key={step}
          trailing={
            <InspectorSquareButton
              kind="nav"
              label={t("inspector.grace.select")}
              onClick={() => goTo({ ...graceAt(focus, step), string: notes[0]?.string ?? focus.string })}
            />
          }
        >
          <span className="insp-reading">
            {notes.length > 0 ? notes.map(summaryOf).join(" · ") : summaryOf()}
          </span>
        </InspectorListItem>
      ))}
    </InspectorList>
  );
}

function graceNoteSummary(
  note: GraceNoteModel | undefined,
  articulations: readonly PercussionArticulation[],
  hasFlats: boolean,
  t: Translate,
): string {
  if (!note) return t("inspector.empty.notes");
  if (isStringGraceNote(note)) {
    const { string, fret, isDead } = note;
    // A dead note is marked after the string and fret, so its fret stays readable.
    return t("inspector.grace.noteString", { string, fret }) + (isDead ? " (x)" : "");
  }
  if (note.octave !== undefined) return pitchLabel(note.octave, note.tone, hasFlats);
  // The stored index may have no entry in the list. The bare number is then shown in place of a
  // name, so an index of 7 in a list of 5 reads as "7".
  const articulation = articulations[note.articulation];
  return articulation ? articulationLabel(articulation, t) : String(note.articulation);
}

/**
 * Sets the selection directly and not through `apply`, since moving the cursor is not an edit of
 * the score.
 */
const goTo = (position: CursorPosition) => scoreStore.setSelection(collapseTo(position));
