/*
 * Lists the grace steps of a beat as short readings, with a button per step that moves the cursor
 * there and a head button that removes them. Without any steps it offers to add one, or draws
 * nothing. Adding and removing are edits of the song, while going to a step only changes the
 * selection.
 */
import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  graceStepsOf,
  type PercussionArticulation,
} from "@quavrelle/model";
import { InspectorList, InspectorListItem, InspectorSquareButton } from "../../controls/index.ts";
import { addGrace, graceAt, removeGrace, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { graceNoteSummary } from "./note-texts.ts";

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
    // Applies to the empty case alone: existing grace notes are listed even when `canAdd` is
    // false.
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
  // Going to a step lands on the string of its first note, so that note is the one selected. A
  // step without notes, or a note without a string, keeps the focused string.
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

/**
 * Collapses the selection to this one position, so a range selected before is given up.
 */
const goTo = (position: CursorPosition) => scoreStore.setSelection(collapseTo(position));
