import type { MessageKey } from "@quavrelle/i18n";
import {
  drumLabel,
  type EditCommand,
  MAX_FRET,
  midiNumberOf,
  type PercussionArticulation,
  resolveDrumLabel,
  TONE_NAMES,
} from "@quavrelle/model";
import { memo } from "react";
import { InspectorRow, NumberField } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useHasFlats } from "../../score/index.ts";
import { noteName, toneName, useT } from "../../state/index.ts";
import type { Translate } from "./rows.tsx";

interface FretRowProps {
  string: number;
  /** Without it there is no note on the string, and nothing to change. */
  fret: number | undefined;
  /** What the field is called. */
  name: MessageKey;
  command: (fret: number) => EditCommand;
}

/** The string of a note, and its fret to change. */
export const FretRow = memo(function FretRow({ string, fret, name, command }: FretRowProps) {
  const { t } = useT();
  return (
    <InspectorRow label={t("inspector.note.stringFret")}>
      <span className="num insp-lead">{t("inspector.note.stringChip", { number: string })}</span>
      <NumberField
        ariaLabel={t(name)}
        width={64}
        min={0}
        max={MAX_FRET}
        value={fret ?? 0}
        format={fret === undefined ? showNothing : undefined}
        disabled={fret === undefined}
        onCommit={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
});

/** A space that is written: when a text comes where none was, the browser puts the window's layers together anew. */
const showNothing = () => "\u00a0";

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
  const hasFlats = useHasFlats();
  return (
    <>
      <span className="num insp-lead">{pitchLabel(octave, tone, hasFlats)}</span>
      <NumberField
        ariaLabel={toneLabel}
        compact={compact}
        hideStepper={compact}
        width={compact ? 40 : 48}
        min={0}
        max={Math.min(11, HIGHEST - octave * 12)}
        format={(value) => toneName(value, hasFlats)}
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

const HIGHEST = 127;

/** The tone that was typed, by its name or its number: "f#", "gb" and "6" are 6. Null for anything else. */
function parseTone(text: string): number | null {
  const trimmed = text.trim().toLowerCase().replace("♯", "#").replace("♭", "b");
  const named = TONE_NAMES.findIndex((name, tone) =>
    [name, toneName(tone, true).replace("♭", "b")].some((each) => each.toLowerCase() === trimmed),
  );
  if (named >= 0) return named;
  return /^\d+$/.test(trimmed) && Number(trimmed) < TONE_NAMES.length ? Number(trimmed) : null;
}

/** Middle C is "C4". */
export const pitchLabel = (octave: number, tone: number, hasFlats: boolean): string =>
  noteName(midiNumberOf({ octave, tone }), hasFlats);

export function articulationLabel(articulation: PercussionArticulation, t: Translate): string {
  const name = resolveDrumLabel(drumLabel(articulation), articulation.outputMidiNumber, t);
  return t("inspector.perc.articulation", { name, id: articulation.id });
}
