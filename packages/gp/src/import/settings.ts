/*
 * Turns the texts, bars per system, part views and stylesheet of a score into partial song models
 * that the caller spreads into one object. Values that are absent or at their defaults are left
 * out, except for the title, which is always there. Stylesheet entries are read through
 * `SheetReader` by the keys, options and defaults of the style tables. A value it can't use comes
 * back undefined, like a missing one, and so falls out of the result too.
 */
import { compact, isSameValue, type PageText, type SongModel, type WarningCollector } from "@quavrelle/model";
import type { PartConfiguration } from "../archive/configurations.ts";
import type { Stylesheet } from "../archive/stylesheet.ts";
import type { GpifDocument } from "../gpif/document.ts";
import {
  childrenByName,
  flag,
  parseIntSafe,
  parseSystemsLayout,
  unless,
  unlessEmpty,
} from "../gpif/values.ts";
import {
  PAGE_TEXT_ALIGNMENTS,
  PAGE_TEXT_PLACES,
  STYLE_CHOICES,
  STYLE_SWITCHES,
  TRACK_NAME_FORMS,
  TRACK_NAME_MODES,
  TRACK_NAME_POLICIES,
  USUAL_PAGE_TEXTS,
} from "../tables/style.ts";
import { addWarning } from "../warnings.ts";

/** The song's texts and its bars per system. */
export function readScoreMetadata({ score }: Pick<GpifDocument, "score">) {
  const children = score && childrenByName(score);
  // `||` rather than `??`, so an empty element counts as missing: it adds no field, and an empty
  // `Words` still falls back to the shared authors.
  const text = (name: string): string | undefined => children?.text(name) || undefined;
  const authors = text("WordsAndMusic");
  return {
    title: text("Title") ?? "",
    ...compact<Partial<SongModel>>({
      subtitle: text("SubTitle"),
      artist: text("Artist"),
      album: text("Album"),
      words: text("Words") ?? authors,
      music: text("Music") ?? authors,
      copyright: text("Copyright"),
      notices: text("Notices"),
      instructions: text("Instructions"),
      tab: text("Tabber"),
    }),
    ...systemsLayoutOf(
      children?.text("ScoreSystemsDefaultLayout") ?? null,
      children?.text("ScoreSystemsLayout") ?? null,
    ),
  };
}

/** Bars per system that the song and its tracks leave out. */
export const DEFAULT_SYSTEMS_LAYOUT = 3;

/** What a score or a track says of its bars per system, where it isn't the default. */
export function systemsLayoutOf(
  defaultText: string | null,
  layoutText: string | null,
): Pick<SongModel, "defaultSystemsLayout" | "systemsLayout"> {
  // A null text gives 3, which `unless` then drops. A text that doesn't parse gives 4, which
  // differs from the default and is therefore kept.
  const count = defaultText === null ? DEFAULT_SYSTEMS_LAYOUT : parseIntSafe(defaultText, 4);
  const layout = parseSystemsLayout(layoutText);
  return compact<Pick<SongModel, "defaultSystemsLayout" | "systemsLayout">>({
    defaultSystemsLayout: unless(DEFAULT_SYSTEMS_LAYOUT, count),
    systemsLayout: unlessEmpty(layout),
  });
}

/**
 * Which views draw bars of rest as one: that of all tracks, and those of single ones. These go by instruments, of which
 * each has its first staff among the song's tracks.
 */
export function readMultiBarRest(
  configuration: PartConfiguration | null,
  firstStaves: readonly number[],
): Pick<SongModel, "multiTrackMultiBarRest" | "perTrackMultiBarRest"> {
  // The first view is that of all tracks. Without a configuration both parts are empty and neither
  // field is set.
  const [all, ...single] = configuration?.scoreViews ?? [];
  // `index` counts from the view after the first, in step with `firstStaves`. With first staves 0
  // and 2, a multi-rest in the second single view gives track 2. A view without an instrument adds
  // nothing.
  const perTrack = single.flatMap(({ isMultiRest }, index) =>
    isMultiRest ? (firstStaves[index] ?? []) : [],
  );
  return {
    ...(all?.isMultiRest && { multiTrackMultiBarRest: true }),
    ...(perTrack.length > 0 && { perTrackMultiBarRest: perTrack }),
  };
}

