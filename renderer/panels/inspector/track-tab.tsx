/*
 * Draws the inspector's section for one track, from its name and sound down to its staves.
 * TrackTab hands the same index and track to each group of rows and uses the kind of track to
 * decide which groups appear. Values are read from the track, and an edit becomes a command that
 * scoreStore applies, either through the shared rows or directly for the program and the staff
 * toggles. Volume and pan take another path: they go out through moveMix and come back through
 * useWaitingMix until the track has them. That is why they alone stand outside SongEdits, which
 * disables its controls during playback.
 */
import {
  CENTRE_BALANCE,
  instrumentKindOf,
  soundOf,
  type TrackKind,
  type TrackModel,
  UNITY_VOLUME,
} from "@quavrelle/model";
import { memo } from "react";
import { runAction } from "../../actions/index.ts";
import {
  CollapsibleGroup,
  GmProgramSelect,
  IconInfo,
  IconStaffNumbered,
  IconStaffSlash,
  IconStaffStandard,
  IconStaffTab,
  IconToggle,
  IconToggleGroup,
  InspectorGroup,
  InspectorRow,
  NumberField,
  Slider,
  Tooltip,
  ValueButton,
} from "../../controls/index.ts";
import {
  renameTrack,
  scoreStore,
  setCapo,
  setStaffDisplay,
  setTrackProgram,
  setTransposition,
  toggleAutoLetRing,
} from "../../editing/index.ts";
import { trackColor, tuningToLabel, useT } from "../../state/index.ts";
import { moveMix, useWaitingMix } from "../mix.ts";
import { CheckRow, NumberRow, SongEdits, TextRow } from "./rows.tsx";

/**
 * The index counts from 0 and tells the commands which track to change, while the track is only
 * read to show its present values. The two must belong together, or a row would show one track and
 * edit another.
 */
interface TrackRowsProps {
  trackIndex: number;
  track: TrackModel;
}

/**
 * The kind is used by TrackTab alone. The groups below get the rest of the properties, and a
 * hasStrings flag where they need to know about strings.
 */
interface TrackTabProps extends TrackRowsProps {
  kind: TrackKind;
}

/** The track under the cursor. What belongs to its instrument changes on all staves of it. */
export const TrackTab = memo(function TrackTab({ kind, ...rows }: TrackTabProps) {
  const { t } = useT();
  // The pair also stays whole in rows, so that each group can be given it by a single spread.
  const { trackIndex, track } = rows;
  // The edits stand in two SongEdits blocks because a disabled fieldset disables each control
  // inside it. One block around everything would take the mixer rows out of use during playback. A
  // percussion track gets no pitch rows, and its staff rows are drawn as for a track without
  // strings.
  return (
    <CollapsibleGroup title={t("inspector.track.title", { number: trackIndex + 1 })}>
      <SongEdits>
        <TextRow
          label="inspector.track.name"
          value={track.name}
          refused={NAMELESS}
          swatch={trackColor(trackIndex, track.color)}
          command={(name) => renameTrack(trackIndex, name)}
        />
        <SoundRows {...rows} />
      </SongEdits>
      <MixRows {...rows} />
      <SongEdits>
        {kind !== "percussion" && <PitchRows {...rows} hasStrings={kind === "strings"} />}
        <StaffRows {...rows} hasStrings={kind === "strings"} />
      </SongEdits>
    </CollapsibleGroup>
  );
});

/**
 * Kept outside the component, so each render passes the very same object. The const assertion
 * keeps the reason a literal, as a message key has to be, instead of widening it to string.
 */
const NAMELESS = {
  // Trimming makes a name of spaces count as empty: "  " is refused just like "", while " Bass "
  // passes. The trimmed text serves the test only and is not what the command receives.
  test: (name: string) => name.trim() === "",
  reason: "inspector.track.nameMissing",
} as const;

