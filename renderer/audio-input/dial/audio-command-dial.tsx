import type { Translator } from "@quavrelle/i18n";
import { midiNoteName } from "@quavrelle/model";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { AudioDialPanel } from "./audio-dial-panel.tsx";
import { audioDialStore } from "./audio-dial-store.ts";
import { type AudioDial, isAudioDialAccepting } from "./dial-state.ts";
import { executedCommandLabel } from "./labels.ts";
import { audioDialPlacement, type Rect } from "./placement.ts";
import { isAudioCommandAvailable, selectDialString } from "./run-command.ts";
import { useKeysOfDial } from "./use-keys-of-dial.ts";
import { watchAudioDial } from "./watch-audio-dial.ts";

interface AudioCommandDialProps {
  /** Where the score is in the window. */
  readonly getScoreRect: () => Rect | null;
  /** Where the line of music with that bar is; null while it isn't drawn. */
  readonly getSystemRect: (barIndex: number) => Rect | null;
}

/** The open dial over the score, and what it says to screen readers. */
export function AudioCommandDial(props: AudioCommandDialProps) {
  const translator = useT();
  const dial = useStore(audioDialStore, (state) => state.dial);
  const [shown, setShown] = useState<AudioDial | null>(null);
  if (dial && dial !== shown) setShown(dial);
  // One that ran a command has already said goodbye.
  if (!dial && shown?.phase.kind === "fired") setShown(null);
  useEffect(watchAudioDial, []);
  return (
    <>
      <p className="visually-hidden" role="status">
        {announcementOf(translator, dial)}
      </p>
      {shown && (
        <Overlay
          key={shown.openedAt}
          {...props}
          dial={shown}
          isLeaving={!dial}
          onLeft={() => setShown(null)}
        />
      )}
    </>
  );
}

function announcementOf(translator: Translator, dial: AudioDial | null): string {
  const { t } = translator;
  if (!dial) return "";
  const { phase, heard } = dial;
  if (phase.kind === "unknown" && heard)
    return t("panel.audioDial.unknown", { note: midiNoteName(heard.midi) });
  if (phase.kind === "fired")
    return t("panel.capture.command", { name: executedCommandLabel(translator, phase.item) });
  return t("panel.audioDial.announceOpen");
}

interface OverlayProps extends AudioCommandDialProps {
  readonly dial: AudioDial;
  readonly isLeaving: boolean;
  readonly onLeft: () => void;
}

const NOW_MS = 100;

function Overlay({ dial, isLeaving, onLeft, getScoreRect, getSystemRect }: OverlayProps) {
  const { model, selection, ...history } = useStore(scoreStore);
  const { commandLayout, commandTrigger } = useStore(audioInputStore);
  const { inputDuration, inputDots } = useStore(uiSettingsStore);
  const { trackIndex, barIndex, beatIndex } = selection.focus;
  const frame = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<ReturnType<typeof audioDialPlacement>>();
  const [now, setNow] = useState(() => performance.now());
  useEffect(() => {
    const timer = setInterval(() => setNow(performance.now()), NOW_MS);
    return () => clearInterval(timer);
  }, []);
  const findPlace = useEffectEvent(() => {
    const window = document.documentElement.getBoundingClientRect();
    const panel = frame.current!.getBoundingClientRect();
    setPlace(audioDialPlacement(getScoreRect() ?? window, getSystemRect(barIndex), panel));
  });
  useLayoutEffect(() => findPlace(), []);
  useKeysOfDial(frame, isAudioDialAccepting(dial) && !isLeaving);

  const track = model.tracks[trackIndex];
  if (!track) return null;
  const leaving = now >= dial.deadline ? "is-fading" : "is-closing";
  return (
    <div
      ref={frame}
      className={isLeaving ? `audio-dial-place ${leaving}` : "audio-dial-place"}
      // It is measured before it is seen.
      style={place ?? { visibility: "hidden" }}
      onAnimationEnd={isLeaving ? onLeft : undefined}
    >
      <AudioDialPanel
        track={track}
        dial={dial}
        now={now}
        layout={commandLayout}
        trigger={commandTrigger}
        duration={inputDuration}
        dots={inputDots}
        bar={barIndex + 1}
        beat={beatIndex + 1}
        isAvailable={(action) => isAudioCommandAvailable(action, { model, selection, ...history })}
        onSelect={selectDialString}
        onClose={audioDialStore.close}
      />
    </div>
  );
}
