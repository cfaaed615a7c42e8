import type { Translator } from "@quavrelle/i18n";
import {
  type CursorPosition,
  isCollapsed,
  isStringsTrack,
  normalizeRange,
  scanBarFill,
  type TrackModel,
} from "@quavrelle/model";
import { useStore } from "zustand";
import { chooseBottomPanelTab } from "../actions/index.ts";
import { useCaptureStatus } from "../audio-input/index.ts";
import { IconAudioNoteInput, IconThrumwellWordmark, IconWarning, Tooltip } from "../controls/index.ts";
import { beatNumberAt, trailingScore } from "../editing/index.ts";
import { type AudioBufferMode, getEngine, pedalboardStore } from "../sound/index.ts";
import { useT, windowStore } from "../state/index.ts";

/** The footer: where the cursor stands, and what needs attention. */
export function StatusBar() {
  const { t } = useT();
  const warningCount = useStore(trailingScore, (state) => state.importWarnings.length);
  const barFillCount = useStore(trailingScore, (state) => scanBarFill(state.model).length);
  const unsupportedCount = useStore(windowStore, (state) => state.unsupported.length);
  const counts = [
    { key: "panel.status.warnings", count: warningCount },
    { key: "panel.status.barFill", count: barFillCount },
    { key: "panel.status.unsupported", count: unsupportedCount },
  ] as const;
  return (
    <footer className="statusbar">
      <CursorPlace />
      <SelectedRange />
      <span className="push" />
      <Capture />
      {counts.map(
        ({ key, count }) =>
          count > 0 && (
            <button key={key} type="button" onClick={() => chooseBottomPanelTab("warnings")}>
              <IconWarning size={12} />
              {t(key, { count })}
            </button>
          ),
      )}
      <EngineLamp />
    </footer>
  );
}

/** Where the cursor stands. Screen readers are told beside the score. */
function CursorPlace() {
  const translator = useT();
  const focus = useStore(trailingScore, (state) => state.selection.focus);
  const track = useStore(trailingScore, (state) => state.model.tracks[focus.trackIndex]);
  const beat = useStore(trailingScore, (state) => beatNumberAt(state.model, state.selection.focus));
  const place = placeText(translator, track, focus, beat);
  return (
    <span className="place num" title={place} aria-hidden="true">
      {place}
    </span>
  );
}

function placeText(
  { t }: Translator,
  track: TrackModel | undefined,
  focus: CursorPosition,
  beat: number,
): string {
  const place = {
    track: focus.trackIndex + 1,
    name: track?.name ?? "",
    bar: focus.barIndex + 1,
    beat,
  };
  const text =
    track && isStringsTrack(track)
      ? t("panel.status.positionString", { ...place, string: focus.string })
      : t("panel.status.position", place);
  return focus.voiceIndex > 0
    ? `${text} ${t("panel.status.voiceSuffix", { voice: focus.voiceIndex + 1 })}`
    : text;
}

function SelectedRange() {
  const { t } = useT();
  const selection = useStore(trailingScore, (state) => state.selection);
  if (isCollapsed(selection)) return null;
  const range = normalizeRange(selection);
  return (
    <span className="num">
      {t("panel.status.selection", {
        startBar: range.startBarIndex + 1,
        startBeat: range.startBeatIndex + 1,
        endBar: range.endBarIndex + 1,
        endBeat: range.endBeatIndex + 1,
      })}
    </span>
  );
}

/** What entering notes by playing them has to say. */
function Capture() {
  const { t } = useT();
  const status = useCaptureStatus();
  if (!status) return null;
  return (
    <Tooltip label={status.detail} describeOnly>
      <span role="status" className={status.isRejected ? "capture is-rejected" : "capture"}>
        <span role="img" aria-label={t("panel.capture.toggle")}>
          <IconAudioNoteInput size={12} />
        </span>
        {status.text}
      </span>
    </Tooltip>
  );
}

/** What helps a computer that is too slow for the sound. The engine keeps the buffer that it was started with. */
function overloadText(chosen: AudioBufferMode, used: AudioBufferMode) {
  if (chosen === "low") return "panel.status.thrumwellOverloadLow";
  return used === "low" ? "panel.status.thrumwellOverloadNext" : "panel.status.thrumwellOverload";
}

/** Whether the audio engine can make its strings and drums sound, and in time. */
function EngineLamp() {
  const { t } = useT();
  const fault = useStore(windowStore, (state) => state.kernelFault);
  const isOverloaded = useStore(windowStore, (state) => state.isSoundOverloaded);
  const buffer = useStore(pedalboardStore, (state) => state.audioBufferMode);
  const overload = isOverloaded ? t(overloadText(buffer, getEngine().audioBufferMode)) : "";
  const failure = fault === null ? overload : t("panel.status.thrumwellKernelFault", { detail: fault });
  return (
    <Tooltip label={failure}>
      <span className="engine" role="img" aria-label={failure || t("panel.status.thrumwellOn")}>
        <IconThrumwellWordmark height={11} />
        <i className={failure ? "lamp is-fault" : "lamp is-on"} />
      </span>
    </Tooltip>
  );
}
