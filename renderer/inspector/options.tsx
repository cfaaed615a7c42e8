import type { Translator } from "@quavrelle/i18n";
import type { ReactNode } from "react";
import type { SegmentedOption } from "../controls/index.ts";
import { IconDash } from "../icons/index.ts";

export type Translate = Translator["t"];

/** The choice that sets nothing. */
export const noneOption = <T,>(t: Translate, value: T): SegmentedOption<T> =>
  iconOption(value, <IconDash className="is-none" />, t("common.none"));

export const iconOption = <T,>(value: T, icon: ReactNode, text: string): SegmentedOption<T> => ({
  value,
  label: icon,
  title: text,
  ariaLabel: text,
});

/** What stands beside the label of a list: how many entries it has. */
export const listSummary = (t: Translate, { length }: readonly unknown[]): string =>
  length > 0 ? t("inspector.list.count", { count: length }) : t("common.none");

/** The same for the notes of a beat. */
export const noteSummary = (t: Translate, notes: readonly unknown[]): string =>
  notes.length > 0 ? listSummary(t, notes) : t("inspector.empty.notes");
