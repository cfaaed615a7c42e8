/*
 * Gathers three kinds of findings about the open document: warnings kept from the import, voices
 * that don't fill their bar exactly, and items that the score view doesn't draw. The first and
 * third come ready from stores and pass through `Categories`, which groups them; the second is
 * worked out from the song on render. Each finding ends up as a `Row`, which is a button where
 * there is a place to jump to. `describeDelta` words the differences in length.
 */
import type { UnsupportedCategory, UnsupportedItem } from "@quavrelle/engrave";
import type { MessageKey, Translator } from "@quavrelle/i18n";
import {
  type BarFillEntry,
  barFillDelta,
  type ConversionWarning,
  scanBarFill,
  type TrackModel,
  type VoiceAddress,
  type WarningCategory,
} from "@quavrelle/model";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { jumpToAddress, jumpToBar } from "../actions/index.ts";
import { IconWarning } from "../controls/index.ts";
import { trailingScore } from "../editing/index.ts";
import { durationName, translateWarning, useT, windowStore } from "../state/index.ts";

/** Everything that is wrong with the open document, in up to three lists. */
export function Problems() {
  const { t } = useT();
  const warnings = useStore(trailingScore, (state) => state.importWarnings);
  const unsupported = useStore(windowStore, (state) => state.unsupported);
  const song = useStore(trailingScore, (state) => state.model);
  // Scans the song again on each render, so the list has no state that could fall behind the
  // model.
  const barFill = scanBarFill(song);
  if (warnings.length + barFill.length + unsupported.length === 0) {
    return <p className="panel-note">{t("panel.warnings.empty")}</p>;
  }
  // A section without entries is left out, heading included.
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
          <BarFillPanel entries={barFill} tracks={song.tracks} />
        </section>
      )}
      {unsupported.length > 0 && (
        <section>
          <h3>{t("panel.warnings.unsupported")}</h3>
          <UnsupportedPanel items={unsupported} tracks={song.tracks} />
        </section>
      )}
    </div>
  );
}

/** What the import changed or lost. */
function WarningPanel({ warnings }: { warnings: readonly ConversionWarning[] }) {
  const translator = useT();
  // Rows are keyed by code, so a code may come only once under a heading; repeats are told by
  // `count`. These rows get no `onClick` and stay plain text.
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
}

/** The voices that are shorter or longer than their bar. */
function BarFillPanel({ entries, tracks }: BarFillPanelProps) {
  const translator = useT();
  // The key needs all three indices, as several voices of one bar can be off. The status doubles
  // as a class, so a short voice gets `is-short`.
  return entries.map((entry) => (
    <Row
      key={`${entry.trackIndex}/${entry.barIndex}/${entry.voiceIndex}`}
      className={`is-${entry.status}`}
      details={[<small key="delta">{describeDelta(translator, entry)}</small>]}
      onClick={() => jumpToBar(entry)}
    >
      {describeWhere(translator, entry, tracks)}
    </Row>
  ));
}

interface UnsupportedPanelProps {
  items: readonly UnsupportedItem[];
  tracks: readonly TrackModel[];
}

/** What the score holds and the score view does not draw. */
function UnsupportedPanel({ items, tracks }: UnsupportedPanelProps) {
  const translator = useT();
  // Only the first location is named and jumped to. Where there is none, `first` is undefined, and
  // the row loses both its place and its click. Voice 0 is filled in because `describeWhere` wants
  // a voice and doesn't mention that one.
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
          onClick={first && (() => jumpToAddress(first))}
        >
          {translator.t(`unsupported.${code}`)}
        </Row>
      )}
    </Categories>
  );
}

/**
 * The order of the keys is the order on screen. The type asks for every category, so a new one
 * without a heading doesn't compile.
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

interface CategoriesProps<Category extends string, Item> {
  headings: Readonly<Record<Category, MessageKey>>;
  items: readonly Item[];
  /**
   * Its results land in an array, so the element it returns must carry a key.
   */
  children: (item: Item) => ReactNode;
}

/** The items under the headings of their categories, in the order of the headings. */
function Categories<Category extends string, Item extends { readonly category: Category }>({
  headings,
  items,
  children,
}: CategoriesProps<Category, Item>) {
  const { t } = useT();
  // `Object.keys` is typed as plain strings, hence the cast. It gives such names in the order they
  // were written.
  return (Object.keys(headings) as Category[]).map((category) => {
    const ofCategory = items.filter((item) => item.category === category);
    // A category without items gives `false`, which React draws as nothing.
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

interface RowProps {
  children: string;
  /**
   * Callers pass an array here, which is why its elements have keys.
   */
  details: ReactNode;
  className?: string;
  /** Makes the row a button. */
  onClick?: (() => void) | undefined;
}

/**
 * The empty default keeps the word "undefined" out of the class string.
 */
function Row({ children, details, className = "", onClick }: RowProps) {
  const content = (
    <>
      <IconWarning size={12} />
      <span>{children}</span>
      {details}
    </>
  );
  const rowClass = `list-row warn-row ${className}`;
  // Without a click the same content goes into a `div`, so the keyboard doesn't stop at a row that
  // does nothing.
  if (!onClick) return <div className={rowClass}>{content}</div>;
  return (
    <button type="button" className={rowClass} onClick={onClick}>
      {content}
    </button>
  );
}

function Occurrences({ count }: { count: number }) {
  const { t } = useT();
  // A count of 1 shows nothing; from 2 on the number is given.
  return count > 1 && <small className="num">{t("panel.warnings.occurrences", { count })}</small>;
}

/** The bar of a voice as the user counts it. The first voice goes without saying. */
function describeWhere(
  { t }: Translator,
  { trackIndex, barIndex, voiceIndex }: VoiceAddress,
  tracks: readonly TrackModel[],
): string {
  // Indices start at 0 and the user's count at 1: track 0, bar 4, voice 1 reads as track 1, bar 5,
  // voice 2. An index with no track behind it gives an empty name instead of an error.
  const place = { track: trackIndex + 1, name: tracks[trackIndex]?.name ?? "", bar: barIndex + 1 };
  return voiceIndex > 0
    ? t("panel.barFill.whereVoice", { ...place, voice: voiceIndex + 1 })
    : t("panel.barFill.where", place);
}

/** By how much a voice is too short or too long. */
export function describeDelta(
  translator: Translator,
  { status, deltaTicks }: Pick<BarFillEntry, "status" | "deltaTicks">,
): string {
  // The status already says which way the voice is off, so the sign is dropped: -1440 reads "Short
  // by 1440 ticks".
  const ticks = Math.abs(deltaTicks);
  // The status is part of the message key, so each status needs a message. `count` is the bare
  // number that chooses between "tick" and "ticks", while `ticks` is the text shown: 3840 / 7
  // reads 548.571.
  return translator.t(`panel.barFill.${status}`, {
    count: ticks,
    ticks: translator.format.number(ticks),
    description: describeBarFillDelta(translator, deltaTicks),
  });
}

/** A difference in length as one note value, or in ticks where none fits. */
function describeBarFillDelta(translator: Translator, deltaTicks: number): string {
  const { t, format } = translator;
  // 1440 ticks come back as a quarter with one dot and are named as such; 1000 fit no note value
  // and stay a number of ticks.
  const delta = barFillDelta(deltaTicks);
  return delta.kind === "duration"
    ? t("panel.barFill.delta.duration", { duration: durationName(translator, delta.duration, delta.dots) })
    : t("panel.barFill.delta.ticks", { count: Math.abs(deltaTicks), ticks: format.number(delta.ticks) });
}
