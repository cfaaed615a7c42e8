/*
 * Lays out the playing marks of one beat as rows in four groups: volume, picking hand, techniques
 * and text. A row takes its value from the beat it is given and hands the new value to a command
 * creator, and the resulting command works on the editing state, not on that beat object. Most
 * creators come straight from the editing module. The ones defined at the end cover values made of
 * several parts, where a row edits one part and the rest has to be kept. Whammy is different: its
 * row shows the type and starts an action instead of editing in place.
 */
import {
  type BeatModel,
  type Dynamics,
  type EditCommand,
  getBeat,
  type StrumDirection,
  type StrumSpeed,
  type WhammyType,
} from "@quavrelle/model";
import { memo } from "react";
import { runAction } from "../../actions/index.ts";
import {
  IconPop,
  IconSlap,
  IconSlashed,
  IconTapping,
  IconToggle,
  IconToggleGroup,
  InspectorGroup,
  InspectorRow,
  ValueButton,
} from "../../controls/index.ts";
import {
  changeBarre,
  changeStrum,
  scoreStore,
  setBarre,
  setBeatText,
  setChordName,
  setCrescendo,
  setDynamics,
  setFade,
  setGolpe,
  setLyrics,
  setOttava,
  setPickStroke,
  setRasgueado,
  setStrum,
  setTremolo,
  setWah,
  togglePop,
  toggleSlap,
  toggleSlashed,
  toggleTap,
} from "../../editing/index.ts";
import { useT } from "../../state/index.ts";
import {
  barreShapeOptions,
  crescendoOptions,
  dynamicsOptions,
  fadeOptions,
  golpeOptions,
  ottavaOptions,
  pickStrokeOptions,
  rasgueadoOptions,
  strumOptions,
  strumSpeedOptions,
  tremoloOptions,
  wahOptions,
} from "./beat-options.tsx";
import { CheckRow, ChoiceRow, NumberRow, SelectRow, SongSection, TextRow, type Translate } from "./rows.tsx";

interface BeatRowsProps {
  beat: BeatModel;
}

interface VolumeRowsProps extends BeatRowsProps {
  /** How loud the beat is written, also where an earlier one says so. */
  dynamics: Dynamics;
}

interface BeatSectionProps extends VolumeRowsProps {
  /** Opens the section whenever it becomes another value than null. */
  wanted: object | null;
}

/** How the selected beats are played. It shows the one under the cursor. */
export function BeatSection({ beat, dynamics, wanted }: BeatSectionProps) {
  const { t } = useT();
  return (
    <SongSection title={t("inspector.beat.title")} wanted={wanted}>
      <VolumeRows beat={beat} dynamics={dynamics} />
      <PickingHandRows beat={beat} />
      <TechniqueRows beat={beat} />
      <TextRows beat={beat} />
    </SongSection>
  );
}

/**
 * The dynamic is a separate prop because it may come from an earlier beat, whereas crescendo and
 * fade are read from the beat itself.
 */
function VolumeRows({ beat, dynamics }: VolumeRowsProps) {
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.volume")} />
      <ChoiceRow
        label="inspector.beat.dynamics"
        wide
        options={dynamicsOptions}
        value={dynamics}
        command={setDynamics}
      />
      <ChoiceRow
        label="inspector.beat.crescendo"
        name="inspector.beat.crescendoA11y"
        options={crescendoOptions}
        value={beat.crescendo}
        command={setCrescendo}
      />
      <ChoiceRow label="inspector.beat.fade" options={fadeOptions} value={beat.fade} command={setFade} />
    </>
  );
}

function PickingHandRows({ beat }: BeatRowsProps) {
  const { t } = useT();
  // The speed row exists only while there is a strum, since `changeStrum` is given the speed alone
  // and no direction to go with it.
  const { strum } = beat;
  return (
    <>
      <InspectorGroup title={t("inspector.group.pickingHand")} />
      <ChoiceRow
        label="inspector.beat.strum"
        options={strumOptions}
        value={strum?.direction}
        command={setStrumDirection}
      />
      {strum && (
        <ChoiceRow
          label="inspector.beat.strumSpeed"
          name="inspector.beat.strumSpeedA11y"
          sub
          options={strumSpeedOptions}
          value={strum.speed}
          command={setStrumSpeed}
        />
      )}
      <ChoiceRow
        label="inspector.beat.picking"
        options={pickStrokeOptions}
        value={beat.pickStroke}
        command={setPickStroke}
      />
      <ChoiceRow
        label="inspector.beat.tremoloShort"
        name="inspector.beat.tremolo"
        options={tremoloOptions}
        value={beat.tremoloPicking}
        command={setTremolo}
      />
      <SelectRow
        label="inspector.beat.rasgueado"
        options={rasgueadoOptions}
        value={beat.rasgueado}
        command={setRasgueado}
      />
      <ChoiceRow label="inspector.beat.golpe" options={golpeOptions} value={beat.golpe} command={setGolpe} />
    </>
  );
}

