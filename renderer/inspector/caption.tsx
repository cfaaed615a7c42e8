/*
 * Builds the one-line description of the selection from the focus and the number of beats in
 * range.
 */
import { beatsInRange, type Selection, type SongModel } from "@quavrelle/model";
import { useT } from "../i18n/index.ts";

interface CaptionProps {
  model: SongModel;
  selection: Selection;
  hasStrings: boolean;
}

/** Says what is selected: "Bar 3 · Beat 1 · String 2". */
export function Caption({ model, selection, hasStrings }: CaptionProps) {
  const { t } = useT();
  const { barIndex, beatIndex, string } = selection.focus;
  const count = beatsInRange(model, selection).length;
  const place = [t("inspector.sum.barN", { number: barIndex + 1 })];
  // Several beats are told by their count, without beat or string: five beats with the focus at
  // `barIndex` 2 give bar 3 and a count of 5.
  if (count > 1) place.push(t("inspector.sum.range", { count }));
  else place.push(t("inspector.sum.beatN", { number: beatIndex + 1 }));
  if (count <= 1 && hasStrings) place.push(t("inspector.note.stringChip", { number: string }));
  return (
    <p className="caption num" aria-live="polite">
      {place.join(" · ")}
    </p>
  );
}