/** The song's display settings, those that are not at their defaults. */
export function readStylesheetSettings(
  stylesheet: Stylesheet,
  warnings: WarningCollector,
): Partial<SongModel> {
  const sheet = new SheetReader(stylesheet, warnings);
  // Collected as triples so that one filter at the end can drop what is unread or usual for all
  // the tables alike.
  const values: [field: string, value: unknown, usual: unknown][] = [];
  for (const [field, { default: usual, key, options }] of Object.entries(STYLE_CHOICES)) {
    values.push([field, sheet.choice(key, options), usual]);
  }
  const pageTexts = readPageTexts(sheet);
  // Compared by content here, because the final filter compares by identity and a newly built
  // array would never equal the usual one.
  const hasOwnTexts = pageTexts.length > 0 && !isSameValue(pageTexts, USUAL_PAGE_TEXTS);
  if (hasOwnTexts) values.push(["pageTexts", pageTexts, undefined]);
  for (const [field, { modeKey, showKey }] of Object.entries(TRACK_NAME_POLICIES)) {
    // Only a stored `false` hides the name; a missing switch leaves the decision to the mode. When
    // hidden, the mode isn't read, so a bad one brings no warning.
    const isHidden = sheet.boolean(showKey) === false;
    values.push([field, isHidden ? "hidden" : sheet.choice(modeKey, TRACK_NAME_MODES), "firstSystem"]);
  }
  for (const [field, { default: usual, key, whenOff, whenOn }] of Object.entries(TRACK_NAME_FORMS)) {
    const isOn = sheet.boolean(key);
    // An unread switch has to stay undefined to be filtered out; treating it as off would set
    // `whenOff` for a song that says nothing.
    values.push([field, isOn === undefined ? undefined : isOn ? whenOn : whenOff, usual]);
  }
  for (const [field, { default: usual, key }] of Object.entries(STYLE_SWITCHES)) {
    values.push([field, sheet.boolean(key), usual]);
  }
  return Object.fromEntries(values.filter(([, value, usual]) => value !== undefined && value !== usual));
}

function readPageTexts(sheet: SheetReader): readonly PageText[] {
  return PAGE_TEXT_PLACES.flatMap(({ drawKey, element, key, slot }) => {
    const template = sheet.string(key);
    if (template === undefined) return [];
    // The alignment's key is built from the text's own, as `Footer/PageNumberAlignment` from
    // `Footer/PageNumber`.
    const align = sheet.choice(`${key}Alignment`, PAGE_TEXT_ALIGNMENTS);
    const isHidden = drawKey !== undefined && sheet.boolean(drawKey) === false;
    // An empty text is worth keeping only as the carrier of `hidden`; a place with no stored text
    // was already skipped above.
    if (template === "" && !isHidden) return [];
    return compact<PageText>({
      slot,
      element,
      template,
      align: unless("left", align),
      hidden: flag(isHidden),
    });
  });
}

/** Reads settings of a known type. One that is missing or of another type is undefined, the latter warned of. */
class SheetReader {
  readonly #stylesheet: Stylesheet;
  readonly #warnings: WarningCollector;

  constructor(stylesheet: Stylesheet, warnings: WarningCollector) {
    this.#stylesheet = stylesheet;
    this.#warnings = warnings;
  }

  boolean(key: string): boolean | undefined {
    const value = this.#stylesheet.get(key);
    return typeof value === "boolean" ? value : this.#unexpected(key, "boolean");
  }

  string(key: string): string | undefined {
    const value = this.#stylesheet.get(key);
    return typeof value === "string" ? value : this.#unexpected(key, "string");
  }

  /** The option at the number that is stored. */
  choice<Option extends string>(key: string, options: readonly Option[]): Option | undefined {
    const value = this.#stylesheet.get(key);
    if (typeof value !== "number") return this.#unexpected(key, "number");
    // A number that is no index of the options, such as 3 among three or a negative one, finds
    // nothing and is warned of with the valid range.
    return options[value] ?? this.#unexpected(key, `0-${options.length - 1}`);
  }

  /**
   * Returns undefined on both paths, so the readers can use the call as their result.
   */
  #unexpected(key: string, expected: string): undefined {
    // A key that isn't stored simply means the default, so only a value that is there can be
    // unexpected.
    if (!this.#stylesheet.has(key)) return;
    addWarning(this.#warnings, "stylesheet-value-unexpected", { key, expected });
  }
}
