/*
 * Shows the open command dial over the score and closes it when its time or its conditions end.
 * AudioCommandDial keeps the last dial in local state after the store's own has become null, so
 * that Overlay can still play its leaving animation. Overlay measures itself once, asks
 * audioDialPlacement for a spot away from the cursor's system, and hands selection and settings to
 * AudioDialPanel. Beside the rendering, watchAudioDial ticks the store and watches the strings,
 * while useKeysOfDial answers Escape, Tab and presses outside.
 */
import type { Translator } from "@quavrelle/i18n";
import { clamp, isStringsTrack } from "@quavrelle/model";
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { isComposing } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { dialogStore, isDialogOpen, noteName, playbackStore, useT, windowStore } from "../../state/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { captureStore } from "../input-stores.ts";
import { AudioDialPanel } from "./audio-dial-panel.tsx";
import { type AudioDial, audioDialStore, executedCommandLabel, isAudioDialAccepting } from "./dial.ts";
import { isAudioCommandAvailable, selectDialString } from "./run-command.ts";

/** The open dial over the score, and what it says to screen readers. */
export function AudioCommandDial() {
  const translator = useT();
  const dial = useStore(audioDialStore, (state) => state.dial);
  const [shown, setShown] = useState<AudioDial | null>(null);
  // Setting state during render makes React render again at once, so a changed dial is never
  // painted in its old form. A null dial is not copied: `shown` then holds the last one until its
  // animation ends.
  if (dial && dial !== shown) setShown(dial);
  // One that ran a command has already said goodbye.
  if (!dial && shown?.phase.kind === "fired") setShown(null);
  useEffect(watchAudioDial, []);
  // The key is openedAt, which stays the same through every phase and into the duration layer, so
  // the overlay keeps its place and focus there. A new opening has a new key and is mounted and
  // measured afresh.
  return (
    <>
      <p className="visually-hidden" role="status">
        {announcementOf(translator, dial)}
      </p>
      {shown && <Overlay key={shown.openedAt} dial={shown} isLeaving={!dial} onLeft={() => setShown(null)} />}
    </>
  );
}

function announcementOf(translator: Translator, dial: AudioDial | null): string {
  const { t } = translator;
  if (!dial) return "";
  const { phase, heard } = dial;
  // Listening falls through to the opening text, so the growing progress doesn't make screen
  // readers speak again and again.
  if (phase.kind === "unknown" && heard) return t("panel.audioDial.unknown", { note: noteName(heard.midi) });
  if (phase.kind === "fired")
    return t("panel.capture.command", { name: executedCommandLabel(translator, phase.item) });
  return t("panel.audioDial.announceOpen");
}

interface OverlayProps {
  readonly dial: AudioDial;
  readonly isLeaving: boolean;
  readonly onLeft: () => void;
}

const NOW_MS = 100;

function Overlay({ dial, isLeaving, onLeft }: OverlayProps) {
  const score = useStore(scoreStore);
  const { model, selection, inputLength } = score;
  const { commandLayout, commandTrigger } = useStore(audioInputStore);
  const { trackIndex, barIndex, beatIndex } = selection.focus;
  const frame = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<ReturnType<typeof audioDialPlacement>>();
  const [now, setNow] = useState(() => performance.now());
  useEffect(() => {
    const timer = setInterval(() => setNow(performance.now()), NOW_MS);
    return () => clearInterval(timer);
  }, []);
  // An effect event reads the current bar without being a dependency, so the dial is placed once
  // for each opening and doesn't jump when the cursor moves.
  const findPlace = useEffectEvent(() => {
    const score = document.querySelector(".score") ?? document.documentElement;
    const system = windowStore.getState().scoreView?.systemRectForBar(barIndex) ?? null;
    const panel = frame.current!.getBoundingClientRect();
    setPlace(audioDialPlacement(score.getBoundingClientRect(), system, panel));
  });
  // A layout effect runs before the browser paints, so the panel goes from hidden to its place
  // without a flash.
  useLayoutEffect(() => findPlace(), []);
  useKeysOfDial(frame, isAudioDialAccepting(dial) && !isLeaving);

  const track = model.tracks[trackIndex];
  if (!track) return null;
  // A dial whose deadline has passed fades; one that was closed before that gets the other
  // animation.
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
        duration={inputLength.duration}
        dots={inputLength.dots}
        bar={barIndex + 1}
        beat={beatIndex + 1}
        isAvailable={(action) => isAudioCommandAvailable(action, score)}
        onSelect={selectDialString}
        onClose={audioDialStore.close}
      />
    </div>
  );
}

const MARGIN = 24;

type Rect = Pick<DOMRect, "x" | "y" | "width" | "height">;

/**
 * Where the dial stands over the score: in the half that the cursor isn't in, or, where it would cover the cursor's
 * line of music there, too, at the bottom in the corner away from it.
 */
