import type { EditCommand, Selection, SongModel } from "@quavrelle/model";
import { type ReactNode, useEffect, useState } from "react";
import { scoreStore, selectionAfterEdit } from "../../editing/index.ts";
import { closeDialog } from "./dialog-store.ts";

interface EditedProps<Target> {
  /** What the dialog edits, seen from a selection; nothing when there is no such thing. */
  find: (model: SongModel, selection: Selection) => Target | null | undefined;
  /** Where to look first, in place of the user's selection. */
  from?: Selection;
  /** Draws the dialog. `apply` runs a command on `selection`, where the target is now. */
  children: (target: Target, apply: (command: EditCommand) => boolean, selection: Selection) => ReactNode;
}

/**
 * Holds what a dialog edits from its opening on. An AI client may change the song and move the cursor meanwhile:
 * the dialog stays with its beats, bar or track, and closes when they are gone.
 */
export function Edited<Target>({ find, from, children }: EditedProps<Target>) {
  const [place, setPlace] = useState(() => {
    const { model, selection, documentInstance } = scoreStore.getState();
    return { model, selection: from ?? selection, documentInstance };
  });
  useEffect(
    () =>
      scoreStore.subscribe(({ model, documentInstance }) => {
        if (documentInstance !== place.documentInstance) return closeDialog();
        setPlace((last) =>
          last.model === model
            ? last
            : { ...last, model, selection: selectionAfterEdit(last.model, model, last.selection) },
        );
      }),
    [place.documentInstance],
  );
  const target = find(place.model, place.selection);
  const isGone = !target;
  useEffect(() => {
    if (isGone) closeDialog();
  }, [isGone]);
  if (!target) return null;

  const apply = (command: EditCommand) =>
    scoreStore.apply(({ model }) => command({ model, selection: place.selection }));
  return children(target, apply, place.selection);
}