function TechniqueRows({ beat }: BeatRowsProps) {
  const { t } = useT();
  // Fret and shape are shown only while there is a barre. A barre without a stored shape is shown
  // as "full", which is how one looks just after it has been switched on.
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
      <WhammyRow type={beat.whammy?.type} disabled={beat.isRest === true} />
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
 * `flag` does three jobs: it is the field read from the beat, the React key, and the end of the
 * text key for the label. A new technique therefore needs a beat field and a text of the same
 * name. `as const` keeps the flags as literal types, which lets those lookups be type-checked.
 */
const TECHNIQUES = [
  { flag: "slap", Icon: IconSlap, toggle: toggleSlap },
  { flag: "pop", Icon: IconPop, toggle: togglePop },
  { flag: "tap", Icon: IconTapping, toggle: toggleTap },
  { flag: "slashed", Icon: IconSlashed, toggle: toggleSlashed },
] as const;

interface TechniqueToggleProps {
  technique: (typeof TECHNIQUES)[number];
  isOn: boolean;
}

/**
 * The entries of `TECHNIQUES` keep their identity between renders and `isOn` is a boolean, so
 * `memo` can skip the toggles whose state has not changed when the cursor moves to another beat.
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
  disabled: boolean;
}

/**
 * Gets the type and not the whole whammy object, so `memo` compares two plain values and changes
 * to the rest of the whammy do not render the row again. The button is disabled on a rest.
 */
const WhammyRow = memo(function WhammyRow({ type, disabled }: WhammyRowProps) {
  const { t } = useT();
  const value = type ? whammyTypeLabel(t, type) : t("common.none");
  return (
    <InspectorRow label={t("inspector.beat.whammy")}>
      <ValueButton
        value={value}
        isEmpty={!type}
        ariaLabel={t("inspector.beat.whammyA11y", { value })}
        disabled={disabled}
        onClick={() => runAction("note.whammy")}
      />
    </InspectorRow>
  );
});

const whammyTypeLabel = (t: Translate, type: WhammyType): string => t(`inspector.whammy.${type}`);

/** What is written at the beat under the cursor alone. Requests for a row name its `field`. */
function TextRows({ beat }: BeatRowsProps) {
  // Lyrics are a list of lines, of which the first is shown here; `setFirstLyricsLine` takes care
  // of the others when it changes.
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.text")} />
      <TextRow
        label="inspector.beat.chordName"
        field="chordName"
        placeholder="inspector.beat.chordPlaceholder"
        value={beat.chord?.name}
        command={setChordName}
      />
      <TextRow
        label="inspector.beat.lyrics"
        field="lyrics"
        placeholder="inspector.beat.lyricsPlaceholder"
        value={beat.lyrics?.[0]}
        command={setFirstLyricsLine}
      />
      <TextRow
        label="inspector.beat.text"
        field="text"
        placeholder="inspector.beat.textPlaceholder"
        value={beat.text}
        command={setBeatText}
      />
    </>
  );
}

/*
 * Edits of one half of a value. The other half is that of the beat under the cursor.
 */

/** Whoever rolls a chord takes their time. */
const defaultStrumSpeed = (direction: StrumDirection): StrumSpeed =>
  direction.startsWith("arpeggio") ? "slow" : "fast";

/**
 * Picking a direction keeps the speed already there and uses the default only for a beat without a
 * strum. A "down" strum that is "fast" stays fast when changed to "arpeggioDown", while the same
 * choice on a beat without a strum starts as "slow".
 */
const setStrumDirection =
  (direction: StrumDirection | null): EditCommand =>
  (state) => {
    // Read when the command runs and not when the row renders, so the speed comes from the state
    // being edited. A missing beat or strum leaves it undefined.
    const speed = getBeat(state.model, state.selection.focus)?.strum?.speed;
    // A null direction passes through `&&` unchanged, so `setStrum` gets null and not an object
    // without a direction.
    return setStrum(direction && { direction, speed: speed ?? defaultStrumSpeed(direction) })(state);
  };

/**
 * Names the speed alone, so the direction need not be known here. `setStrumDirection` has to look
 * up the speed itself because `setStrum` takes the whole value.
 */
const setStrumSpeed = (speed: StrumSpeed): EditCommand => changeStrum({ speed });

/**
 * A new barre starts at fret 1 with no shape. Switching it off hands over null, so fret and shape
 * are not remembered for the next time.
 */
const toggleBarre = (on: boolean): EditCommand => setBarre(on ? { fret: 1 } : null);

const setBarreFret = (fret: number): EditCommand => changeBarre({ fret });
const setBarreShape = (shape: "full" | "half"): EditCommand => changeBarre({ shape });

/**
 * `setLyrics` takes the full list of lines, so the later ones have to be passed along or they
 * would be lost: with ["la", "lu"], typing "li" gives ["li", "lu"].
 */
const setFirstLyricsLine =
  (text: string): EditCommand =>
  (state) => {
    // Skips the old first line and keeps the rest. Without a beat or lyrics the rest is empty and
    // the new text becomes the sole line. An empty text still fills the first place, so later
    // lines do not move up.
    const [, ...others] = getBeat(state.model, state.selection.focus)?.lyrics ?? [];
    return setLyrics([text, ...others])(state);
  };
