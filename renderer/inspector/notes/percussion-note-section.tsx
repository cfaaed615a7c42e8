/*
 * Lists the drums of the beat under the cursor, with a menu to add one, a select to change each
 * and a button to remove it. A drum is identified by its index in the articulation list: notes
 * store it, and the menu and the selects hand it to the editing commands. The rows are drawn from
 * the beat passed in, not from state kept here.
 */
import {
  type BeatModel,
  type CursorPosition,
  isPercussionNote,
  type PercussionArticulation,
} from "@quavrelle/model";
import { CollapsibleGroup, InspectorList, Select } from "../../controls/index.ts";
import {
  addPercussionNote,
  deleteNoteAt,
  inInputLength,
  scoreStore,
  setNoteArticulation,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { AddMenu } from "../add-menu.tsx";
import { noteSummary } from "../options.tsx";
import { RemovableItem } from "../removable-item.tsx";
import { GraceList } from "./grace-list.tsx";
import { articulationLabel } from "./note-texts.ts";

/**
 * Also the properties of the pitched section, which only passes the articulations on to its grace
 * list.
 */
export interface NoteListProps {
  focus: CursorPosition;
  beat: BeatModel;
  articulations: readonly PercussionArticulation[];
}

/** The drums that are hit together. No beat has one twice. */
export function PercussionNoteSection(props: NoteListProps) {
  const { t } = useT();
  const { focus, beat, articulations } = props;
  const notes = beat.notes.filter(isPercussionNote);
  // Compares list positions, not articulation ids. The add menu disables each used index, while a
  // row's select leaves its own enabled: with drums 2 and 5 in the beat, the row of 2 blocks 5 but
  // not 2.
  const isUsed = (index: number) => notes.some((note) => note.articulation === index);
  return (
    <CollapsibleGroup title={t("inspector.perc.title")}>
      <InspectorList
        label={t("inspector.noteList")}
        summary={noteSummary(t, notes)}
        headAction={
          <AddMenu
            label={t("inspector.perc.addA11y")}
            items={articulations.map((articulation, index) => ({
              key: String(index),
              label: articulationLabel(articulation, t),
              disabled: isUsed(index),
              onSelect: () => scoreStore.apply(inInputLength(focus, addPercussionNote(focus, index))),
            }))}
          />
        }
      >
        {notes.map((note, row) => (
          <RemovableItem
            key={row}
            label={t("inspector.list.remove", {
              name: articulationLabel((articulations[note.articulation] ?? articulations[0])!, t),
            })}
            remove={deleteNoteAt(focus, row)}
          >
            <Select
              ariaLabel={t("inspector.perc.articulationA11y", { number: row + 1 })}
              value={note.articulation}
              options={articulations.map((articulation, index) => ({
                value: index,
                label: articulationLabel(articulation, t),
                disabled: isUsed(index) && index !== note.articulation,
              }))}
              onChange={(index) => scoreStore.apply(setNoteArticulation(focus, row, index))}
            />
          </RemovableItem>
        ))}
      </InspectorList>
      <GraceList {...props} />
    </CollapsibleGroup>
  );
}
