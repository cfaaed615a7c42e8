/*
 * Renders the lists of problems out of one shared row component. Conversion warnings and undrawn
 * items pass through a generic grouping step driven by a table of headings, while bar-fill entries
 * are listed flat in the order they arrive. A row turns into a button when it is given a click
 * handler, which is how entries with a place lead into the score and the others stay plain. None
 * of the components keeps state of its own.
 */
import type { UnsupportedCategory, UnsupportedItem } from "@quavrelle/engrave";
import type { MessageKey } from "@quavrelle/i18n";
import type {
  BarFillEntry,
  BeatAddress,
  ConversionWarning,
  TrackModel,
  WarningCategory,
} from "@quavrelle/model";
import type { ReactNode } from "react";
import { translateWarning, useT } from "../../i18n/index.ts";
import { IconWarning } from "../../icons/index.ts";
import { describeDelta, describeWhere } from "./bar-fill-texts.ts";

/**
 * The order of the keys is the order on screen. The `Record` type demands a heading for each
 * category, which matters because `Categories` walks this table and would silently skip items
 * whose category isn't in it.
 */
const CONVERSION_HEADINGS: Readonly<Record<WarningCategory, MessageKey>> = {
  unsupportedTrack: "panel.warnings.category.track",
  structure: "panel.warnings.category.structure",
  gpifReference: "panel.warnings.category.gpifReference",
  unsupportedTechnique: "panel.warnings.category.unsupported",
  approximated: "panel.warnings.category.approximated",
  exportLoss: "panel.warnings.category.exportLoss",
};

const NOT_DRAWN_HEADINGS: Readonly<Record<UnsupportedCategory, MessageKey>> = {
  notation: "panel.warnings.unsupportedCategory.notation",
  staff: "panel.warnings.unsupportedCategory.staff",
  layout: "panel.warnings.unsupportedCategory.layout",
  modelData: "panel.warnings.unsupportedCategory.modelData",
};

/** What the import changed or lost. */
export function WarningPanel({ warnings }: { warnings: readonly ConversionWarning[] }) {
  const translator = useT();
  // Rows are keyed by code, so a code may occur only once within a category; repetitions belong in
  // `count`.
  return (
    <Categories headings={CONVERSION_HEADINGS} items={warnings}>
      {(warning) => (
        <Row key={warning.code} details={[<Occurrences key="count" count={warning.count} />]}>
          {translateWarning(translator, warning)}
        </Row>
      )}
    </Categories>
  );
}

interface BarFillPanelProps {
  entries: readonly BarFillEntry[];
  tracks: readonly TrackModel[];
  onJump: (entry: BarFillEntry) => void;
}

/** The voices that are shorter or longer than their bar. */
export function BarFillPanel({ entries, tracks, onJump }: BarFillPanelProps) {
  const translator = useT();
  // Track, bar and voice together identify an entry, as in `0/4/1` for the second voice of the
  // first track's fifth bar. The key doesn't depend on the list position, so a row that disappears
  // leaves the identity of the others alone.
  return entries.map((entry) => (
    <Row
      key={`${entry.trackIndex}/${entry.barIndex}/${entry.voiceIndex}`}
      className={`is-${entry.status}`}
      details={[<small key="delta">{describeDelta(translator, entry)}</small>]}
      onClick={() => onJump(entry)}
    >
      {describeWhere(translator, entry, tracks)}
    </Row>
  ));
}

interface UnsupportedPanelProps {
  items: readonly UnsupportedItem[];
  tracks: readonly TrackModel[];
  onJump: (address: BeatAddress) => void;
}

/** What the score holds and the score view does not draw. */
export function UnsupportedPanel({ items, tracks, onJump }: UnsupportedPanelProps) {
  const translator = useT();
  // Only the first location is used. Its voice is set to 0 for the text alone, which keeps the
  // voice out of the wording: bar index 3 in voice index 1 reads as bar 4, yet the click still
  // jumps to voice index 1. Without a location, `first` is undefined, so the row has neither a
  // place nor a handler.
  return (
    <Categories headings={NOT_DRAWN_HEADINGS} items={items}>
      {({ code, count, locations: [first] }) => (
        <Row
          key={code}
          details={[
            first && (
              <small key="place">{describeWhere(translator, { ...first, voiceIndex: 0 }, tracks)}</small>
            ),
            <Occurrences key="count" count={count} />,
          ]}
          onClick={first && (() => onJump(first))}
        >
          {translator.t(`unsupported.${code}`)}
        </Row>
      )}
    </Categories>
  );
}

interface CategoriesProps<Category extends string, Item> {
  headings: Readonly<Record<Category, MessageKey>>;
  items: readonly Item[];
  children: (item: Item) => ReactNode;
}

/** The items under the headings of their categories, in the order of the headings. */
function Categories<Category extends string, Item extends { readonly category: Category }>({
  headings,
  items,
  children,
}: CategoriesProps<Category, Item>) {
  const { t } = useT();
  // `Object.keys` gives plain strings, so the cast relies on the table holding nothing but
  // categories.
  return (Object.keys(headings) as Category[]).map((category) => {
    // Filtering keeps the incoming order of the items within their category.
    const ofCategory = items.filter((item) => item.category === category);
    // An empty category yields false, which React leaves out; a bare `length` would print a 0.
    return (
      ofCategory.length > 0 && (
        <div key={category}>
          <h4>{t(headings[category])}</h4>
          {ofCategory.map(children)}
        </div>
      )
    );
  });
}

function Occurrences({ count }: { count: number }) {
  const { t } = useT();
  // The row itself already stands for one occurrence, so the number shows from 2 upwards.
  return count > 1 && <small className="num">{t("panel.warnings.occurrences", { count })}</small>;
}

interface RowProps {
  children: string;
  details: ReactNode;
  className?: string;
  /** Makes the row a button. */
  onClick?: (() => void) | undefined;
}

function Row({ children, details, className = "", onClick }: RowProps) {
  const content = (
    <>
      <IconWarning size={12} />
      <span>{children}</span>
      {details}
    </>
  );
  const rowClass = `list-row warn-row ${className}`;
  // Without a handler the row stays a `div`, so it takes no keyboard focus and isn't announced as
  // something to press.
  if (!onClick) return <div className={rowClass}>{content}</div>;
  return (
    <button type="button" className={rowClass} onClick={onClick}>
      {content}
    </button>
  );
}
