import { type CSSProperties, memo, useMemo } from "react";
import { useStore } from "zustand";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { ledIntensity } from "../lamp.ts";
import { pianoKeyStore } from "../sounding-stores.ts";
import { layoutKeys, type PlacedKey, WHITE_KEY_WIDTH } from "./key-layout.ts";
import type { PianoRange } from "./piano-range.ts";

interface PianoKeysProps {
  readonly range: PianoRange;
  /** MIDI numbers of what is written at the cursor; none while the music plays. */
  readonly setKeys: ReadonlySet<number>;
  readonly isPlaying: boolean;
  /** Keep it the same from one drawing to the next: every key has it. */
  readonly onKeyClick: (midi: number) => void;
}

/** A keyboard: to write on, and to watch while the music plays. */
export function PianoKeys({ range, setKeys, isPlaying, onKeyClick }: PianoKeysProps) {
  const { t } = useT();
  const sounding = useStore(pianoKeyStore, (state) => state.keys);
  const { whites, blacks } = useMemo(() => layoutKeys(range), [range]);
  const velocities = new Map(isPlaying ? sounding.map(({ midi, velocity }) => [midi, velocity]) : []);
  const draw = ({ key, x }: PlacedKey) => {
    const isActive = velocities.has(key.midi);
    return (
      <Key
        key={key.midi}
        {...key}
        x={x}
        isSet={setKeys.has(key.midi)}
        glow={isActive ? ledIntensity(velocities.get(key.midi)) : 0}
        onClick={onKeyClick}
      />
    );
  };
  return (
    <section className="piano" aria-label={t("piano.a11y.board")}>
      <div className="keys" style={{ width: range.whiteCount * WHITE_KEY_WIDTH }}>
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
  readonly isSet: boolean;
  /** 0 while the key is silent. */
  readonly glow: number;
  readonly onClick: (midi: number) => void;
}

const Key = memo(function Key({ midi, name, isBlack, isOctaveStart, x, isSet, glow, onClick }: KeyProps) {
  const classes = ["key", isBlack && "is-black", isSet && "is-set", glow > 0 && "is-active"];
  return (
    <Tooltip label={name}>
      <button
        type="button"
        className={classes.filter(Boolean).join(" ")}
        style={{ left: x, "--led": glow } as CSSProperties}
        aria-pressed={isSet}
        onClick={() => onClick(midi)}
      >
        {isOctaveStart && <span>{name}</span>}
      </button>
    </Tooltip>
  );
});
