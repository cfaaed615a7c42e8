import {
  type BarModel,
  compact,
  DIRECTIONS,
  type Direction,
  type EditCommand,
  type EditState,
  FERMATA_TYPES,
  type FermataType,
  isIntegerInRange,
  isNumberInRange,
  mapList,
  removeAt,
  replaceAt,
  type SustainPedal,
  type TempoChange,
  updateBar,
  updateTrack,
  voiceAt,
  voiceBeatOffsetTicks,
  withField,
} from "@quavrelle/model";
import { changeFocusedMasterBar, editResult, masterBarAtFocus, setMasterBarField } from "./steps.ts";

/*
 * In which order the bars are played: repeats, their endings, and the directions to jump.
 */

export const toggleRepeatStart = (): EditCommand => (state) =>
  changeFocusedMasterBar(state, "command.repeatStart", (masterBar) =>
    withField(masterBar, "repeatStart", masterBar.repeatStart ? null : true),
  );

/** The passage that ends here is played so many times, 1 to 100; null removes the repeat. */
export const setRepeatEnd = (count: number | null): EditCommand => {
  if (count !== null && !isIntegerInRange(count, 1, 100)) return () => null;
  return setMasterBarField("repeatEnd", count === null ? null : { count }, "command.repeatEnd");
};

export const toggleRepeatEnd = (): EditCommand => (state) =>
  setRepeatEnd(masterBarAtFocus(state)?.masterBar.repeatEnd ? null : 2)(state);

/** On which passes of its repeat the bar is played; null or none at all means on every one. */
export const setAlternateEndings = (numbers: readonly number[] | null): EditCommand => {
  const endings = normalizeAlternateEndings(numbers ?? []);
  if (!endings) return () => null;
  return setMasterBarField(
    "alternateEndings",
    endings.length > 0 ? endings : null,
    "command.alternateEndings",
  );
};

/** The endings as they are stored, ascending and each once; null when one is not a number from 1 to 8. */
function normalizeAlternateEndings(numbers: readonly number[]): readonly number[] | null {
  if (!numbers.every((number) => isIntegerInRange(number, 1, 8))) return null;
  return [...new Set(numbers)].sort((a, b) => a - b);
}

export const toggleDirection =
  (direction: Direction): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.direction", (masterBar) => {
      const present = masterBar.directions ?? [];
      const directions = DIRECTIONS.filter((entry) => present.includes(entry) !== (entry === direction));
      return withField(masterBar, "directions", directions.length > 0 ? directions : null);
    });

/*
 * Fermatas and tempo changes: they stand at a place in the bar.
 */

/** The fermata that all beats share which start together with the one under the cursor. */
export function focusedFermata(state: EditState): FermataType | null {
  const offset = focusedBeatOffset(state);
  const { fermata = [] } = masterBarAtFocus(state)?.masterBar ?? {};
  return fermata.find((entry) => entry.offset === offset)?.type ?? null;
}

/** Gives the beat under the cursor a fermata, for all tracks; null removes it. */
export const setFermata =
  (type: FermataType | null): EditCommand =>
  (state) => {
    const offset = focusedBeatOffset(state);
    if (offset === null || focusedFermata(state) === type) return null;
    return changeFocusedMasterBar(state, "command.fermata", (masterBar) => {
      const others = (masterBar.fermata ?? []).filter((entry) => entry.offset !== offset);
      const fermatas = type ? [...others, { offset, type }].sort((a, b) => a.offset - b.offset) : others;
      return withField(masterBar, "fermata", fermatas.length > 0 ? fermatas : null);
    });
  };

/** The next longer fermata; none after the longest. */
export const cycleFermata = (): EditCommand => (state) => {
  const current = focusedFermata(state);
  const next = FERMATA_TYPES[current ? FERMATA_TYPES.indexOf(current) + 1 : 0];
  return setFermata(next ?? null)(state);
};

/** Where in its bar the beat under the cursor starts, in ticks; null when there is no such voice, and behind its last beat. */
function focusedBeatOffset({ model, selection: { focus } }: EditState): number | null {
  const { beats } = voiceAt(model, focus) ?? {};
  const isThere = beats && (focus.beatIndex === 0 || beats[focus.beatIndex]);
  return isThere ? voiceBeatOffsetTicks(beats, focus.beatIndex) : null;
}

/** A new tempo somewhere in the bar, from 0, its start, to 1, its end. It comes after others at that place. */
export const addTempoChange =
  (bpm: number, position: number): EditCommand =>
  (state) => {
    if (!isNumberInRange(bpm, Number.MIN_VALUE) || !isNumberInRange(position, 0, 1)) return null;
    return changeFocusedMasterBar(state, "command.tempoChange", (masterBar) => ({
      ...masterBar,
      tempoChanges: [...(masterBar.tempoChanges ?? []), { position, bpm }].sort(
        (a, b) => a.position - b.position,
      ),
    }));
  };

