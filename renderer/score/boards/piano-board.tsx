import { clamp, isIntegerInRange, keyOf, pitchClass, type TrackModel } from "@quavrelle/model";
import { type CSSProperties, type KeyboardEvent, memo, useMemo, useState } from "react";
import { useStore } from "zustand";
import { classes, comboFromEvent, Tooltip } from "../../controls/index.ts";
import { noteName, pianoKeyStore, playbackStore, useT } from "../../state/index.ts";
import { ledIntensity } from "./drum-board.tsx";
import { keysOf, toggleKey, useBeatNotes, useHasFlats } from "./note-entry.ts";

/** The keyboard of a pitched track, at work on the open song. */
export function PianoBoard({ track }: { track: TrackModel }) {
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const written = useBeatNotes((note) => keyOf(note, track));
  const range = useMemo(() => pianoRange([...HOME_OCTAVES, ...keysOf(track)]), [track]);
  return <PianoKeys range={range} setKeys={written} isPlaying={isPlaying} onKeyClick={toggleKey} />;
}

/**
 * Four octaves around middle C, in sight whatever the track holds: the first notes written with the keys must not
 * move them from under the pointer, nor put lower ones out of reach.
 */
const HOME_OCTAVES = [36, 83];

interface PianoKeysProps {
  readonly range: PianoRange;
  /** MIDI numbers of what is written at the cursor; none while the music plays. */
  readonly setKeys: ReadonlySet<number>;
  readonly isPlaying: boolean;
  /** Keep it the same from one drawing to the next: every key has it. */
  readonly onKeyClick: (midi: number) => void;
}

/** A keyboard: to write on, and to watch while the music plays. One tab stop; up and down go to other keys. */
function PianoKeys({ range, setKeys, isPlaying, onKeyClick }: PianoKeysProps) {
  const { t } = useT();
  const sounding = useStore(pianoKeyStore, (state) => state.keys);
  const { whites, blacks } = useMemo(() => layoutKeys(range), [range]);
  const hasFlats = useHasFlats();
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
        name={noteName(key.midi, hasFlats)}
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
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are buttons, which up and down lead through */}
      <div className="keys" onKeyDown={moveStop} style={{ width: range.whiteCount * WHITE_KEY_WIDTH }}>
        {whites.map(draw)}
        {blacks.map(draw)}
      </div>
    </section>
  );
}

/** By how many semitones a key moves: to the next key or octave. Left and right lead through the score, as from pads. */
const STEPS: Readonly<Record<string, number>> = {
  ArrowDown: -1,
  ArrowUp: 1,
  "Shift+ArrowDown": -12,
  "Shift+ArrowUp": 12,
};
const MIDDLE_C = 60;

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

const WHITE_KEY_WIDTH = 36;
const BLACK_KEY_WIDTH = 22;

interface PlacedKey {
  readonly key: PianoRangeKey;
  readonly x: number;
}

/** White keys side by side; each black key in the middle of the boundary where it falls. */
export function layoutKeys({ keys }: Pick<PianoRange, "keys">): {
  readonly whites: readonly PlacedKey[];
  readonly blacks: readonly PlacedKey[];
} {
  const whites: PlacedKey[] = [];
  const blacks: PlacedKey[] = [];
  for (const key of keys) {
    const x = whites.length * WHITE_KEY_WIDTH;
    if (key.isBlack) blacks.push({ key, x: x - BLACK_KEY_WIDTH / 2 });
    else whites.push({ key, x });
  }
  return { whites, blacks };
}

interface PianoRange {
  readonly lowMidi: number;
  readonly highMidi: number;
  /** From low to high. */
  readonly keys: readonly PianoRangeKey[];
  readonly whiteCount: number;
}

interface PianoRangeKey {
  readonly midi: number;
  readonly isBlack: boolean;
  readonly isOctaveStart: boolean;
}

/** The keyboard that holds every one of the notes, in whole octaves, at least four where MIDI has them. */
export function pianoRange(midiNumbers: Iterable<number>, minimumSpan = MINIMUM_SPAN): PianoRange {
  const midis = [...midiNumbers].filter((midi) => isIntegerInRange(midi, 0, HIGHEST_MIDI));
  let low = midis.length > 0 ? OCTAVE * Math.floor(Math.min(...midis) / OCTAVE) : DEFAULT_LOW;
  let high =
    midis.length > 0 ? OCTAVE * Math.ceil((Math.max(...midis) + 1) / OCTAVE) : DEFAULT_LOW + MINIMUM_SPAN;
  while (high - low < minimumSpan) {
    if (high + OCTAVE <= HIGHEST_MIDI + 1) high += OCTAVE;
    else if (low >= OCTAVE) low -= OCTAVE;
    else break;
  }
  high = Math.min(HIGHEST_MIDI, high);
  const keys = Array.from({ length: high - low + 1 }, (_, index): PianoRangeKey => {
    const midi = low + index;
    return {
      midi,
      isBlack: isBlackKey(midi),
      isOctaveStart: pitchClass(midi) === 0,
    };
  });
  return { lowMidi: low, highMidi: high, keys, whiteCount: keys.filter((key) => !key.isBlack).length };
}

const OCTAVE = 12;
const HIGHEST_MIDI = 127;
const MINIMUM_SPAN = 48;
const DEFAULT_LOW = 36;
const BLACK_KEYS = new Set([1, 3, 6, 8, 10]);

const isBlackKey = (midi: number): boolean => BLACK_KEYS.has(pitchClass(midi));
