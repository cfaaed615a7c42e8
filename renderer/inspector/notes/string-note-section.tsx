/*
 * Shows the note on the cursor's string as rows for fret, trill, bend and fingers, followed by the
 * grace notes of the beat. The caller finds the note, and without one only the grace list is left.
 * The fret, trill and finger rows get commands that take the new value, while the bend button
 * calls back to open its editor.
 */
import {
  type BeatModel,
  type CursorPosition,
  FINGERS,
  type Finger,
  MAX_FRET,
  type PercussionArticulation,
  type StringNoteModel,
} from "@quavrelle/model";
import { CollapsibleGroup, InspectorRow, type SelectOption, ValueButton } from "../../controls/index.ts";
import { setFret } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import type { Translate } from "../options.tsx";
import { NumberRow, SelectRow } from "../rows.tsx";
import { FretRow } from "./fret-row.tsx";
import { GraceList } from "./grace-list.tsx";
import { setLeftFinger, setRightFinger, setTrillFret } from "./string-note-commands.ts";

interface StringNoteSectionProps {
  focus: CursorPosition;
  beat: BeatModel;
  /** The beat's note on the cursor's string. */
  note: StringNoteModel | undefined;
  articulations: readonly PercussionArticulation[];
  onOpenBendEditor: () => void;
}

export function StringNoteSection({ focus, beat, note, onOpenBendEditor, ...grace }: StringNoteSectionProps) {
  const { t } = useT();
  // A rest without grace notes has nothing to show here. Other beats keep the section even when
  // this string is empty, so the grace list stays within reach.
  if (!note && beat.isRest && !beat.grace) return null;
  return (
    <CollapsibleGroup title={t("inspector.note.title")}>
      {note && <NoteRows note={note} onOpenBendEditor={onOpenBendEditor} />}
      <GraceList focus={focus} beat={beat} canAdd {...grace} />
    </CollapsibleGroup>
  );
}

interface NoteRowsProps {
  note: StringNoteModel;
  onOpenBendEditor: () => void;
}

function NoteRows({ note, onOpenBendEditor }: NoteRowsProps) {
  const { t } = useT();
  // Either can be absent: without a trill its fret row is left out, and without a fingering both
  // hands show none.
  const { trill, fingering } = note;
  const bend = t(note.bend ? "inspector.note.bendSet" : "common.none");
  return (
    <>
      <FretRow note={note} name="inspector.note.fret" command={setFret} />
      {trill && (
        <NumberRow
          label="inspector.note.trillFret"
          width={64}
          min={0}
          max={MAX_FRET}
          value={trill.fret}
          command={setTrillFret}
        />
      )}
      <InspectorRow label={t("music.technique.bend")}>
        <ValueButton
          value={bend}
          isEmpty={!note.bend}
          ariaLabel={t("inspector.note.bendA11y", { value: bend })}
          onClick={onOpenBendEditor}
        />
      </InspectorRow>
      <SelectRow
        label="inspector.note.fingerLeft"
        name="inspector.note.fingerLeftA11y"
        options={fingerOptions}
        value={fingering?.left}
        command={setLeftFinger}
      />
      <SelectRow
        label="inspector.note.fingerRight"
        name="inspector.note.fingerRightA11y"
        options={fingerOptions}
        value={fingering?.right}
        command={setRightFinger}
      />
    </>
  );
}

/**
 * Kept at module level so that the memoized rows get the same function on each render. SelectRow
 * turns a missing value into null, which matches the first option.
 */
const fingerOptions = (t: Translate): readonly SelectOption<Finger | null>[] => [
  { value: null, label: t("common.none") },
  ...FINGERS.map((value) => ({ value, label: t(`inspector.finger.${value}`) })),
];