function audioDialPlacement(
  score: Rect,
  system: Rect | null,
  panel: Pick<Rect, "width" | "height">,
): { readonly left: number; readonly top: number } {
  const bottom = score.y + score.height;
  const middle = score.y + score.height / 2;
  // Keeps the top inside the margins. With a score from 0 to 600 and a panel 200 high, the range
  // is 24 to 376. With a panel 580 high the upper limit would be -4, so the inner maximum lifts it
  // to 24 and the top edge stays visible.
  const within = (top: number) =>
    Math.max(
      score.y,
      clamp(top, score.y + MARGIN, Math.max(score.y + MARGIN, bottom - MARGIN - panel.height)),
    );
  const centred = score.x + Math.max(0, (score.width - panel.width) / 2);
  if (!system) return { left: centred, top: within(middle - panel.height / 2) };

  const isUpper = system.y + system.height / 2 < middle;
  // The free strip beside the system. With a score from 0 to 600 and a system from 50 to 150, it
  // runs from 174 to 576; a panel 200 high fits and is centred in the lower half, at 350. The
  // maximum and minimum matter when the system is scrolled partly or wholly out of the score's
  // box.
  const free = isUpper
    ? { from: Math.max(system.y + system.height, score.y) + MARGIN, to: bottom - MARGIN }
    : { from: score.y + MARGIN, to: Math.min(system.y, bottom) - MARGIN };
  if (free.to - free.from >= panel.height) {
    const centre = isUpper ? (middle + bottom) / 2 : (score.y + middle) / 2;
    return { left: centred, top: clamp(centre - panel.height / 2, free.from, free.to - panel.height) };
  }
  const isLeft = system.x + system.width / 2 < score.x + score.width / 2;
  const left = isLeft ? score.x + score.width - MARGIN - panel.width : score.x + MARGIN;
  return { left: Math.max(score.x, left), top: within(bottom - MARGIN - panel.height) };
}

const TICK_MS = 100;

/** Closes the dial when its time is over, and when what was played to open it no longer holds. */
function watchAudioDial(): () => void {
  // The strings at the last check, null while the dial is closed. The first check after opening
  // therefore only records them, and a later difference closes the dial. Closing notifies this
  // check again, which resets the value for the next opening.
  let strings: string | null = null;
  const check = () => {
    const { dial } = audioDialStore.getState();
    const before = strings;
    strings = dial && stringsOfDial();
    if (dial && (strings === null || (before !== null && strings !== before))) audioDialStore.close();
  };
  // Includes audioDialStore itself, so that the strings are recorded as soon as the dial opens.
  const stores = [playbackStore, dialogStore, captureStore, audioInputStore, scoreStore, audioDialStore];
  const ends = stores.map((store) => store.subscribe(check));
  // The dial has no timers of its own: without this tick neither the deadline nor the end of the
  // unknown and fired phases would take effect.
  const timer = setInterval(() => audioDialStore.tick(performance.now()), TICK_MS);
  return () => {
    clearInterval(timer);
    for (const end of ends) end();
  };
}

/** The open strings that the dial listens for, as a text; null while it may not be open. */
function stringsOfDial(): string | null {
  const { isOn, isListening } = captureStore.getState();
  const { model, selection } = scoreStore.getState();
  const { trackIndex } = selection.focus;
  const track = model.tracks[trackIndex];
  const isAllowed =
    isOn &&
    isListening &&
    audioInputStore.getState().isCommandsEnabled &&
    !playbackStore.getState().isPlaying &&
    !isDialogOpen();
  if (!isAllowed || !track || !isStringsTrack(track)) return null;
  // Joining turns nested arrays into one flat text that can be compared by value. The track index
  // is part of it, so going to another track closes the dial even if both are tuned alike, while
  // moving within a track doesn't.
  return String([trackIndex, track.tuning, track.capo, track.transposition]);
}

/**
 * Lets Tab lead into the open dial, and closes it with Escape or a press beside it. What had the focus before the
 * dial has it again afterwards.
 */
function useKeysOfDial(frame: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    const dial = frame.current;
    if (!isActive || !dial) return;
    let before: Element | null = null;
    const hasFocus = () => dial.contains(document.activeElement);
    const answerKey = (event: KeyboardEvent) => {
      if (isComposing(event)) return;
      if (event.key === "Escape") audioDialStore.close();
      else if (event.key === "Tab" && !hasFocus()) {
        // Remembered only when Tab enters from outside. Once a slot has the focus, Tab falls to
        // the branch below and moves on natively.
        before = document.activeElement;
        const slots = [...dial.querySelectorAll<HTMLElement>(".dial-slot")];
        slots.at(event.shiftKey ? -1 : 0)?.focus();
      } else return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    // The press itself isn't stopped, so it still does its usual work where it lands.
    const answerPress = ({ target }: PointerEvent) => {
      if (!dial.contains(target as Node)) audioDialStore.close();
    };
    // Before everything else that listens to keys.
    window.addEventListener("keydown", answerKey, true);
    window.addEventListener("pointerdown", answerPress, true);
    // Runs as soon as the dial has fired or starts to leave. If the focus came in by other means
    // than Tab, there is nothing to return to, and it is just taken off the dial.
    return () => {
      window.removeEventListener("keydown", answerKey, true);
      window.removeEventListener("pointerdown", answerPress, true);
      if (!hasFocus()) return;
      if (before instanceof HTMLElement && before.isConnected) before.focus();
      else (document.activeElement as HTMLElement).blur();
    };
  }, [frame, isActive]);
}
