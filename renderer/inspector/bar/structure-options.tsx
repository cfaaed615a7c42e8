/*
 * Builds the choices for the settings of a bar's structure. Each list is a function of `t`, so its
 * labels are in the language of the moment it is called. Where a setting may be left unset, the
 * choice for that carries null or a word such as "auto" or "default"; whoever uses a list with
 * such a word must turn it back before it reaches an edit.
 */
import {
  BAR_LINE_STYLES,
  type BarLineStyle,
  type BarNumberDisplay,
  CLEFS,
  type Clef,
  type FermataType,
  SIMILE_MARKS,
  type SimileMark,
  type SustainPedal,
} from "@quavrelle/model";
import type { SegmentedOption, SelectOption } from "../../controls/index.ts";
import {
  IconFermata,
  IconFermataLong,
  IconFermataShort,
  IconPedalDown,
  IconPedalUp,
} from "../../icons/index.ts";
import { iconOption, noneOption, type Translate } from "../options.tsx";

type List<Value> = (t: Translate) => readonly SelectOption<Value>[];

/**
 * There is no choice for an unset clef, so the caller has to put a clef in its place to have one
 * selected.
 */
export const clefOptions: List<Clef> = (t) =>
  CLEFS.map((value) => ({ value, label: t(`inspector.clef.${value}`) }));

/**
 * Null is a choice of its own here, so a bar's mark can be absent without a special word.
 */
export const simileOptions: List<SimileMark | null> = (t) => [
  { value: null, label: t("common.none") },
  ...SIMILE_MARKS.map((value) => ({ value, label: t(`inspector.simile.${value}`) })),
];

/** Without a choice of its own the bar goes by the song's setting. */
export const barNumberOptions: List<BarNumberDisplay | "default"> = (t) =>
  (["default", "allBars", "firstOfSystem", "hide"] as const).map((value) => ({
    value,
    label: t(`inspector.barNumber.${value}`),
  }));

/** Left to itself, a bar line follows from the music. */
export const rightBarLineOptions: List<BarLineStyle | "auto"> = (t) => [
  { value: "auto", label: t("inspector.barLine.auto") },
  ...BAR_LINE_STYLES.filter((value) => value !== "lightLight").map((value) => ({
    value,
    label: t(value === "none" ? "common.none" : `inspector.barLine.${value}`),
  })),
];

/** At the right a light double line is the double bar of the Bar menu. */
export const leftBarLineOptions: List<BarLineStyle | "auto"> = (t) => [
  ...rightBarLineOptions(t),
  { value: "lightLight", label: "Light-Light" },
];

/**
 * Null is the value of a beat without a fermata, and selects the first option.
 */
export const fermataOptions = (t: Translate): readonly SegmentedOption<FermataType | null>[] => [
  noneOption(t, null),
  iconOption("short", <IconFermataShort />, t("inspector.fermata.short")),
  iconOption("medium", <IconFermata />, t("inspector.fermata.medium")),
  iconOption("long", <IconFermataLong />, t("inspector.fermata.long")),
];

/**
 * Holds no choice for none, so a pedal mark cannot be cleared by picking from this list.
 */
export const pedalTypeOptions = (t: Translate): readonly SegmentedOption<SustainPedal["type"]>[] => [
  iconOption("down", <IconPedalDown />, t("inspector.pedal.down")),
  iconOption("up", <IconPedalUp />, t("inspector.pedal.up")),
];
