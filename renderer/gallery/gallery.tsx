/*
 * Shows a sheet of controls or a sheet of icons beneath two switches, one for the sheet and one
 * for the theme. The icon modules are merged into one list when the module loads; icons that need
 * props of their own are taken out of it and placed by hand. The chosen sheet lives in the
 * component's state alone, while the theme is also applied to the page outside React.
 */
import "./gallery.css";
import { type ComponentType, useState } from "react";
import * as brand from "../controls/icons/brand.tsx";
import * as instruments from "../controls/icons/instruments.tsx";
import * as marks from "../controls/icons/marks.tsx";
import * as notation from "../controls/icons/notation.tsx";
import * as transport from "../controls/icons/transport.tsx";
import {
  IconNoteValue,
  type IconProps,
  IconRealtimeRecord,
  IconThrumwellWordmark,
  IconTuner,
  PickGlyph,
  SegmentedControl,
} from "../controls/index.ts";
import { applyTheme, readResolvedTheme } from "../state/index.ts";
import { ControlSheet } from "./control-sheet.tsx";

/** Those that are drawn in other ways than by their size alone stand apart. */
const OTHERS: readonly unknown[] = [IconNoteValue, IconThrumwellWordmark, PickGlyph];
/**
 * The filter compares the components themselves, not their names. Whatever else these modules
 * export is drawn with `size` as its only prop, and the cast keeps the compiler from objecting to
 * one that does not fit. Of two exports with the same name, the one spread later wins.
 */
const PLAIN_ICONS = Object.entries({ ...brand, ...instruments, ...marks, ...notation, ...transport }).filter(
  ([, icon]) => !OTHERS.includes(icon),
) as [string, ComponentType<IconProps>][];
const NOTE_VALUES = [1, 2, 4, 8, 16, 32, 64] as const;
const SIZES = [14, 22];

/** Every icon at the smallest and the largest size at which it appears. */
function IconSheet() {
  // The caption drops the first four letters of the export's name, so "IconTuner" reads "Tuner".
  // Seven note values, each plain and dotted, add fourteen items, from "1/1" to "1/64 dotted".
  return (
    <>
      <ul className="gallery-icons">
        {PLAIN_ICONS.map(([name, Icon]) => (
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
          <IconTuner />
        </button>
        <button type="button" className="icon-btn" aria-label="Record" disabled>
          <IconRealtimeRecord />
        </button>
      </div>
    </>
  );
}

/** All controls and all icons, to look at and to try; a page for developers, not part of the program. */
export function Gallery({ page: firstPage }: { page: string }) {
  // The prop gives the first value only; changing it later does not switch the sheet.
  const [page, setPage] = useState(firstPage);
  // The function itself is passed, not its result, so the theme is read for the first render and
  // not again at each later one.
  const [theme, setTheme] = useState(readResolvedTheme);
  // Any page but "icons" shows the controls, an unknown name included.
  return (
    <main className="gallery">
      <nav>
        <h1>Gallery</h1>
        <SegmentedControl
          ariaLabel="Page"
          value={page}
          onChange={setPage}
          options={[
            { value: "controls", label: "Controls" },
            { value: "icons", label: "Icons" },
          ]}
        />
        <SegmentedControl
          ariaLabel="Theme"
          value={theme}
          onChange={(next) => {
            // Both calls are needed: the first changes the page, the second the value that the
            // switch shows.
            applyTheme(next);
            setTheme(next);
          }}
          options={[
            { value: "light", label: "Light" },
            { value: "dark", label: "Dark" },
          ]}
        />
      </nav>
      {page === "icons" ? <IconSheet /> : <ControlSheet />}
    </main>
  );
}
