import { DIRECTIONS, type Direction, type EditCommand, isIntegerInRange } from "@quavrelle/model";
import { masterBarAtFocus, withField } from "../steps/index.ts";
import { changeFocusedMasterBar, setMasterBarField } from "./focused-master-bar.ts";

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

/** The endings as they are stored, ascending and each once; null when one is not a number from 1 to 8. */
export function normalizeAlternateEndings(numbers: readonly number[]): readonly number[] | null {
  if (!numbers.every((number) => isIntegerInRange(number, 1, 8))) return null;
  return [...new Set(numbers)].sort((a, b) => a - b);
}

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

export const toggleDirection =
  (direction: Direction): EditCommand =>
  (state) =>
    changeFocusedMasterBar(state, "command.direction", (masterBar) => {
      const present = masterBar.directions ?? [];
      const directions = DIRECTIONS.filter((entry) => present.includes(entry) !== (entry === direction));
      return withField(masterBar, "directions", directions.length > 0 ? directions : null);
    });
