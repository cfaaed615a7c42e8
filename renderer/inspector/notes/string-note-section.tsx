import {
  type BeatModel,
  type CursorPosition,
  compact,
  FINGERS,
  type Finger,
  type Fingering,
  MAX_FRET,
  type PercussionArticulation,
  type StringNoteModel,
} from "@quavrelle/model";
import {
  CollapsibleGroup,
  InspectorRow,
  NumberField,
  type SelectOption,
  ValueButton,
} from "../../controls/index.ts";
import { setFingering, setFret, setTrill } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import type { Apply } from "../apply.ts";
import type { Translate } from "../options.tsx";
import { NumberRow, SelectRow } from "../rows.tsx";
import { GraceList } from "./grace-list.tsx";

interface StringNoteSectionProps {
  focus: CursorPosition;
  beat: BeatModel;
  /** The beat's note on the cursor's string. */
  note: StringNoteModel | undefined;
  articulations: readonly PercussionArticulation[];
  onApply: Apply;
  onSelect: (position: CursorPosition) => void;
  onOpenBendEditor: () => void;
}

export function StringNoteSection({
  focus,
  beat,
  note,
  onApply,
  onOpenBendEditor,
  ...grace
}: StringNoteSectionProps) {
  const { t } = useT();
  if (!note && beat.isRest && !beat.grace) return null;
  return (
    <CollapsibleGroup title={t("inspector.note.title")}>
      {note && <NoteRows note={note} onApply={onApply} onOpenBendEditor={onOpenBendEditor} />}
      <GraceList focus={focus} beat={beat} canAdd onApply={onApply} {...grace} />
    </CollapsibleGroup>
  );
}

interface NoteRowsProps {
  note: StringNoteModel;
  onApply: Apply;
  onOpenBendEditor: () => void;
}

function NoteRows({ note, onApply, onOpenBendEditor }: NoteRowsProps) {
  const { t } = useT();
  const { trill, fingering } = note;
  const bend = t(note.bend ? "inspector.note.bendSet" : "common.none");
  return (
    <>
      <InspectorRow label={t("inspector.note.stringFret")}>
        <span className="num insp-lead">{t("inspector.note.stringChip", { number: note.string })}</span>
        <NumberField
          ariaLabel={t("inspector.note.fret")}
          width={64}
          min={0}
          max={MAX_FRET}
          value={note.fret}
          onCommit={(fret) => onApply(setFret(fret))}
        />
      </InspectorRow>
      {trill && (
        <NumberRow
          label="inspector.note.trillFret"
          width={64}
          min={0}
          max={MAX_FRET}
          value={trill.fret}
          command={(fret) => setTrill({ ...trill, fret })}
          onApply={onApply}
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
        value={fingering?.left ?? null}
        command={(left) => setFingering(compact<Fingering>({ ...fingering, left: left ?? undefined }))}
        onApply={onApply}
      />
      <SelectRow
        label="inspector.note.fingerRight"
        name="inspector.note.fingerRightA11y"
        options={fingerOptions}
        value={fingering?.right ?? null}
        command={(right) => setFingering(compact<Fingering>({ ...fingering, right: right ?? undefined }))}
        onApply={onApply}
      />
    </>
  );
}

const fingerOptions = (t: Translate): readonly SelectOption<Finger | null>[] => [
  { value: null, label: t("common.none") },
  ...FINGERS.map((value) => ({ value, label: t(`inspector.finger.${value}`) })),
];
