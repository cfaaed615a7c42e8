/*
 * Draws the inspector rows that choose how a track's staves are shown: a toggle for each entry of
 * a table, and a number row for the count of staff lines. The rows keep no state of their own.
 * They read the track from the props, and a change goes out as a setStaffDisplay command that
 * carries just the changed field.
 */
import { IconToggle, IconToggleGroup, InspectorGroup, InspectorRow } from "../../controls/index.ts";
import { scoreStore, setStaffDisplay } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconStaffNumbered, IconStaffSlash, IconStaffStandard, IconStaffTab } from "../../icons/index.ts";
import { NumberRow } from "../rows.tsx";
import type { TrackRowsProps } from "./track-tab.tsx";

/**
 * byDefault stands in for a flag that the track doesn't have: without any flags, the standard
 * staff and the tablature count as shown, slash and numbered as hidden. The literal types from "as
 * const" are what lets track[flag] be typed.
 */
const STAVES = [
  {
    flag: "showStandardNotation",
    label: "inspector.track.showStandard",
    Icon: IconStaffStandard,
    byDefault: true,
  },
  { flag: "showTablature", label: "inspector.track.showTab", Icon: IconStaffTab, byDefault: true },
  { flag: "showSlash", label: "inspector.track.showSlash", Icon: IconStaffSlash, byDefault: false },
  { flag: "showNumbered", label: "inspector.track.showNumbered", Icon: IconStaffNumbered, byDefault: false },
] as const;

/** Which staves of the track are drawn. */
export function StaffRows({ trackIndex, track, hasStrings }: TrackRowsProps & { hasStrings: boolean }) {
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.staff")} />
      <InspectorRow label={t("inspector.track.staffDisplay")}>
        <IconToggleGroup ariaLabel={t("inspector.track.staffDisplay")}>
          {STAVES.filter(({ flag }) => hasStrings || flag !== "showTablature").map(
            ({ flag, label, Icon, byDefault }) => {
              // A stored false wins over a default of true, since ?? only replaces null and
              // undefined. With showTablature missing, the toggle is pressed and a click writes
              // false; the next click then writes true.
              const isShown = track[flag] ?? byDefault;
              return (
                <IconToggle
                  key={flag}
                  label={t(label)}
                  pressed={isShown}
                  onToggle={() => scoreStore.apply(setStaffDisplay(trackIndex, { [flag]: !isShown }))}
                >
                  <Icon />
                </IconToggle>
              );
            },
          )}
        </IconToggleGroup>
      </InspectorRow>
      <NumberRow
        label="inspector.track.lineCount"
        name="inspector.track.lineCountA11y"
        width={64}
        min={1}
        max={20}
        value={track.standardNotationLineCount ?? 5}
        command={(standardNotationLineCount) => setStaffDisplay(trackIndex, { standardNotationLineCount })}
      />
    </>
  );
}
