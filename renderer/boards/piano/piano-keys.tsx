import { clamp } from "@quavrelle/model";
import { type CSSProperties, type KeyboardEvent, memo, useMemo, useState } from "react";
import { useStore } from "zustand";
import { classes, Tooltip } from "../../controls/index.ts";
import { comboFromEvent } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { ledIntensity } from "../lamp.ts";
import { pianoKeyStore } from "../sounding-stores.ts";
import { layoutKeys, type PlacedKey, WHITE_KEY_WIDTH } from "./key-layout.ts";
import type { PianoRange } from "./piano-range.ts";

/** By how many semitones the arrow keys move: to the next key or octave. */
const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowDown: -12,
  ArrowUp: 12,
};
const MIDDLE_C = 60;

interface PianoKeysProps {
  readonly range: PianoRange;
  /** MIDI numbers of what is written at the cursor; none while the music plays. */
  readonly setKeys: ReadonlySet<number>;
  readonly isPlaying: boolean;
  /** Keep it the same from one drawing to the next: every key has it. */
  readonly onKeyClick: (midi: number) => void;
}

/** A keyboard: to write on, and to watch while the music plays. One tab stop; the arrow keys move. */
export function PianoKeys({ range, setKeys, isPlaying, onKeyClick }: PianoKeysProps) {
  const { t } = useT();
  const sounding = useStore(pianoKeyStore, (state) => state.keys);
  const { whites, blacks } = useMemo(() => layoutKeys(range), [range]);
  const [reached, setReached] = useState(MIDDLE_C);
  const stop = clamp(reached, range.lowMidi, range.highMidi);
  const moveStop = (event: KeyboardEvent<HTMLElement>) => {
    const step = STEPS[comboFromEvent(event.nativeEvent)];
    if (!step) return;
    event.preventDefault();
    const next = clamp(stop + step, range.lowMidi, range.highMidi);
    setReached(next);
    event.currentTarget.querySelector<HTMLElement>(`[data-midi="${next}"]`)?.focus();
  };
  const velocities = new Map(isPlaying ? sounding.map(({ midi, velocity }) => [midi, velocity]) : []);
  const draw = ({ key, x }: PlacedKey) => {
    const isActive = velocities.has(key.midi);
    return (
      <Key
        key={key.midi}
        {...key}
        x={x}
        isStop={key.midi === stop}
        isSet={setKeys.has(key.midi)}
        glow={isActive ? ledIntensity(velocities.get(key.midi)) : 0}
        onClick={onKeyClick}
      />
    );
  };
  return (
    <section className="piano" aria-label={t("piano.a11y.board")}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are buttons, which the arrows lead through */}
      <div className="keys" onKeyDown={moveStop} style={{ width: range.whiteCount * WHITE_KEY_WIDTH }}>
        {whites.map(draw)}
        {blacks.map(draw)}
      </div>
    </section>
  );
}

interface KeyProps {
  readonly midi: number;
  readonly name: string;
  readonly isBlack: boolean;
  readonly isOctaveStart: boolean;
  readonly x: number;
  /** Whether Tab leads to it. */
  readonly isStop: boolean;
  readonly isSet: boolean;
  /** 0 while the key is silent. */
  readonly glow: number;
  readonly onClick: (midi: number) => void;
}

const Key = memo(function Key({
  midi,
  name,
  isBlack,
  isOctaveStart,
  x,
  isStop,
  isSet,
  glow,
  onClick,
}: KeyProps) {
  const className = classes("key", isBlack && "is-black", isSet && "is-set", glow > 0 && "is-active");
  return (
    <Tooltip label={name}>
      <button
        type="button"
        className={className}
        style={{ left: x, "--led": glow } as CSSProperties}
        data-midi={midi}
        tabIndex={isStop ? 0 : -1}
        aria-pressed={isSet}
        onClick={() => onClick(midi)}
      >
        {isOctaveStart && <span>{name}</span>}
      </button>
    </Tooltip>
  );
});
