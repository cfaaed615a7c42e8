import type { MessageKey } from "@quavrelle/i18n";
import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  drumLabel,
  type EditCommand,
  type GraceNoteModel,
  type GraceType,
  graceIndexOf,
  graceStepCount,
  graceStepNotes,
  graceStepsOf,
  isStringGraceNote,
  MAX_FRET,
  midiNoteName,
  midiNumberOf,
  type PercussionArticulation,
  resolveDrumLabel,
  type StringGraceNoteModel,
  TONE_NAMES,
} from "@quavrelle/model";
import {
  CollapsibleGroup,
  InspectorList,
  InspectorListItem,
  InspectorRow,
  InspectorSquareButton,
  NumberField,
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
import { useT } from "../../state/index.ts";
import { CheckRow, SelectRow, type Translate } from "./rows.tsx";

interface FretRowProps {
  note: { readonly string: number; readonly fret: number };
  /** What the field is called. */
  name: MessageKey;
  command: (fret: number) => EditCommand;
}

/** The string of a note, and its fret to change. */
export function FretRow({ note: { string, fret }, name, command }: FretRowProps) {
  const { t } = useT();
  return (
    <InspectorRow label={t("inspector.note.stringFret")}>
      <span className="num insp-lead">{t("inspector.note.stringChip", { number: string })}</span>
      <NumberField
        ariaLabel={t(name)}
        width={64}
        min={0}
        max={MAX_FRET}
        value={fret}
        onCommit={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
}

/** Middle C is "C4". */
export const pitchLabel = (octave: number, tone: number): string =>
  midiNoteName(midiNumberOf({ octave, tone }));

export function articulationLabel(articulation: PercussionArticulation, t: Translate): string {
  const name = resolveDrumLabel(drumLabel(articulation), articulation.outputMidiNumber, t);
  return t("inspector.perc.articulation", { name, id: articulation.id });
}

function graceNoteSummary(
  note: GraceNoteModel | undefined,
  articulations: readonly PercussionArticulation[],
  t: Translate,
): string {
  if (!note) return t("inspector.empty.notes");
  if (isStringGraceNote(note)) {
    const { string, fret, isDead } = note;
    return t("inspector.grace.noteString", { string, fret }) + (isDead ? " (x)" : "");
  }
  if (note.octave !== undefined) return pitchLabel(note.octave, note.tone);
  const articulation = articulations[note.articulation];
  return articulation ? articulationLabel(articulation, t) : String(note.articulation);
}

/** The tone that was typed, by its name or its number: "f#" and "6" are 6. Null for anything else. */
function parseTone(text: string): number | null {
  const trimmed = text.trim();
  const named = TONE_NAMES.findIndex((name) => name.toLowerCase() === trimmed.toLowerCase());
  if (named >= 0) return named;
  return /^\d+$/.test(trimmed) && Number(trimmed) < TONE_NAMES.length ? Number(trimmed) : null;
}

const HIGHEST = 127;

interface PitchFieldsProps {
  octave: number;
  tone: number;
  octaveLabel: string;
  toneLabel: string;
  onCommit: (octave: number, tone: number) => void;
  compact?: boolean;
}

/** A key by its tone and octave, up to the highest MIDI note. The octave is that of the name: middle C is in 4. */
export function PitchFields({
  octave,
  tone,
  octaveLabel,
  toneLabel,
  onCommit,
  compact = false,
}: PitchFieldsProps) {
  return (
    <>
      <span className="num insp-lead">{pitchLabel(octave, tone)}</span>
      <NumberField
        ariaLabel={toneLabel}
        compact={compact}
        hideStepper={compact}
        width={compact ? 40 : 48}
        min={0}
        max={Math.min(11, HIGHEST - octave * 12)}
        format={(value) => TONE_NAMES[value] ?? ""}
        parse={parseTone}
        value={tone}
        onCommit={(next) => onCommit(octave, next)}
      />
      <NumberField
        ariaLabel={octaveLabel}
        compact={compact}
        hideStepper={compact}
        width={compact ? 36 : 48}
        min={-1}
        max={Math.min(10, Math.floor((HIGHEST - tone) / 12)) - 1}
        value={octave - 1}
        onCommit={(next) => onCommit(next + 1, tone)}
      />
    </>
  );
}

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
  const step = graceIndexOf(focus);
  const isRun = count > 1;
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
  if (isStringGraceNote(note)) return <StringGraceNoteRows note={note} />;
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

const typeOptions = (t: Translate): readonly SelectOption<GraceType>[] => [
  { value: "beforeBeat", label: t("inspector.grace.typeBefore") },
  { value: "onBeat", label: t("inspector.grace.typeOn") },
];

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
  const steps = graceStepsOf(beat.grace);
  if (steps.length === 0) {
    if (beat.isRest || !canAdd) return null;
    return (
      <InspectorList
        label={t("inspector.grace.title")}
        summary={t("common.none")}
        headAction={
          <InspectorSquareButton
            kind="add"
            boxed
            label={t("inspector.grace.add")}
            onClick={() => scoreStore.apply(addGrace(0))}
          />
        }
      />
    );
  }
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
            {notes.length > 0
              ? notes.map((note) => graceNoteSummary(note, articulations, t)).join(" · ")
              : graceNoteSummary(undefined, articulations, t)}
          </span>
        </InspectorListItem>
      ))}
    </InspectorList>
  );
}

const goTo = (position: CursorPosition) => scoreStore.setSelection(collapseTo(position));
