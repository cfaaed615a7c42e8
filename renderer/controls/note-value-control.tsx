/*
 * Shows the current note value on a button and offers all seven in a menu that drops from it. One
 * table supplies the names, glyphs and menu entries, and picking an entry hands its value to
 * `onChange`. The component keeps no value of its own, so the button changes only when the parent
 * passes a new one. The button holds all seven names and hides the six that are not current.
 */
import type { NoteValue } from "@quavrelle/model";
import { useT } from "../i18n/index.ts";
import { IconNoteValue, type NoteGlyphValue } from "../icons/index.ts";
import { MenuAnchor } from "./menu-anchor.tsx";
import { Tooltip } from "./tooltip.tsx";

/**
 * The order here is the order in the menu. `as const` keeps the literal values, so a picked option
 * fits `NoteValue` without a cast.
 */
export const NOTE_VALUE_OPTIONS = [
  { value: "whole", labelKey: "music.duration.whole", glyph: 1 },
  { value: "half", labelKey: "music.duration.half", glyph: 2 },
  { value: "quarter", labelKey: "music.duration.quarter", glyph: 4 },
  { value: "eighth", labelKey: "music.duration.eighth", glyph: 8 },
  { value: "sixteenth", labelKey: "music.duration.sixteenth", glyph: 16 },
  { value: "thirtySecond", labelKey: "music.duration.thirtySecond", glyph: 32 },
  { value: "sixtyFourth", labelKey: "music.duration.sixtyFourth", glyph: 64 },
] as const satisfies readonly { value: NoteValue; labelKey: string; glyph: NoteGlyphValue }[];

/**
 * Taken by position, so an entry added before the quarter would shift this fallback to another
 * value.
 */
const QUARTER = NOTE_VALUE_OPTIONS[2];

interface NoteValueControlProps {
  /** Anything but the seven names shows a quarter, and none of the menu's entries as chosen. */
  value: NoteValue | string;
  onChange: (value: NoteValue) => void;
  disabled?: boolean | undefined;
}

/** The note value of the next note, with a menu of all seven. */
export function NoteValueControl({ value, onChange, disabled = false }: NoteValueControlProps) {
  const { t } = useT();
  // An unknown name such as "breve" finds no option and gets the quarter's glyph and name, but
  // `onChange` is not called for it.
  const current = NOTE_VALUE_OPTIONS.find((option) => option.value === value) ?? QUARTER;
  const name = t(current.labelKey);
  return (
    <MenuAnchor
      label={t("music.noteValue")}
      items={NOTE_VALUE_OPTIONS.map((option) => ({
        key: option.value,
        label: (
          <>
            <IconNoteValue value={option.glyph} size={14} />
            {t(option.labelKey)}
          </>
        ),
        active: option.value === value,
        // Picking the value already chosen calls `onChange` again, as nothing here compares the
        // two.
        onSelect: () => onChange(option.value),
      }))}
    >
      {(trigger) => (
        <Tooltip label={t("music.noteValue")} placement="bottom" disabled={trigger["aria-expanded"]}>
          <button
            type="button"
            className="note-value-pill"
            aria-label={t("music.noteValue.current", { name })}
            disabled={disabled}
            {...trigger}
          >
            <IconNoteValue value={current.glyph} size={14} />
            <span className="widest-name">
              {NOTE_VALUE_OPTIONS.map(({ value, labelKey }) => (
                <span key={value} hidden={value !== current.value}>
                  {t(labelKey)}
                </span>
              ))}
            </span>
            <span className="caret" aria-hidden="true">
              ▾
            </span>
          </button>
        </Tooltip>
      )}
    </MenuAnchor>
  );
}
