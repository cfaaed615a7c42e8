/*
 * Renders one open string of the dial as a button with its number, pitch, icon and label. stateOf
 * reduces entry, phase, current duration and availability to a single state, and label, reason,
 * badge and click handling all follow from it. The component keeps no state, so it changes only
 * with its props and the language.
 */
import type { Translator } from "@quavrelle/i18n";
import { midiNoteName, midiToneName, type NoteValue } from "@quavrelle/model";
import { useT } from "../../i18n/index.ts";
import { IconChevronRight } from "../../icons/index.ts";
import { dialItemIcon } from "./dial-icon.tsx";
import type { AudioDial } from "./dial-state.ts";
import type { DialEntry } from "./entries.ts";
import { dialItemLabel } from "./labels.ts";

type SlotState = "fired" | "listening" | "empty" | "disabled" | "selected" | "idle";

interface DialSlotProps {
  readonly entry: DialEntry;
  readonly dial: AudioDial;
  readonly duration: NoteValue;
  /** Whether what the string stands for can be done now. */
  readonly isAvailable: boolean;
  /** How thick the string is drawn, in pixels. */
  readonly thickness: number;
  /** The string isn't tuned as usual. */
  readonly isRetuned: boolean;
  /** Absent in the preview. */
  readonly onSelect?: ((string: number) => void) | undefined;
}

/** An open string, and what it stands for. */
export function DialSlot({ entry, onSelect, thickness, isRetuned, ...props }: DialSlotProps) {
  const translator = useT();
  const { t } = translator;
  const { string, openMidi, item } = entry;
  const state = stateOf({ entry, ...props });
  const isEmpty = state === "empty";
  // The label also needs the test for a missing item, because a string being heard is "listening"
  // before it is checked for being empty.
  const label = isEmpty || !item ? t("panel.audioDial.unassigned") : dialItemLabel(translator, item);
  const reason = reasonOf(translator, entry, state);
  const badge = state === "selected" ? t("panel.audioDial.current") : null;
  const name = t("panel.audioDial.slotAria", { string, open: midiNoteName(openMidi), action: label });
  // The button isn't really disabled, which would take it out of the Tab order along with its
  // explanation. Clicks are ignored in the handler instead.
  const isOff = isEmpty || state === "disabled";
  return (
    <button
      type="button"
      className="dial-slot"
      data-state={state}
      aria-label={[name, reason, badge].filter(Boolean).join(" — ")}
      aria-disabled={isOff}
      tabIndex={onSelect ? 0 : -1}
      onClick={() => !isOff && onSelect?.(string)}
    >
      <i style={{ height: thickness }} />
      <span className="num">{string}</span>
      <b className={isRetuned ? "is-retuned" : undefined}>
        {midiToneName(openMidi)}
        <small>{Math.floor(openMidi / 12) - 1}</small>
      </b>
      {dialItemIcon(isEmpty ? null : item)}
      <span>
        {label}
        {reason && <small>{reason}</small>}
      </span>
      {badge && <em>{badge}</em>}
      {item?.kind === "action" && item.action === "durationMenu" && !isEmpty && <IconChevronRight />}
    </button>
  );
}

type StateProps = Pick<DialSlotProps, "entry" | "dial" | "duration" | "isAvailable">;

function stateOf({ entry, dial, duration, isAvailable }: StateProps): SlotState {
  const { string, item, shadowedBy } = entry;
  const { phase } = dial;
  // The order of these tests is the order of precedence: what is being played, then empty, then
  // disabled, then the current duration.
  if ((phase.kind === "fired" || phase.kind === "listening") && phase.string === string) return phase.kind;
  // A shadowed string is empty even though it has an item: with strings 1 and 2 both at 64, string
  // 2 ends here.
  if (!item || shadowedBy !== null) return "empty";
  if (!isAvailable) return "disabled";
  return item.kind === "duration" && item.duration === duration ? "selected" : "idle";
}

/** Why the string does nothing, where that isn't plain. */
function reasonOf({ t }: Translator, { item, shadowedBy }: DialEntry, state: SlotState): string | null {
  if (shadowedBy !== null) return t("panel.audioDial.sameAs", { string: shadowedBy });
  // From here on a reason is given only for an action that can't run now.
  if (state !== "disabled" || item?.kind !== "action") return null;
  if (item.action === "undo") return t("panel.audioDial.undoEmpty");
  return item.action === "redo" ? t("panel.audioDial.redoEmpty") : null;
}
