/*
 * Turns the grouped General MIDI programs into the translated options of one `Select` and passes
 * the chosen number straight on to the caller. The options are built again only when `t` changes.
 */
import { useMemo } from "react";
import { gmFamilyGroups, gmProgramKey, useT } from "../i18n/index.ts";
import { Select } from "./select.tsx";

interface GmProgramSelectProps {
  /** A General MIDI program. */
  value: number;
  onChange: (program: number) => void;
  ariaLabel?: string;
  variant?: "default" | "field";
}

/** One of the 128 General MIDI sounds, by family and name. */
export function GmProgramSelect({ value, onChange, ariaLabel, variant }: GmProgramSelectProps) {
  const { t } = useT();
  const groups = useMemo(
    () =>
      gmFamilyGroups().map(({ labelKey, programs }) => ({
        label: t(labelKey),
        options: programs.map((program) => ({ value: program, label: t(gmProgramKey(program)!) })),
      })),
    [t],
  );
  // `variant` is spread in only when the caller gives one; otherwise `Select` gets no such
  // property at all, not one that is undefined.
  return (
    <Select
      value={value}
      onChange={onChange}
      groups={groups}
      ariaLabel={ariaLabel ?? t("panel.gm.label")}
      placeholder={t("panel.gm.unknown", { program: value })}
      {...(variant && { variant })}
    />
  );
}
