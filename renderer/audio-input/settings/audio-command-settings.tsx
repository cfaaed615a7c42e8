import type { Translator } from "@quavrelle/i18n";
import { isStringsTrack, STANDARD_GUITAR_TUNING, type TrackModel } from "@quavrelle/model";
import { useStore } from "zustand";
import { IconError, IconWarning, Select, Setting, ToggleSwitch } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { noteName, toneName, useT } from "../../state/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { AudioDialPanel, dialItemIcon } from "../dial/audio-dial-panel.tsx";
import { audioCommandLabel, audioCommandTriggerLabel, openAudioDial } from "../dial/dial.ts";
import {
  AUDIO_COMMAND_ACTIONS,
  type AudioCommandAction,
  type AudioCommandTriggerReport,
  audioCommandTriggerReport,
  DEFAULT_AUDIO_COMMAND_LAYOUT,
  DEFAULT_AUDIO_COMMAND_TRIGGER,
  MAX_TRIGGER_FRET,
  sameLayout,
} from "../dial/layout.ts";
import { useFocusedTrack } from "../input-section.tsx";
import { openStringPitch } from "../positions.ts";

/** The note that opens the audio commands, and what each open string then stands for. */
export function AudioCommandSettings() {
  const { t } = useT();
  const isOn = useStore(audioInputStore, (state) => state.isCommandsEnabled);
  const focused = useFocusedTrack();
  const track = focused && isStringsTrack(focused.track) ? focused.track : null;
  return (
    <>
      <h3>{t("dialog.settings.audioCommands")}</h3>
      <Setting
        label={t("dialog.settings.audioCommandsEnabled")}
        hint={t("dialog.settings.audioCommandsHint")}
      >
        <ToggleSwitch
          label={t("dialog.settings.audioCommandsEnabled")}
          checked={isOn}
          onChange={audioInputStore.setCommandsEnabled}
        />
      </Setting>
      {isOn && (
        <>
          <p className="hint input-note">
            {track
              ? t("dialog.settings.audioCommandsReferenceTrack", { track: track.name })
              : t("dialog.settings.audioCommandsReferenceStandard")}
          </p>
          <TriggerSetting track={track ?? STANDARD_GUITAR} />
          <StringSettings track={track ?? STANDARD_GUITAR} />
          <Preview track={track ?? STANDARD_GUITAR} />
          <ResetSetting />
        </>
      )}
    </>
  );
}

/** What pitches are worked out from while no string track is at the cursor. */
const STANDARD_GUITAR: TrackModel = { name: "", midiProgram: 0, tuning: STANDARD_GUITAR_TUNING, bars: [] };

interface TrackProps {
  readonly track: TrackModel;
}

function TriggerSetting({ track }: TrackProps) {
  const translator = useT();
  const { t } = translator;
  const trigger = useStore(audioInputStore, (state) => state.commandTrigger);
  const report = audioCommandTriggerReport(trigger, track);
  const notice = audioCommandTriggerNotice(translator, report);
  const strings = upTo(Math.max(6, track.tuning?.length ?? 0, trigger.string));
  return (
    <Setting
      label={t("dialog.settings.audioCommandsTrigger")}
      below={
        notice && (
          <p
            className="trigger-notice"
            data-error={notice.isError}
            role={notice.isError ? "alert" : "status"}
          >
            {notice.isError ? <IconError /> : <IconWarning />}
            <span>
              {notice.head} {notice.body}
            </span>
          </p>
        )
      }
    >
      <Select
        ariaLabel={t("dialog.settings.audioCommandsTriggerStringA11y")}
        value={trigger.string}
        options={strings.map((string) => ({
          value: string,
          label: t("dialog.settings.audioCommandsStringOption", { string }),
        }))}
        onChange={(string) => audioInputStore.setCommandTrigger({ ...trigger, string })}
      />
      <Select
        ariaLabel={t("dialog.settings.audioCommandsTriggerFretA11y")}
        value={trigger.fret}
        options={upTo(MAX_TRIGGER_FRET, 0).map((fret) => ({
          value: fret,
          label: t("dialog.settings.audioCommandsFretOption", { fret }),
        }))}
        onChange={(fret) => audioInputStore.setCommandTrigger({ ...trigger, fret })}
      />
      =
      <Pitch midi={report.pitch} />
    </Setting>
  );
}

/** What the settings say of a trigger: why it can't work, or what to know about it. */
interface TriggerNotice {
  readonly isError: boolean;
  readonly head: string;
  readonly body?: string;
}

