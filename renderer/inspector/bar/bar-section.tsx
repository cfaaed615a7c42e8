/*
 * Draws the inspector's group for one bar and turns what the user does there into edits. The
 * signatures and the section are only shown: their buttons call back to the parent. Repeats and
 * endings are changed in place, by commands that go to the score store. The commands built here
 * name no bar, and `barIndex` serves the title alone.
 */
import type { EditCommand, MasterBarModel, Section } from "@quavrelle/model";
import { memo } from "react";
import {
  CollapsibleGroup,
  IconToggle,
  InspectorRow,
  NumberField,
  ValueButton,
} from "../../controls/index.ts";
import { scoreStore, setRepeatEnd, toggleRepeatStart } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconRepeatEnd, IconRepeatStart } from "../../icons/index.ts";
import { TextRow } from "../rows.tsx";
import { setEndingsText } from "./endings.ts";
import { TempoChangeList } from "./tempo-change-list.tsx";

interface BarSectionProps {
  barIndex: number;
  masterBar: MasterBarModel;
  /** The signatures in force at the bar. */
  timeSignatureLabel: string;
  /**
   * The button shows this short form; `keyFullName` goes into its accessible label.
   */
  keyLabel: string;
  keyFullName: string;
  /**
   * Shared by the rows of both signatures. `memo` compares props by identity, so a parent that
   * passes a new function each time makes it useless.
   */
  onOpenTimeKey: () => void;
  onOpenSection: () => void;
}

/** What all tracks share at the bar under the cursor: signatures, section, repeats and tempo. */
export const BarSection = memo(function BarSection(props: BarSectionProps) {
  // This hook redraws the section on a change of language even when `memo` finds the props
  // unchanged.
  const { t } = useT();
  const { barIndex, masterBar, timeSignatureLabel, keyLabel, keyFullName } = props;
  const { repeatEnd, section } = masterBar;
  // The text goes before the marker: a section with marker "B" and no text shows "B". A bar
  // without a section shows the word for none.
  const sectionName = nameOf(section) ?? t("common.none");
  // Bars count from zero in the code and from one on the screen, so index 4 is titled 5.
  return (
    <CollapsibleGroup title={t("inspector.bar.title", { number: barIndex + 1 })}>
      <InspectorRow label={t("inspector.bar.timeSignature")}>
        <ValueButton
          value={timeSignatureLabel}
          ariaLabel={t("inspector.bar.timeSignatureA11y", { value: timeSignatureLabel })}
          onClick={props.onOpenTimeKey}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.keySignature")}>
        <ValueButton
          value={keyLabel}
          ariaLabel={t("inspector.bar.keySignatureA11y", { value: keyFullName })}
          onClick={props.onOpenTimeKey}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.section")}>
        <ValueButton
          value={sectionName}
          isEmpty={!section}
          ariaLabel={t("inspector.bar.sectionA11y", { value: sectionName })}
          onClick={props.onOpenSection}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.bar.repeat")}>
        <IconToggle
          label={t("inspector.bar.repeatStart")}
          boxed
          pressed={masterBar.repeatStart === true}
          onToggle={() => scoreStore.apply(toggleRepeatStart())}
        >
          <IconRepeatStart />
        </IconToggle>
        <span className="push" />
        <IconRepeatEnd />
        ×
        <NumberField
          ariaLabel={t("inspector.bar.repeatEndA11y")}
          width={64}
          min={0}
          max={16}
          value={repeatEnd?.count ?? 0}
          onCommit={(count) => scoreStore.apply(setRepeatCount(count))}
        />
      </InspectorRow>
      <TextRow
        label="inspector.bar.alternateEndings"
        placeholder="inspector.bar.alternateEndingsPlaceholder"
        value={masterBar.alternateEndings?.join(",")}
        command={setEndingsText}
      />
      <TempoChangeList masterBar={masterBar} />
    </CollapsibleGroup>
  );
});

/** A section may have a letter alone. */
const nameOf = (section: Section | undefined): string | undefined =>
  section && (section.text || section.marker);

/**
 * Zero in the field stands for no repeat end and becomes null, while 2 goes on as 2. The field's
 * `?? 0` is the way back: a bar without a repeat end shows 0.
 */
const setRepeatCount = (count: number): EditCommand => setRepeatEnd(count > 0 ? count : null);
