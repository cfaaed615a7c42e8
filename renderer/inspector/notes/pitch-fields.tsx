/*
 * Edits a pitch as a tone and an octave, with its label in front. Either field commits the full
 * pair, and the upper limit of each depends on the other, so that octave * 12 + tone stays within
 * 127. In octave 10 the tone ends at 7, as 127 - 120 = 7.
 */
import { TONE_NAMES } from "@quavrelle/model";
import { NumberField } from "../../controls/index.ts";
import { parseTone, pitchLabel } from "./note-texts.ts";

const HIGHEST = 127;

/**
 * The octave here is one above the number shown: middle C comes in as octave 5 and tone 0, and the
 * field displays 4.
 */
interface PitchFieldsProps {
  octave: number;
  tone: number;
  octaveLabel: string;
  toneLabel: string;
  onCommit: (octave: number, tone: number) => void;
  compact?: boolean;
}

/** A key by its tone and octave, up to the highest MIDI note. The octave is that of the name: middle C is in 4. */
export function PitchFields({
  octave,
  tone,
  octaveLabel,
  toneLabel,
  onCommit,
  compact = false,
}: PitchFieldsProps) {
  return (
    <>
      <span className="num insp-lead">{pitchLabel(octave, tone)}</span>
      <NumberField
        ariaLabel={toneLabel}
        compact={compact}
        hideStepper={compact}
        width={compact ? 40 : 48}
        min={0}
        max={Math.min(11, HIGHEST - octave * 12)}
        format={(value) => TONE_NAMES[value] ?? ""}
        parse={parseTone}
        value={tone}
        onCommit={(next) => onCommit(octave, next)}
      />
      <NumberField
        ariaLabel={octaveLabel}
        compact={compact}
        hideStepper={compact}
        width={compact ? 36 : 48}
        min={-1}
        max={Math.min(10, Math.floor((HIGHEST - tone) / 12)) - 1}
        value={octave - 1}
        onCommit={(next) => onCommit(next + 1, tone)}
      />
    </>
  );
}
