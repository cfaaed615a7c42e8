/*
 * Draws the drawer under the score: a strip of tabs that is always there and, while the drawer is
 * open, the content of one tab. The caller owns the chosen tab and the open state and hears of
 * changes through callbacks, whereas the song and the focused track come from the score store.
 * Conversion warnings and undrawn items arrive as props, but bar-fill entries are computed from
 * the song while rendering. Clicks in the lists go back out through the jump callbacks, so the
 * cursor isn't moved here.
 */
import type { UnsupportedItem } from "@quavrelle/engrave";
import { type BeatAddress, type ConversionWarning, scanBarFill, type VoiceAddress } from "@quavrelle/model";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { boardTabLabelKey, Fretboard } from "../../boards/index.ts";
import type { BottomPanelTab, SequencePort } from "../../contracts/index.ts";
import { PanelTabs } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconClose } from "../../icons/index.ts";
import { ToolButton } from "../tool-button.tsx";
import { BarFillPanel, UnsupportedPanel, WarningPanel } from "./issue-lists.tsx";

export interface BottomPanelProps {
  /**
   * While false, `tab` keeps its value but has no effect: the strip gets null as its value and no
   * content is mounted, so component state inside a tab's content doesn't survive closing.
   */
  readonly isOpen: boolean;
  readonly tab: BottomPanelTab;
  /** Opens the panel too. */
  readonly onTabChange: (tab: BottomPanelTab) => void;
  readonly onClose: () => void;
  readonly warnings: readonly ConversionWarning[];
  readonly unsupported: readonly UnsupportedItem[];
  readonly sequencePort: SequencePort | null;
  /** The content of the pedalboard's tab. */
  readonly pedalboard: ReactNode;
  /** Moves the cursor to the first beat of the voice in that bar. */
  readonly onJumpToBar: (voice: VoiceAddress) => void;
  /**
   * Gets the first location of an undrawn item unchanged, with its own voice and beat.
   */
  readonly onJumpToAddress: (address: BeatAddress) => void;
}

/** The drawer under the score: pedalboard, instrument, warnings. Closed, its tabs remain. */
export function BottomPanel(props: BottomPanelProps) {
  const { isOpen, tab, onTabChange, onClose } = props;
  const { t } = useT();
  const song = useStore(scoreStore, (state) => state.model);
  // Selects the track object itself, so a cursor move within one track gives the same reference
  // and no new render, while a move to another track can change the instrument tab's label.
  const track = useStore(scoreStore, (state) => state.model.tracks[state.selection.focus.trackIndex]);
  // Counts rows, not occurrences: two warnings, one of them with a count of 5, and three odd
  // voices make 5. It has to add up the same three lists that `Problems` shows, or badge and
  // content disagree. The scan also runs while the drawer is closed, since the badge stays
  // visible.
  const problemCount = props.warnings.length + scanBarFill(song).length + props.unsupported.length;
  return (
    <section className={isOpen ? "bottom-panel is-open" : "bottom-panel"}>
      <div className="bottom-panel-head">
        <PanelTabs<BottomPanelTab>
          compact
          ariaLabel={t("panel.bottom.a11y")}
          tabs={[
            { id: "pedalboard", label: t("panel.bottom.tab.pedalboard") },
            { id: "fretboard", label: t(boardTabLabelKey(track)) },
            { id: "warnings", label: t("panel.bottom.tab.warnings"), badge: problemCount, warn: true },
          ]}
          value={isOpen ? tab : null}
          onChange={onTabChange}
        />
        {isOpen && (
          <ToolButton label={t("panel.bottom.close")} className="is-mini" onClick={onClose}>
            <IconClose size={12} />
          </ToolButton>
        )}
      </div>
      {isOpen && tab === "pedalboard" && props.pedalboard}
      {isOpen && tab === "fretboard" && <Fretboard sequencePort={props.sequencePort} />}
      {isOpen && tab === "warnings" && <Problems {...props} />}
    </section>
  );
}

/** Everything that is wrong with the open document, in up to three lists. */
function Problems({ warnings, unsupported, onJumpToBar, onJumpToAddress }: BottomPanelProps) {
  const { t } = useT();
  const song = useStore(scoreStore, (state) => state.model);
  const barFill = scanBarFill(song);
  // The note appears only if all three lists are empty. Each section below tests its own list
  // again, so that no heading stands over nothing.
  if (warnings.length + barFill.length + unsupported.length === 0) {
    return <p className="panel-note">{t("panel.warnings.empty")}</p>;
  }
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
