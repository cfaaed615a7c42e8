/*
 * Drags entries with a real pointer in a browser page and checks which moves and clicks
 * `useDragReorder` lets through. Both lists report to the same two spies, which are cleared before
 * each case.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "./testing/controls-testing.tsx";
import { useDragReorder } from "./use-drag-reorder.ts";

const onMove = vi.fn();
const onClick = vi.fn();
beforeEach(() => {
  onMove.mockClear();
  onClick.mockClear();
});

/**
 * Each list calls the hook itself and so gets a group id of its own, which keeps Kick from
 * counting as a target for Bass.
 */
function List({ names }: { names: string[] }) {
  const { dragProps } = useDragReorder(onMove);
  return names.map((name, i) => (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: only the pointer is tested
    <div key={name} style={{ height: 40, width: 200 }} onClick={() => onClick(name)} {...dragProps(i)}>
      <span>{name}</span>
      <button type="button">Mute {name}</button>
    </div>
  ));
}

/**
 * Without `exact`, "Bass" would also match the button "Mute Bass".
 */
const entry = (name: string) => page.getByText(name, { exact: true });

test.each([
  ["onto another entry moves it, and the release clicks nothing", "Bass", "Drums", 5, [1, 2], []],
  ["upwards moves it", "Drums", "Guitar", 5, [2, 0], []],
  ["onto itself is no move", "Bass", "Bass", 30, [], ["Bass"]],
  ["of 3 px is a click", "Bass", "Bass", 8, [], ["Bass"]],
  ["onto an entry of another list is no move", "Bass", "Kick", 5, [], []],
  ["that starts on a control is none", "Mute Bass", "Drums", 5, [], []],
])("a drag %s", async (_, from, to, y, moved, clicked) => {
  show(
    <>
      <List names={["Guitar", "Bass", "Drums"]} />
      <List names={["Kick", "Snare"]} />
    </>,
  );
  await userEvent.dragAndDrop(entry(from), entry(to), {
    sourcePosition: { x: 5, y: 5 },
    targetPosition: { x: 5, y },
  });
  // Flattened, one call `onMove(1, 2)` reads `[1, 2]`; a second call would lengthen the list and
  // fail.
  expect(onMove.mock.calls.flat()).toEqual(moved);
  expect(onClick.mock.calls.flat()).toEqual(clicked);
});
