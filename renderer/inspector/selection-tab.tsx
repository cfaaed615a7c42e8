/*
 * Lays out the inspector for the cursor: the notes and the beat first, then the bar and its
 * structure. What is shown is looked up in the model by the focus of the selection. Beat and bar
 * are looked up separately, so the bar sections can still appear when there is no beat, and a
 * short message takes their place when both are missing.
 */
import { getBeat, type Selection, type SongModel } from "@quavrelle/model";
import type { InspectorFocusRequest } from "../contracts/index.ts";
import { focusedFermata } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { BarSection } from "./bar/bar-section.tsx";
import { StructureSection } from "./bar/structure-section.tsx";
import { useSignatureLabels } from "./bar/use-signature-labels.ts";
import { BeatSection } from "./beat/beat-section.tsx";
import { NoteSection } from "./notes/note-section.tsx";

/** What opens the dialogs that the inspector leads to. */
export interface SelectionActions {
  onOpenBendEditor: () => void;
  onOpenWhammyEditor: () => void;
  onOpenSection: () => void;
  onOpenTimeKey: () => void;
}

interface SelectionTabProps extends SelectionActions {
  model: SongModel;
  selection: Selection;
  /** Somebody wants to write one of the beat's texts. */
  request: InspectorFocusRequest | null;
}

/** The notes, the beat and the bar under the cursor. */
export function SelectionTab({ model, selection, request, ...open }: SelectionTabProps) {
  const { t } = useT();
  const { focus } = selection;
  const { trackIndex, barIndex } = focus;
  // Called before the early return below, as React hooks must run in the same order on each
  // render. The index may therefore point at no bar here.
  const signatures = useSignatureLabels(model.masterBars, barIndex);
  const track = model.tracks[trackIndex];
  const beat = getBeat(model, focus);
  const masterBar = model.masterBars[barIndex];
  // One of the two is enough to go on; the sections below each check for what they need.
  if (!beat && !masterBar) return <p className="panel-note">{t("inspector.empty.selection")}</p>;
  return (
    <>
      {track && beat && (
        <>
          <NoteSection focus={focus} track={track} beat={beat} onOpenBendEditor={open.onOpenBendEditor} />
          <BeatSection beat={beat} wanted={request} onOpenWhammyEditor={open.onOpenWhammyEditor} />
        </>
      )}
      {masterBar && (
        <>
          <BarSection
            barIndex={barIndex}
            masterBar={masterBar}
            {...signatures}
            onOpenTimeKey={open.onOpenTimeKey}
            onOpenSection={open.onOpenSection}
          />
          <StructureSection
            trackIndex={trackIndex}
            barIndex={barIndex}
            masterBar={masterBar}
            track={track}
            fermata={beat && focusedFermata({ model, selection })}
          />
        </>
      )}
    </>
  );
}
