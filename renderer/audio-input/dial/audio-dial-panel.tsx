/*
 * Draws the dial from its props alone: header with countdown, the next note, what was heard, one
 * button for each open string, and a line of advice. dialEntries turns track, layer and layout
 * into entries, and for each of them stateOf picks one state that decides the label, the badge and
 * whether a click counts. The phase of the dial steers the texts, while `now` only moves the
 * countdown. Without onSelect and onClose the same panel serves as a preview that can't be
 * operated.
 */
import type { Translator } from "@quavrelle/i18n";
import type { Dots, NoteValue, TrackModel } from "@quavrelle/model";
import type { CSSProperties, KeyboardEvent, ReactNode } from "react";
import {
  IconAudioNoteInput,
  IconChevronLeft,
  IconChevronRight,
  IconDash,
  IconNoteValue,
  IconRedo,
  IconRestAdvance,
  IconTrash,
  IconUndo,
  NOTE_VALUE_OPTIONS,
} from "../../controls/index.ts";
import { noteName, toneName, tuningToLabel, useT } from "../../state/index.ts";
import {
  AUDIO_DIAL_SECONDS,
  type AudioDial,
  audioCommandTriggerLabel,
  audioDialSecondsLeft,
  audioDialTimeLeft,
  dialItemLabel,
  executedCommandLabel,
} from "./dial.ts";
import {
  type AudioCommandAction,
  type AudioCommandLayout,
  type AudioCommandTrigger,
  type DialEntry,
  type DialItem,
  dialEntries,
} from "./layout.ts";

interface AudioDialPanelProps {
  readonly track: TrackModel;
  readonly dial: AudioDial;
  /** On the page's clock, in milliseconds. */
  readonly now: number;
  readonly layout: AudioCommandLayout;
  /**
   * Used only for the hint on how the dial is opened.
   */
  readonly trigger: AudioCommandTrigger;
  /** What the next note is as long as. */
  readonly duration: NoteValue;
  readonly dots: Dots;
  /** Where the cursor stands, from 1. */
  readonly bar: number;
  readonly beat: number;
  /**
   * Asked for actions only; durations and unassigned strings count as available without it.
   */
  readonly isAvailable: (action: AudioCommandAction) => boolean;
  /** Both are absent in the preview, which only shows. */
  readonly onSelect?: (string: number) => void;
  readonly onClose?: () => void;
}

/** One row for each open string, with what it stands for. */
export function AudioDialPanel(props: AudioDialPanelProps) {
  const { track, dial, layout, duration, isAvailable, onSelect, onClose } = props;
  const { t } = useT();
  const { tuning = [] } = track;
  // Undefined for a number of strings that has no standard here, and then no string is marked as
  // retuned. Tunings run from the lowest string while string 1 is the highest, so string n is
  // compared with `at(-n)`: string 6 of six with 40.
  const standard = STANDARD_TUNINGS[tuning.length];
  const thicknesses = tuning.length <= FEW_STRINGS.length ? FEW_STRINGS : MANY_STRINGS;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and a box of its own
    <div
      role="group"
      className="audio-dial"
      aria-label={t("panel.audioDial.title")}
      data-phase={dial.phase.kind}
      data-keeps-keys
      onKeyDown={onSelect && moveAmongSlots}
    >
      <header>
        <IconAudioNoteInput />
        <b>{t(dial.layer === "root" ? "panel.audioDial.title" : "panel.audioDial.titleSub")}</b>
        <TuningChip track={track} standard={standard} />
        <TimeLeft dial={dial} now={props.now} />
      </header>
      <Tool {...props} />
      <Heard dial={dial} />
      {dialEntries(track, dial.layer, layout).map((entry, index) => (
        <DialSlot
          key={entry.string}
          entry={entry}
          dial={dial}
          duration={duration}
          isAvailable={entry.item?.kind !== "action" || isAvailable(entry.item.action)}
          thickness={thicknesses[index] ?? thicknesses.at(-1)!}
          isRetuned={standard !== undefined && standard.at(-entry.string) !== entry.openMidi}
          onSelect={onSelect}
        />
      ))}
      <footer>
        <p>{footTextOf(useT(), props)}</p>
        {onClose && (dial.phase.kind === "open" || dial.phase.kind === "listening") && (
          <button
            type="button"
            className="btn-quiet"
            aria-label={t("panel.audioDial.close")}
            onClick={onClose}
          >
            Esc
          </button>
        )}
      </footer>
    </div>
  );
}

/** Up and down lead from slot to slot, and round. */
function moveAmongSlots(event: KeyboardEvent<HTMLElement>): void {
  // Any other key gives undefined and is left to the browser.
  const direction = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!direction) return;
  event.preventDefault();
  const slots = [...event.currentTarget.querySelectorAll<HTMLElement>(".dial-slot")];
  const index = slots.indexOf(document.activeElement as HTMLElement);
  // From the last of six slots, down gives 6 % 6 = 0, the first. From the first, up gives -1,
  // which `at` reads as the last.
  slots.at((index + direction) % slots.length)?.focus();
}

