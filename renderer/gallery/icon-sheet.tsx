/*
 * Lays out the exports of the icon index to be looked at: first the icons that need a size alone,
 * then the note values plain and dotted, then the pick, the wordmark and two disabled buttons. The
 * plain list is worked out once, when the module loads, so a new icon in the index joins it
 * without a change here.
 */
import type { ComponentType } from "react";
import * as icons from "../icons/index.ts";

/**
 * These three are drawn with props of their own, so they leave the plain list and are placed by
 * hand below.
 */
const { IconNoteValue, IconThrumwellWordmark, PickGlyph, ...rest } = icons;
/**
 * The index also exports helpers such as `brandTint`, `Dot` and `StrokeIcon`, which the prefix
 * keeps out.
 */
const plainIcons = Object.entries(rest).filter(([name]) => name.startsWith("Icon")) as [
  string,
  ComponentType<icons.IconProps>,
][];
const NOTE_VALUES = [1, 2, 4, 8, 16, 32, 64] as const;
const SIZES = [14, 22];

/** Every icon at the smallest and the largest size at which it appears. */
export function IconSheet() {
  return (
    <>
      <ul className="gallery-icons">
        {plainIcons.map(([name, Icon]) => (
          <li key={name}>
            <span>
              {SIZES.map((size) => (
                <Icon key={size} size={size} />
              ))}
            </span>
            <small>{name.slice(4)}</small>
          </li>
        ))}
        {NOTE_VALUES.flatMap((value) =>
          [false, true].map((dotted) => (
            <li key={`${value}${dotted}`}>
              <span>
                {SIZES.map((size) => (
                  <IconNoteValue key={size} value={value} dotted={dotted} size={size} />
                ))}
              </span>
              <small>
                1/{value}
                {dotted && " dotted"}
              </small>
            </li>
          )),
        )}
      </ul>
      <div className="gallery-row">
        {[28, 56, 160].map((size) => (
          <PickGlyph key={size} size={size} />
        ))}
        <PickGlyph size={56} inkColor="#e6c33f" />
        <IconThrumwellWordmark height={11} />
        <IconThrumwellWordmark />
        <IconThrumwellWordmark height={32} />
        <button type="button" className="icon-btn" aria-label="Tuner" disabled>
          <icons.IconTuner />
        </button>
        <button type="button" className="icon-btn" aria-label="Record" disabled>
          <icons.IconRealtimeRecord />
        </button>
      </div>
    </>
  );
}
