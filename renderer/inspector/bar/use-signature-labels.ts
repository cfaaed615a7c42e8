/*
 * Turns the time and key signatures that hold at a bar into display texts. Both are resolved over
 * the whole song first, then picked by index.
 */
import {
  keyTonicName,
  type MasterBarModel,
  resolveKeySignatures,
  resolveTimeSignatures,
} from "@quavrelle/model";
import { useMemo } from "react";
import { useT } from "../../i18n/index.ts";

interface SignatureLabels {
  /** "4/4". */
  timeSignatureLabel: string;
  /** "Em". */
  keyLabel: string;
  /** "E Minor". */
  keyFullName: string;
}

/** The signatures in force at one bar of the song, wherever they were set. */
export function useSignatureLabels(masterBars: readonly MasterBarModel[], barIndex: number): SignatureLabels {
  const { t } = useT();
  // Memoised on the array itself, so moving to another bar only picks another entry.
  const times = useMemo(() => resolveTimeSignatures(masterBars), [masterBars]);
  const keys = useMemo(() => resolveKeySignatures(masterBars), [masterBars]);
  const time = times[barIndex];
  const key = keys[barIndex];
  // An index outside the song has no signatures and gets blank labels instead of throwing.
  if (!time || !key) return { timeSignatureLabel: "", keyLabel: "", keyFullName: "" };
  const note = keyTonicName(key.accidentals, key.mode);
  return {
    timeSignatureLabel: `${time.numerator}/${time.denominator}`,
    keyLabel: key.mode === "minor" ? `${note}m` : note,
    keyFullName: t("music.key.name", { note, mode: t(`music.key.${key.mode}`) }),
  };
}
