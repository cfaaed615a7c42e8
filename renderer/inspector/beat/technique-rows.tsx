/*
 * Draws the technique rows of a beat: icon toggles, barre, wah, whammy and ottava. Most rows pair
 * a value from `beat` with a command builder, while the toggles apply their command to
 * `scoreStore` themselves. The whammy row edits nothing; it shows the type and calls back to open
 * an editor.
 */
import type { WhammyType } from "@quavrelle/model";
import { memo } from "react";
import {
  IconToggle,
  IconToggleGroup,
  InspectorGroup,
  InspectorRow,
  ValueButton,
} from "../../controls/index.ts";
import {
  scoreStore,
  setOttava,
  setWah,
  togglePop,
  toggleSlap,
  toggleSlashed,
  toggleTap,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconPop, IconSlap, IconSlashed, IconTapping } from "../../icons/index.ts";
import type { Translate } from "../options.tsx";
import { CheckRow, ChoiceRow, NumberRow, SelectRow } from "../rows.tsx";
import { setBarreFret, setBarreShape, toggleBarre } from "./beat-commands.ts";
import { barreShapeOptions, ottavaOptions, wahOptions } from "./beat-options.tsx";
import type { BeatRowsProps } from "./beat-section.tsx";

/**
 * `flag` is both the property read from the beat and the end of the label's message key, so it
 * must match both. `as const` keeps the flags literal, which lets `beat[technique.flag]` be
 * type-checked. Being made once, the entries also stay the same objects for the memoised toggles.
 */
const TECHNIQUES = [
  { flag: "slap", Icon: IconSlap, toggle: toggleSlap },
  { flag: "pop", Icon: IconPop, toggle: togglePop },
  { flag: "tap", Icon: IconTapping, toggle: toggleTap },
  { flag: "slashed", Icon: IconSlashed, toggle: toggleSlashed },
] as const;

interface TechniqueRowsProps extends BeatRowsProps {
  onOpenWhammyEditor: () => void;
}

export function TechniqueRows({ beat, onOpenWhammyEditor }: TechniqueRowsProps) {
  const { t } = useT();
  // Fret and shape rows are drawn only while a barre exists, as their commands yield null without
  // one. A newly switched on barre has fret 1 and no shape, and the shape row then shows "full".
  // The whammy row is left out for rests.
  const { barre } = beat;
  return (
    <>
      <InspectorGroup title={t("inspector.group.techniques")} />
      <InspectorRow label={t("inspector.beat.extended")}>
        <IconToggleGroup ariaLabel={t("inspector.beat.extended")}>
          {TECHNIQUES.map((technique) => (
            <TechniqueToggle
              key={technique.flag}
              technique={technique}
              isOn={beat[technique.flag] === true}
            />
          ))}
        </IconToggleGroup>
      </InspectorRow>
      <CheckRow
        label="inspector.beat.barre"
        hint="inspector.beat.barreTooltip"
        checked={barre !== undefined}
        command={toggleBarre}
      />
      {barre && (
        <>
          <NumberRow
            label="inspector.beat.barreFret"
            name="inspector.beat.barreFretA11y"
            sub
            min={0}
            max={40}
            value={barre.fret}
            command={setBarreFret}
          />
          <ChoiceRow
            label="inspector.beat.barreShape"
            sub
            options={barreShapeOptions}
            value={barre.shape ?? "full"}
            command={setBarreShape}
          />
        </>
      )}
      <ChoiceRow label="inspector.beat.wah" options={wahOptions} value={beat.wah} command={setWah} />
      {!beat.isRest && <WhammyRow type={beat.whammy?.type} onOpen={onOpenWhammyEditor} />}
      <SelectRow
        label="inspector.beat.ottava"
        name="inspector.beat.ottavaA11y"
        options={ottavaOptions}
        value={beat.ottava}
        command={setOttava}
      />
    </>
  );
}

/**
 * The type is the end of the message key, so a new whammy type needs a message of that name.
 */
export const whammyTypeLabel = (t: Translate, type: WhammyType): string => t(`inspector.whammy.${type}`);

interface TechniqueToggleProps {
  technique: (typeof TECHNIQUES)[number];
  isOn: boolean;
}

/**
 * Takes a boolean instead of the beat, so a new beat object with the same flag does not redraw the
 * toggle.
 */
const TechniqueToggle = memo(function TechniqueToggle({ technique, isOn }: TechniqueToggleProps) {
  const { t } = useT();
  const { flag, Icon, toggle } = technique;
  return (
    <IconToggle
      label={t(`inspector.beat.${flag}`)}
      pressed={isOn}
      onToggle={() => scoreStore.apply(toggle())}
    >
      <Icon />
    </IconToggle>
  );
});

interface WhammyRowProps {
  type: WhammyType | undefined;
  /**
   * Must stay the same function between renders, or the memo of the row has no effect.
   */
  onOpen: () => void;
}

const WhammyRow = memo(function WhammyRow({ type, onOpen }: WhammyRowProps) {
  const { t } = useT();
  // No whammy reads as "none", both on the button and in its accessible name.
  const value = type ? whammyTypeLabel(t, type) : t("common.none");
  return (
    <InspectorRow label={t("inspector.beat.whammy")}>
      <ValueButton
        value={value}
        isEmpty={!type}
        ariaLabel={t("inspector.beat.whammyA11y", { value })}
        onClick={onOpen}
      />
    </InspectorRow>
  );
});
