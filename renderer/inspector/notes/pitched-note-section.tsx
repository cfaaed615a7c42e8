/*
 * Lists the keys of the beat under the cursor and lets them be changed, removed or added. A row's
 * pitch fields write straight to the score store, while the popover for a new key gathers its
 * pitch in local state and makes a command only on submit. Octave and tone travel as a pair
 * between the fields and the commands.
 */
import { isPitchedNote } from "@quavrelle/model";
import { useState } from "react";
import {
  AddPopover,
  AddPopoverSubmit,
  CollapsibleGroup,
  InspectorList,
  InspectorRow,
} from "../../controls/index.ts";
import {
  addPitchedNote,
  deleteNoteAt,
  inInputLength,
  scoreStore,
  setNotePitch,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { noteSummary } from "../options.tsx";
import { RemovableItem } from "../removable-item.tsx";
import { GraceList } from "./grace-list.tsx";
import { pitchLabel } from "./note-texts.ts";
import type { NoteListProps } from "./percussion-note-section.tsx";
import { PitchFields } from "./pitch-fields.tsx";

/** The keys that are pressed together. No beat has one twice. */
export function PitchedNoteSection(props: NoteListProps) {
  const { t } = useT();
  const { focus, beat } = props;
  // A note's position in this list goes to the delete and pitch commands counted from 0, while the
  // labels of its fields count from 1.
  const notes = beat.notes.filter(isPitchedNote);
  return (
    <CollapsibleGroup title={t("inspector.pitched.title")}>
      <InspectorList
        label={t("inspector.noteList")}
        summary={noteSummary(t, notes)}
        headAction={
          <AddPopover label={t("inspector.pitched.add")}>
            {(close) => (
              <PitchedNoteAdder
                onAdd={(octave, tone) => {
                  // The new note is wrapped in inInputLength, as a new drum is; a change of pitch
                  // is not. The popover closes after the command has been applied.
                  scoreStore.apply(inInputLength(focus, addPitchedNote(focus, octave, tone)));
                  close();
                }}
              />
            )}
          </AddPopover>
        }
      >
        {notes.map(({ octave, tone }, row) => (
          <RemovableItem
            key={row}
            label={t("inspector.list.remove", { name: pitchLabel(octave, tone) })}
            remove={deleteNoteAt(focus, row)}
          >
            <PitchFields
              octave={octave}
              tone={tone}
              octaveLabel={t("inspector.pitched.octaveA11y", { number: row + 1 })}
              toneLabel={t("inspector.pitched.toneA11y", { number: row + 1 })}
              compact
              onCommit={(...pitch) => scoreStore.apply(setNotePitch(focus, row, ...pitch))}
            />
          </RemovableItem>
        ))}
      </InspectorList>
      <GraceList {...props} />
    </CollapsibleGroup>
  );
}

/** Begins at middle C. */
function PitchedNoteAdder({ onAdd }: { onAdd: (octave: number, tone: number) => void }) {
  const { t } = useT();
  // Octaves are stored one higher than they are named, so 5 and 0 give MIDI note 60, labelled C4.
  // The pair is replaced as a whole, since a commit from either field brings both numbers.
  const [pitch, setPitch] = useState<[octave: number, tone: number]>([5, 0]);
  const [octave, tone] = pitch;
  return (
    <>
      <InspectorRow label={t("inspector.grace.pitch")}>
        <PitchFields
          octave={octave}
          tone={tone}
          octaveLabel={t("inspector.pitched.addOctaveA11y")}
          toneLabel={t("inspector.pitched.addToneA11y")}
          onCommit={(...next) => setPitch(next)}
        />
      </InspectorRow>
      <AddPopoverSubmit onClick={() => onAdd(...pitch)} />
    </>
  );
}