function SoundRows({ trackIndex, track }: TrackRowsProps) {
  const { t } = useT();
  // The number field and the program list share this function and both show track.midiProgram, so
  // a choice in one appears in the other once the command has changed the track. Percussion tracks
  // show neither of them.
  const setProgram = (program: number) => scoreStore.apply(setTrackProgram(trackIndex, program));
  return (
    <>
      <InspectorGroup title={t("inspector.group.sound")} />
      {!track.isPercussion && (
        <InspectorRow label={t("panel.gm.label")} wide>
          <NumberField
            ariaLabel={t("inspector.track.programNumber")}
            width={40}
            hideStepper
            scrub
            min={0}
            max={127}
            value={track.midiProgram}
            onCommit={setProgram}
          />
          <GmProgramSelect variant="field" value={track.midiProgram} onChange={setProgram} />
        </InspectorRow>
      )}
      <InspectorRow label={t("inspector.track.instrument")}>
        <span className="insp-reading">{t(`instrument.${instrumentKindOf(track)}`)}</span>
      </InspectorRow>
      <InspectorRow label={t("inspector.track.sound")}>
        <span className="insp-reading">
          <SoundHint />
          {t(`sound.${soundOf(track)}`)}
          {track.pedalboard && ` · ${t("inspector.track.dedicatedBoard")}`}
        </span>
      </InspectorRow>
    </>
  );
}

/** These can be moved while the song plays, too. */
function MixRows({ trackIndex, track }: TrackRowsProps) {
  const { t } = useT();
  // The later spread wins, so a waiting value covers the one in the track: a track volume of 12
  // with a waiting volume of 5 shows 5, and its balance still comes from the track. Spreading
  // undefined adds nothing, so a track without a waiting entry shows its own values. The defaults
  // step in only where neither has one.
  const { volume = UNITY_VOLUME, balance = CENTRE_BALANCE } = { ...track, ...useWaitingMix()[trackIndex] };
  // The slider is given this function itself, so any second argument of its onChange reaches
  // moveMix as since. The number field wraps the call and passes the value alone.
  const setVolume = (value: number, since?: number) => moveMix(trackIndex, { volume: value }, since);
  const setBalance = (value: number, since?: number) => moveMix(trackIndex, { balance: value }, since);
  return (
    <>
      <InspectorRow label={t("inspector.track.volume")}>
        <Slider
          ariaLabel={t("inspector.track.volume")}
          {...MIXER}
          step={1}
          value={volume}
          onChange={setVolume}
        />
        <NumberField
          ariaLabel={t("inspector.track.volume")}
          width={40}
          hideStepper
          {...MIXER}
          value={volume}
          onCommit={(value) => setVolume(value)}
        />
      </InspectorRow>
      <InspectorRow label={t("inspector.track.pan")}>
        <Slider
          ariaLabel={t("inspector.track.pan")}
          {...MIXER}
          step={1}
          center
          value={balance}
          valueText={balanceLabel(balance)}
          onChange={setBalance}
        />
        <NumberField
          ariaLabel={t("inspector.track.pan")}
          width={40}
          hideStepper
          {...MIXER}
          format={balanceLabel}
          parse={parseBalance}
          value={balance}
          onCommit={(value) => setBalance(value)}
        />
      </InspectorRow>
    </>
  );
}

/** The ends of the mixer's volume and pan. */
const MIXER = { min: 0, max: 16 };

/** "C", or how far to the left or right: "L3", "R8". */
function balanceLabel(balance: number): string {
  // The centre has to be caught first, or it would be labelled "R0".
  if (balance === CENTRE_BALANCE) return "C";
  // The subtraction is turned round on the left so that the distance stays positive and the letter
  // alone tells the side. With a centre of 8, a balance of 5 gives "L3" and 16 gives "R8".
  return balance < CENTRE_BALANCE ? `L${CENTRE_BALANCE - balance}` : `R${balance - CENTRE_BALANCE}`;
}

