/*
 * Shows the tuning, capo and automatic let ring of a track with strings, and the two
 * transpositions of any track. The commands are bound to the track's index, so an edit goes to the
 * track displayed here. The tuning is not edited in its row; the button calls back to open it. The
 * let ring box ignores its new value, as its command is a toggle.
 */
import { InspectorGroup, InspectorRow, ValueButton } from "../../controls/index.ts";
import { setCapo, setTransposition, toggleAutoLetRing } from "../../editing/index.ts";
import { tuningToLabel, useT } from "../../i18n/index.ts";
import { CheckRow, NumberRow } from "../rows.tsx";
import type { TrackRowsProps } from "./track-tab.tsx";

/**
 * hasStrings decides the title of the group as well as whether the tuning, capo and let ring rows
 * appear.
 */
interface PitchRowsProps extends TrackRowsProps {
  hasStrings: boolean;
  onOpenTuning: () => void;
}

/**
 * Both transpositions share these limits, three octaves either way: 3 * 12 = 36 semitones.
 */
const SEMITONES = { min: -36, max: 36, width: 64 };

/** What decides how high the notes sound. */
export function PitchRows({ trackIndex, track, hasStrings, onOpenTuning }: PitchRowsProps) {
  const { t } = useT();
  // The label is made even when no strings are shown, so a track without a tuning passes an empty
  // list.
  const tuning = tuningToLabel(track.tuning ?? []);
  return (
    <>
      <InspectorGroup title={t(hasStrings ? "inspector.group.strings" : "inspector.group.pitch")} />
      {hasStrings && (
        <>
          <InspectorRow label={t("inspector.track.tuning")} wide>
            <ValueButton
              value={tuning}
              mono
              ariaLabel={t("inspector.track.tuningA11y", { value: tuning })}
              onClick={onOpenTuning}
            />
          </InspectorRow>
          <NumberRow
            label="inspector.track.capo"
            width={64}
            min={0}
            max={12}
            value={track.capo ?? 0}
            command={(fret) => setCapo(trackIndex, fret)}
          />
          <CheckRow
            label="inspector.track.autoLetRing"
            hint="inspector.track.autoLetRingLabel"
            checked={track.autoLetRing === true}
            command={() => toggleAutoLetRing(trackIndex)}
          />
        </>
      )}
      <NumberRow
        label="inspector.track.transposition"
        name="inspector.track.transpositionA11y"
        {...SEMITONES}
        value={track.transposition ?? 0}
        command={(semitones) => setTransposition(trackIndex, "transposition", semitones)}
      />
      <NumberRow
        label="inspector.track.displayTransposition"
        name="inspector.track.displayTranspositionA11y"
        {...SEMITONES}
        value={track.displayTransposition ?? 0}
        command={(semitones) => setTransposition(trackIndex, "displayTransposition", semitones)}
      />
    </>
  );
}
