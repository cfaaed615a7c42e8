import type { EditCommand, Selection, SongModel } from "@quavrelle/model";
import { type ReactNode, useEffect, useState } from "react";
import { scoreStore, selectionBehind } from "../editing/index.ts";
import { closeDialog } from "../state/index.ts";

/** Runs the commands, without those that are false, and closes the dialog. */
export type FinishEdit = (...commands: readonly (EditCommand | false)[]) => void;

interface EditedProps<Target> {
  /** What the dialog edits, seen from a selection; nothing when there is no such thing. */
  find: (model: SongModel, selection: Selection) => Target | null | undefined;
  /** Where to look first, in place of the user's selection. */
  from?: Selection;
  /** Draws the dialog. `finish` runs its commands on `selection`, where the target is now. */
  children: (target: Target, finish: FinishEdit, selection: Selection) => ReactNode;
}

/**
 * Holds what a dialog edits from its opening on. An AI client may change the song and move the cursor meanwhile:
 * the dialog stays with its beats, bar or track, and closes when they are gone.
 */
export function Edited<Target>({ find, from, children }: EditedProps<Target>) {
  const [place, setPlace] = useState(() => {
    const { model, selection, songInstance } = scoreStore.getState();
    return { model, selection: from ?? selection, songInstance };
  });
  useEffect(
    () =>
      scoreStore.subscribe((now, before) => {
        const { model, songInstance } = now;
        if (songInstance !== place.songInstance) return closeDialog();
        setPlace((last) =>
          last.model === model
            ? last
            : { ...last, model, selection: selectionBehind(last.selection, now, before) },
        );
      }),
    [place.songInstance],
  );
  const target = find(place.model, place.selection);
  const isGone = !target;
  useEffect(() => {
    if (isGone) closeDialog();
  }, [isGone]);
  if (!target) return null;

  const finish: FinishEdit = (...commands) => {
    for (const command of commands)
      if (command) scoreStore.apply((state) => command({ ...state, selection: place.selection }));
    closeDialog();
  };
  return children(target, finish, place.selection);
}
