/*
 * Shows conversion warnings, bar-fill entries and undrawn items under their own headings, or a
 * single note when there are none. The caller hands in two of the lists; the third is derived from
 * the model in the score store, so it follows edits without a prop. Clicks pass from the lists
 * straight to the two jump callbacks.
 */
import type { UnsupportedItem } from "@quavrelle/engrave";
import { type BeatAddress, type ConversionWarning, scanBarFill, type VoiceAddress } from "@quavrelle/model";
import { useStore } from "zustand";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { BarFillPanel, UnsupportedPanel, WarningPanel } from "./issue-lists.tsx";

export interface ProblemsProps {
  readonly warnings: readonly ConversionWarning[];
  readonly unsupported: readonly UnsupportedItem[];
  /** Moves the cursor to the first beat of the voice in that bar. */
  readonly onJumpToBar: (voice: VoiceAddress) => void;
  readonly onJumpToAddress: (address: BeatAddress) => void;
}

/** Everything that is wrong with the open document, in up to three lists. */
export function Problems({ warnings, unsupported, onJumpToBar, onJumpToAddress }: ProblemsProps) {
  const { t } = useT();
  const song = useStore(scoreStore, (state) => state.model);
  // Computed anew on each render and stored nowhere, so a voice that an edit brings to the right
  // length loses its row with that edit.
  const barFill = scanBarFill(song);
  if (warnings.length + barFill.length + unsupported.length === 0) {
    return <p className="panel-note">{t("panel.warnings.empty")}</p>;
  }
  // With no warnings, two odd voices and one undrawn item, two sections appear.
  return (
    <div className="board warnings">
      {warnings.length > 0 && (
        <section>
          <h3>{t("panel.warnings.conversion")}</h3>
          <WarningPanel warnings={warnings} />
        </section>
      )}
      {barFill.length > 0 && (
        <section>
          <h3>{t("panel.warnings.barFill")}</h3>
          <BarFillPanel entries={barFill} tracks={song.tracks} onJump={onJumpToBar} />
        </section>
      )}
      {unsupported.length > 0 && (
        <section>
          <h3>{t("panel.warnings.unsupported")}</h3>
          <UnsupportedPanel items={unsupported} tracks={song.tracks} onJump={onJumpToAddress} />
        </section>
      )}
    </div>
  );
}