/** What standard tunings sound, lowest string first, by the number of strings. */
const STANDARD_TUNINGS: Readonly<Record<number, readonly number[]>> = {
  4: [28, 33, 38, 43],
  5: [23, 28, 33, 38, 43],
  6: [40, 45, 50, 55, 59, 64],
  7: [35, 40, 45, 50, 55, 59, 64],
  8: [30, 35, 40, 45, 50, 55, 59, 64],
};

/** String 1 first, in pixels; further strings are as thick as the last. */
const FEW_STRINGS = [1.5, 2, 2.5, 3, 3.5];
/**
 * Used from six strings on: six are drawn 1, 1, 1.5, 2, 2.5 and 3 pixels thick.
 */
const MANY_STRINGS = [1, 1, 1.5, 2, 2.5, 3, 3.5, 4];

/** What is unusual about the open strings. */
function TuningChip({ track, standard }: { track: TrackModel; standard: readonly number[] | undefined }) {
  const { t } = useT();
  const { tuning = [], tuningName, capo } = track;
  // A capo goes before an unusual tuning, as there is one chip at most. A capo of 0 counts as
  // none.
  if (capo) return <span className="dial-chip">{t("panel.audioDial.capo", { fret: capo })}</span>;
  // Compares the pitches as text. Without a standard the right side is "undefined", which no
  // tuning equals, so the tuning is then shown.
  if (String(tuning) === String(standard)) return null;
  return <span className="dial-chip">{tuningName || tuningToLabel(tuning)}</span>;
}

function TimeLeft({ dial, now }: { dial: AudioDial; now: number }) {
  const { t } = useT();
  const seconds = audioDialSecondsLeft(dial, now);
  // A fired dial closes because something was chosen, so it gives no warning that time is running
  // out.
  const isClosing = seconds <= 1 && dial.phase.kind !== "fired";
  const isStepped = matchMedia("(prefers-reduced-motion: reduce)").matches;
  // From 1 down to 0. With 2.4 seconds left it is 0.48, or, for people who prefer reduced motion,
  // 3 / 5 = 0.6, which changes just once a second.
  const share = (isStepped ? seconds : audioDialTimeLeft(dial, now)) / AUDIO_DIAL_SECONDS;
  return (
    <span
      className={isClosing ? "dial-time is-closing num" : "dial-time num"}
      style={{ "--share": share } as CSSProperties}
      role="img"
      aria-label={t(isClosing ? "panel.audioDial.closingSoon" : "panel.audioDial.closesIn", { seconds })}
    >
      {seconds}
    </span>
  );
}

/** What the next note will be, and where. */
function Tool({ duration, dots, bar, beat }: AudioDialPanelProps) {
  const { t } = useT();
  // Relies on an option for every note value; a value without one would throw here.
  const { glyph, labelKey } = NOTE_VALUE_OPTIONS.find(({ value }) => value === duration)!;
  const name = t(labelKey);
  return (
    <p className="dial-tool">
      <span>{t("panel.audioDial.toolCaption")}</span>
      <IconNoteValue value={glyph} dotted={dots > 0} size={14} />
      {dots > 0 ? t("panel.audioDial.toolDotted", { name }) : name}
      <span className="push" />
      <span className="num">{t("panel.audioDial.place", { bar, beat })}</span>
    </p>
  );
}

function Heard({ dial: { phase, heard } }: { dial: AudioDial }) {
  const { t } = useT();
  // One function for each kind of phase, so that only the text of the current one is built.
  const states = {
    open: () => "",
    listening: () => t("panel.audioDial.confirming", { string: heard?.string ?? "" }).trim(),
    unknown: () => t("panel.audioDial.notOption"),
    // Firing leaves `heard` as it was, so it can be null, or a note on no string, when the choice
    // didn't come from playing.
    fired: () => (heard?.string ? t("panel.audioDial.toString", { string: heard.string }) : ""),
  };
  // Only a string being confirmed fills the meter; in the other phases it is empty.
  const progress = phase.kind === "listening" ? phase.progress : 0;
  return (
    <p className="dial-heard">
      <span>{t("panel.audioDial.heard")}</span>
      <b>{heard ? noteName(heard.midi) : "—"}</b>
      {states[phase.kind]()}
      <span className="meter" style={{ "--level": progress } as CSSProperties} />
    </p>
  );
}