/** Null for a trigger without an issue. */
function audioCommandTriggerNotice(
  { t }: Translator,
  { issues }: AudioCommandTriggerReport,
): TriggerNotice | null {
  // What keeps the dial from opening comes first.
  const [issue] = issues;
  switch (issue?.kind) {
    case "unavailable":
      return { isError: true, head: t("dialog.settings.audioCommandsUnavailable") };
    case "openString":
      return {
        isError: true,
        head: t("dialog.settings.audioCommandsOpenString", { string: issue.string }),
        body: t("dialog.settings.audioCommandsOpenStringDetail"),
      };
    case "sharedPitch": {
      const [lowest, ...others] = issue.positions.toSorted((a, b) => a.fret - b.fret);
      const position = t("dialog.settings.audioCommandsPosition", { ...lowest! });
      const head =
        others.length > 0
          ? t("dialog.settings.audioCommandsSharedMore", { position, count: others.length })
          : t("dialog.settings.audioCommandsShared", { position });
      return { isError: false, head };
    }
    default:
      return null;
  }
}

const upTo = (last: number, first = 1) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

function Pitch({ midi }: { midi: number | null }) {
  if (midi === null) return "—";
  return (
    <span className="pitch">
      <b>{toneName(midi)}</b>
      <small>{noteName(midi).slice(toneName(midi).length)}</small>
    </span>
  );
}

function StringSettings({ track }: TrackProps) {
  const translator = useT();
  const { t } = translator;
  const layout = useStore(audioInputStore, (state) => state.commandLayout);
  const options = [
    { value: null, label: t("common.none") },
    ...AUDIO_COMMAND_ACTIONS.map((action) => ({
      value: action,
      label: audioCommandLabel(translator, action),
      icon: dialItemIcon({ kind: "action", action }, 14),
    })),
  ];
  return (
    <>
      <Setting
        label={t("dialog.settings.audioCommandsPerString")}
        hint={t("dialog.settings.audioCommandsPerStringHint")}
        below={
          <div className="string-actions">
            {upTo(track.tuning?.length ?? 0).map((string) => (
              <div key={string}>
                <span>{t("dialog.settings.audioCommandsStringOption", { string })}</span>
                <Pitch midi={openStringPitch(string, track)} />
                <Select<AudioCommandAction | null>
                  ariaLabel={t("dialog.settings.audioCommandsActionA11y", { string })}
                  value={layout[string - 1] ?? null}
                  options={options}
                  onChange={(action) => audioInputStore.setCommandAction(string, action)}
                />
              </div>
            ))}
          </div>
        }
      />
      <p className="hint input-note">{t("dialog.settings.audioCommandsOptionsNote")}</p>
    </>
  );
}

/** The dial as it would open now. */
function Preview({ track }: TrackProps) {
  const { t } = useT();
  const { commandLayout, commandTrigger } = useStore(audioInputStore);
  const { selection, inputLength } = useStore(scoreStore);
  const { barIndex, beatIndex } = selection.focus;
  const { issues } = audioCommandTriggerReport(commandTrigger, track);
  const isBlocked = issues.some(({ kind }) => kind !== "sharedPitch");
  return (
    <Setting
      label={t("dialog.settings.audioCommandsPreview")}
      hint={t("dialog.settings.audioCommandsPreviewHint")}
      below={
        <div className={isBlocked ? "dial-preview is-blocked" : "dial-preview"}>
          <div aria-hidden="true" inert>
            <AudioDialPanel
              track={track}
              dial={openAudioDial(0)}
              now={0}
              layout={commandLayout}
              trigger={commandTrigger}
              duration={inputLength.duration}
              dots={inputLength.dots}
              bar={barIndex + 1}
              beat={beatIndex + 1}
              isAvailable={() => true}
            />
          </div>
          {isBlocked && <p>{t("dialog.settings.audioCommandsPreviewBlocked")}</p>}
        </div>
      }
    />
  );
}

function ResetSetting() {
  const translator = useT();
  const { t } = translator;
  const { commandLayout, commandTrigger } = useStore(audioInputStore);
  const isRecommended =
    commandTrigger.string === DEFAULT_AUDIO_COMMAND_TRIGGER.string &&
    commandTrigger.fret === DEFAULT_AUDIO_COMMAND_TRIGGER.fret &&
    sameLayout(commandLayout, DEFAULT_AUDIO_COMMAND_LAYOUT);
  const trigger = audioCommandTriggerLabel(translator, DEFAULT_AUDIO_COMMAND_TRIGGER);
  return (
    <p className="commands-reset">
      <button type="button" className="btn" disabled={isRecommended} onClick={audioInputStore.resetCommands}>
        {t("dialog.settings.audioCommandsReset")}
      </button>
      <span className="hint">
        {isRecommended
          ? t("dialog.settings.audioCommandsResetCurrent")
          : t("dialog.settings.audioCommandsResetHint", { trigger })}
      </span>
    </p>
  );
}