/** What was typed, in the form of the label or as a plain number. Null for anything else. */
function parseBalance(text: string): number | null {
  // Case and outer spaces don't matter: " l 3 " becomes "L 3" and yields side "L" and digits "3".
  // Without a match the empty list leaves both undefined. A sign or a decimal point prevents a
  // match.
  const [, side, digits] = /^(?:([LR])\s*)?(\d+)$/.exec(text.trim().toUpperCase()) ?? [];
  // "C" has no digits and so fails the pattern; it must be answered before the next line turns
  // missing digits into null.
  if (text.trim().toUpperCase() === "C") return CENTRE_BALANCE;
  if (digits === undefined) return null;
  // The pattern lets only digits through, so this can't become NaN.
  const distance = Number(digits);
  // A number without a letter is a position on the scale, not a distance from the centre. With a
  // centre of 8, "3" gives 3 but "L3" gives 5.
  if (!side) return distance;
  return side === "L" ? CENTRE_BALANCE - distance : CENTRE_BALANCE + distance;
}

/** The sound can only be read, as it follows from the program. */
function SoundHint() {
  const { t } = useT();
  return (
    <Tooltip label={t("inspector.track.soundHint")}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the hint must be within reach of the keyboard */}
      <span className="insp-hint" role="img" tabIndex={0}>
        <IconInfo size={14} />
      </span>
    </Tooltip>
  );
}

/**
 * TrackTab works the flag out from the kind of track, so the pitch and staff rows agree on whether
 * there are strings.
 */
interface StringTrackRowsProps extends TrackRowsProps {
  hasStrings: boolean;
}

/** What decides how high the notes sound. */
function PitchRows({ trackIndex, track, hasStrings }: StringTrackRowsProps) {
  // The tuning button starts an action, whereas the other rows here make commands. The command for
  // letting ring ignores the new state of the checkbox and toggles instead; a track that doesn't
  // set it shows as off.
  const { t } = useT();
  // A missing tuning is labelled as an empty list. The text serves both as the face of the button
  // and inside its spoken name.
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
              onClick={() => runAction("track.tuning")}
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
        hint="inspector.track.transpositionHint"
        {...SEMITONES}
        value={track.transposition ?? 0}
        command={(semitones) => setTransposition(trackIndex, "transposition", semitones)}
      />
      <NumberRow
        label="inspector.track.displayTransposition"
        name="inspector.track.displayTranspositionA11y"
        hint="inspector.track.displayTranspositionHint"
        {...SEMITONES}
        value={track.displayTransposition ?? 0}
        command={(semitones) => setTransposition(trackIndex, "displayTransposition", semitones)}
      />
    </>
  );
}

/**
 * Three octaves either way, shared by both transpositions so that their limits and widths stay
 * equal.
 */
const SEMITONES = { min: -36, max: 36, width: 64 };

/**
 * The order here is the order of the buttons. Each flag is used both to read the track and to name
 * the property that the command sets, so it has to fit both. With no flags set, a track with
 * strings shows standard notation and tablature as pressed.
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
function StaffRows({ trackIndex, track, hasStrings }: StringTrackRowsProps) {
  // Without strings the tablature button is left out altogether. A track that gives no line count
  // shows 5.
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.staff")} />
      <InspectorRow label={t("inspector.track.staffDisplay")}>
        <IconToggleGroup ariaLabel={t("inspector.track.staffDisplay")}>
          {STAVES.filter(({ flag }) => hasStrings || flag !== "showTablature").map(
            ({ flag, label, Icon, byDefault }) => {
              // Only a missing flag takes the default. An explicit false must survive, which it
              // would not with || in place of ??.
              const isShown = track[flag] ?? byDefault;
              // One command serves twice: called with the current state, it tells by an empty
              // result that the button must rest, and on a click it is what gets applied.
              const toggle = setStaffDisplay(trackIndex, { [flag]: !isShown });
              return (
                <IconToggle
                  key={flag}
                  label={t(label)}
                  pressed={isShown}
                  // The last staff stays: nobody could read what they write.
                  disabled={!toggle(scoreStore.getState())}
                  onToggle={() => scoreStore.apply(toggle)}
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