/** Lets the tempo glide to the bar's tempo change at the index, or jump there. */
export const toggleTempoChangeLinear =
  (index: number): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.tempoChangeLinear", (masterBar) => {
      const { tempoChanges = [] } = masterBar;
      const change = tempoChanges[index];
      if (!change) return masterBar;
      const toggled = compact<TempoChange>({ ...change, isLinear: change.isLinear ? undefined : true });
      return { ...masterBar, tempoChanges: replaceAt(tempoChanges, index, toggled) };
    });

export const removeTempoChange =
  (index: number): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.removeTempoChange", (masterBar) => {
      const { tempoChanges = [] } = masterBar;
      if (!tempoChanges[index]) return masterBar;
      return withField(
        masterBar,
        "tempoChanges",
        tempoChanges.length > 1 ? removeAt(tempoChanges, index) : null,
      );
    });

/*
 * The sustain pedal of one track, whose marks alternate from bar to bar. At the end they come and go one by one; where
 * others follow, a press and its release do so together.
 */

/**
 * Adds the next mark to the bar, halfway through what is left of it. A release that nothing follows in the bar comes
 * at its end.
 */
export const addSustainPedal =
  (trackIndex: number, barIndex: number): EditCommand =>
  (state) => {
    const bars = state.model.tracks[trackIndex]?.bars ?? [];
    const marks = bars[barIndex]?.sustainPedals ?? [];
    const last = marks.at(-1);
    const start = last ? (last.position + 1) / 2 : 0;
    const type = OTHER[pedalStateAfter(bars.slice(0, barIndex + 1))];
    const isFollowed = bars.slice(barIndex + 1).some((bar) => bar.sustainPedals);
    const added = (isFollowed ? [type, OTHER[type]] : [type]).map(
      (each, index, { length }): SustainPedal => ({
        position: each === "up" && index === length - 1 ? 1 : start,
        type: each,
      }),
    );
    return setSustainPedals(trackIndex, barIndex, [...marks, ...added])(state);
  };

const OTHER = { down: "up", up: "down" } as const;

/** Removes a mark of the bar. Its counterpart may stand in another. */
export const removeSustainPedal =
  (trackIndex: number, barIndex: number, index: number): EditCommand =>
  (state) => {
    const bars = state.model.tracks[trackIndex]?.bars ?? [];
    const mark = bars[barIndex]?.sustainPedals?.[index];
    if (!mark) return null;
    const all = bars.flatMap((bar) => bar.sustainPedals ?? []);
    const place = all.indexOf(mark);
    const counterpart = mark.type === "down" ? all[place + 1] : all[place - 1];
    const removed = mark === all.at(-1) ? [mark] : [mark, counterpart];
    const changed = updateTrack(state.model, trackIndex, (track) =>
      mapList(track, "bars", (bar) => {
        const marks = bar.sustainPedals?.filter((other) => !removed.includes(other));
        return withField(bar, "sustainPedals", marks?.length ? marks : null);
      }),
    );
    return editResult(state, changed, "command.sustainPedals");
  };

/** Replaces the pedal marks of one bar, unless the pedal would then go down or up twice in a row. */
export const setSustainPedals =
  (trackIndex: number, barIndex: number, marks: readonly SustainPedal[]): EditCommand =>
  (state) => {
    const isSound = marks.every(
      ({ position, type }) => (type === "down" || type === "up") && isNumberInRange(position, 0, 1),
    );
    const bars = state.model.tracks[trackIndex]?.bars;
    const sorted = marks
      .map(({ position, type }) => ({ position, type }))
      .sort((a, b) => a.position - b.position);
    if (!isSound || !bars || !isValidSustainSequence(bars, barIndex, sorted)) return null;
    const changed = updateBar(state.model, { trackIndex, barIndex }, (bar) =>
      withField(bar, "sustainPedals", sorted.length > 0 ? sorted : null),
    );
    return editResult(state, changed, "command.sustainPedals");
  };

/** Whether the track's marks alternate, "down" first, with these marks in one of its bars. */
function isValidSustainSequence(
  bars: readonly BarModel[],
  barIndex: number,
  marks: readonly SustainPedal[],
): boolean {
  const all = bars.flatMap((bar, index) => (index === barIndex ? marks : (bar.sustainPedals ?? [])));
  return all.every(({ type }, index) => type === (index % 2 === 0 ? "down" : "up"));
}

/** How the pedal stands after the bars, which it entered as `start`. */
export const pedalStateAfter = (bars: readonly BarModel[], start: PedalState = "up"): PedalState =>
  bars.flatMap((bar) => bar.sustainPedals ?? []).at(-1)?.type ?? start;

type PedalState = SustainPedal["type"];
