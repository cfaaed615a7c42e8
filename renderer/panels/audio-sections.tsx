/*
 * Shows the audio input section and, below it, a foldable output section with master volume, voice
 * type and latency. The outer component gathers the two latencies, one from the window store and
 * one from the audio input, and hands them down as props. Everything else the output section reads
 * straight from the stores, and its controls write back through store functions, so nothing is
 * held in component state. The latency line is worked out by a helper on each draw.
 */
import { useStore } from "zustand";
import { AudioInputSection, useInputLatencyMs } from "../audio-input/index.ts";
import {
  IconChevronDown,
  IconChevronRight,
  IconThrumwellMark,
  IconThrumwellWordmark,
  RotaryKnob,
  Select,
  Tooltip,
} from "../controls/index.ts";
import { latencyBreakdown, pedalboardStore, VOICE_TYPES, type VoiceType } from "../sound/index.ts";
import { type LatencyInfo, uiSettingsStore, useT, windowStore } from "../state/index.ts";

/** What stands at the foot of the left panel. */
export function AudioSections() {
  // Null leaves out the latency line below, while the volume and the voice can still be set.
  const latency = useStore(windowStore, (state) => state.latency);
  return (
    <>
      <AudioInputSection />
      <AudioOutputSection latency={latency} inputLatencyMs={useInputLatencyMs()} />
    </>
  );
}

interface AudioOutputSectionProps {
  /** Null while the engine doesn't run. */
  readonly latency: LatencyInfo | null;
  /** Null while no input is open, or when it doesn't say. */
  readonly inputLatencyMs: number | null;
}

/** How loud the engine plays, with which strings, and how late it is heard. */
export function AudioOutputSection({ latency, inputLatencyMs }: AudioOutputSectionProps) {
  const { t } = useT();
  // Kept in the settings store rather than here, so the section stays open or closed when this
  // component goes away and comes back.
  const isOpen = useStore(uiSettingsStore, (state) => state.isAudioOutputOpen);
  // Runs from 0 to 1, as the knob's limits do; the spoken value is a rounded percentage, so 0.756
  // reads as "76%".
  const masterGain = useStore(pedalboardStore, (state) => state.masterGain);
  const voiceType = useStore(pedalboardStore, (state) => state.voiceType);
  // The footer says what is wrong.
  const isFailing = useStore(
    windowStore,
    ({ kernelFault, isSoundOverloaded }) => kernelFault !== null || isSoundOverloaded,
  );
  const title = t("audio.section.title");
  const Chevron = isOpen ? IconChevronDown : IconChevronRight;
  return (
    <section className="audio-section" aria-label={title}>
      <button type="button" aria-expanded={isOpen} onClick={uiSettingsStore.toggleAudioOutput}>
        <Chevron size={12} />
        <span>{title}</span>
        <i className={isFailing ? "lamp is-fault" : "lamp is-on"} />
      </button>
      {isOpen && (
        <div>
          <div className="master">
            <RotaryKnob
              size={40}
              value={masterGain}
              min={0}
              max={1}
              ariaLabel={t("audio.master.a11y")}
              valueText={`${Math.round(masterGain * 100)}%`}
              onChange={pedalboardStore.setMasterGain}
            />
            <span>{t("audio.master.caption")}</span>
          </div>
          <div>
            <Tooltip label="Thrumwell Engine" describeOnly>
              <span className="engine">
                <IconThrumwellMark size={13} />
                <IconThrumwellWordmark height={13} />
              </span>
            </Tooltip>
            <Select
              ariaLabel={t("audio.voice.label")}
              value={voiceType}
              options={VOICE_OPTIONS}
              onChange={pedalboardStore.setVoiceType}
            />
            {latency && <small className="num">{latencyText(latency, inputLatencyMs, t)}</small>}
          </div>
        </div>
      )}
    </section>
  );
}

/** Names, the same in every language. */
const VOICE_TYPE_LABELS: Readonly<Record<VoiceType, string>> = {
  workletKarplus: "Live String",
  karplus: "Studio String",
  subtractive: "Analog Synth",
};

/**
 * Built once when the module loads, which works because the labels hold for every language. It has
 * to stand after VOICE_TYPE_LABELS, since a const can't be read before its own line has run.
 */
const VOICE_OPTIONS = VOICE_TYPES.map((value) => ({ value, label: VOICE_TYPE_LABELS[value] }));

function latencyText(
  { baseLatency, outputLatency, engineLatency }: LatencyInfo,
  inputLatencyMs: number | null,
  t: ReturnType<typeof useT>["t"],
): string {
  // The input latency comes in milliseconds and the other parts in seconds, so 12 becomes 0.012.
  // Null is passed on as null, not as 0, so that an unknown part isn't taken for no delay.
  const { totalSeconds, isComplete } = latencyBreakdown({
    baseSeconds: baseLatency,
    outputSeconds: outputLatency,
    engineSeconds: engineLatency,
    inputSeconds: inputLatencyMs === null ? null : inputLatencyMs / 1000,
  });
  // Rounded after the sum, so the parts' rounding errors don't add up: 0.0234 s gives 23. If a
  // part is unknown the text becomes "≥ 23", as the true figure can't be lower than what is known.
  const milliseconds = Math.round(totalSeconds * 1000);
  return t("audio.latency", { latency: isComplete ? milliseconds : `≥ ${milliseconds}` });
}