/** What to do now, or what was done. */
function footTextOf(translator: Translator, { dial, trigger }: AudioDialPanelProps): string {
  const { t } = translator;
  const { phase, heard, layer } = dial;
  const note = heard ? noteName(heard.midi) : "—";
  switch (phase.kind) {
    case "unknown":
      return t("panel.audioDial.unknown", { note });
    case "listening":
      return t("panel.audioDial.listening", { note, string: phase.string });
    case "fired":
      return t("panel.capture.command", { name: executedCommandLabel(translator, phase.item) });
    // Only the open phase gets here, and its hint depends on the layer.
    default:
      return layer === "duration"
        ? t("panel.audioDial.hintSub")
        : t("panel.audioDial.hint", { trigger: audioCommandTriggerLabel(translator, trigger) });
  }
}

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
function DialSlot({ entry, onSelect, thickness, isRetuned, ...props }: DialSlotProps) {
  const translator = useT();
  const { t } = translator;
  // The octave next to the tone name is counted so that MIDI 60 is C4: 40 gives 3 - 1 = 2, and 64
  // gives 5 - 1 = 4.
  const { string, openMidi, item } = entry;
  const state = stateOf({ entry, ...props });
  const isEmpty = state === "empty";
  // Both tests are needed. A shadowed string has an item but counts as empty, while a string that
  // is being heard is "listening" even if it has no item.
  const label = isEmpty || !item ? t("panel.audioDial.unassigned") : dialItemLabel(translator, item);
  const reason = reasonOf(translator, entry, state);
  const badge = state === "selected" ? t("panel.audioDial.current") : null;
  const name = t("panel.audioDial.slotAria", { string, open: noteName(openMidi), action: label });
  // Such a slot is only marked with aria-disabled, so it can still be focused and read out with
  // its reason. The click handler must therefore check isOff itself.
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
        {toneName(openMidi)}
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

/**
 * Also written to data-state on the button.
 */
type SlotState = "fired" | "listening" | "empty" | "disabled" | "selected" | "idle";

type StateProps = Pick<DialSlotProps, "entry" | "dial" | "duration" | "isAvailable">;

function stateOf({ entry, dial, duration, isAvailable }: StateProps): SlotState {
  const { string, item, shadowedBy } = entry;
  const { phase } = dial;
  // Comes first, so the string being played is shown as such whatever it stands for. The other
  // strings keep their usual state meanwhile.
  if ((phase.kind === "fired" || phase.kind === "listening") && phase.string === string) return phase.kind;
  // A string shadowed by another of the same pitch can't be told apart by ear, so its own item
  // doesn't count.
  if (!item || shadowedBy !== null) return "empty";
  if (!isAvailable) return "disabled";
  // Only a duration can be the current choice; an available action is always idle.
  return item.kind === "duration" && item.duration === duration ? "selected" : "idle";
}

/** Why the string does nothing, where that isn't plain. */
function reasonOf({ t }: Translator, { item, shadowedBy }: DialEntry, state: SlotState): string | null {
  // Doesn't look at the state, so the reason stays while the string is being heard.
  if (shadowedBy !== null) return t("panel.audioDial.sameAs", { string: shadowedBy });
  if (state !== "disabled" || item?.kind !== "action") return null;
  if (item.action === "undo") return t("panel.audioDial.undoEmpty");
  // Other actions that can't run now are shown as disabled without a reason.
  return item.action === "redo" ? t("panel.audioDial.redoEmpty") : null;
}

/**
 * The Record type demands an entry for each action, so a new action doesn't compile until it has
 * an icon. They are functions because the size is known only at the call.
 */
const ACTION_ICONS: Readonly<Record<AudioCommandAction, (size: number) => ReactNode>> = {
  undo: (size) => <IconUndo size={size} />,
  redo: (size) => <IconRedo size={size} />,
  rest: (size) => <IconRestAdvance size={size} />,
  durationMenu: (size) => <IconNoteValue value={8} size={size} />,
  dot: (size) => <IconNoteValue value={4} dotted size={size} />,
  prevBeat: (size) => <IconChevronLeft size={size} />,
  nextBeat: (size) => <IconChevronRight size={size} />,
  // Bars share their arrows with beats; the label beside the icon tells them apart.
  prevBar: (size) => <IconChevronLeft size={size} />,
  nextBar: (size) => <IconChevronRight size={size} />,
  deleteNote: (size) => <IconTrash size={size} />,
};

/** The pictogram of what a string stands for; a dash for nothing. */
export function dialItemIcon(item: DialItem | null, size = 16): ReactNode {
  if (!item) return <IconDash size={size} />;
  if (item.kind === "action") return ACTION_ICONS[item.action](size);
  // The item holds the name of a note value, while the icon needs its glyph, which the options
  // supply.
  const option = NOTE_VALUE_OPTIONS.find(({ value }) => value === item.duration)!;
  return <IconNoteValue value={option.glyph} size={size} />;
}
