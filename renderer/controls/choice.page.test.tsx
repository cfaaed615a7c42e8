/*
 * Checks in a real browser how the choosing controls answer to keys and clicks, and what they
 * report to their caller. Nearly every test records its calls in one shared mock. Where a control
 * has to see its own choice come back, it is rendered through `Held`, which passes a value and a
 * setter to its render function; elsewhere the value stays as given, which plays a caller that
 * ignores the change. Focus and closing may come late, so they are mostly polled before the next
 * key is sent.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Checkbox, PanelTabs, SegmentedControl } from "./buttons.tsx";
import { CollapsibleGroup } from "./inspector-layout.tsx";
import { GmProgramSelect, Select, type SelectProps } from "./select.tsx";
import { show } from "./testing/controls-testing.tsx";
import { Held } from "./testing/held.tsx";

const onChange = vi.fn();
// Several tests compare the full list of calls, so calls left over from an earlier test would
// break them.
beforeEach(() => onChange.mockClear());

/**
 * Each value equals its index, so `programs[from]` finds the option of a value. Cello, number 4,
 * is the disabled one and also the last.
 */
const programs = ["Piano", "Guitar", "Violin", "Viola", "Cello"].map((label, value) => ({
  value,
  label,
  disabled: label === "Cello",
}));
/**
 * `props` is spread last, so a test can replace anything set here, the options included.
 */
const select = (from: number, props: Partial<SelectProps<number>> = {}) => (
  <Held from={from} onSet={onChange}>
    {(value, set) => (
      <Select
        ariaLabel="Program"
        options={programs}
        placeholder="Choose"
        value={value}
        onChange={set}
        {...props}
      />
    )}
  </Held>
);
/**
 * A locator looks its element up at each use, so it can be made before anything is rendered.
 */
const trigger = page.getByRole("button", { name: "Program" });
/**
 * The open list moves real focus to its options, so the focused element tells which one is
 * highlighted.
 */
const highlighted = () => document.activeElement?.textContent;

describe("select", () => {
  test("typing on the closed list chooses at once", async () => {
    show(select(0));
    // Focused by hand, since a click would open the list.
    (trigger.element() as HTMLElement).focus();
    // This fits both Violin and Viola; seen from Piano, Violin comes first.
    await userEvent.keyboard("viol");
    await expect.element(trigger).toHaveTextContent("Violin");
    expect(page.getByRole("listbox").query()).toBeNull();
  });

  test("an arrow key opens the list at the chosen option, and Escape gives the focus back", async () => {
    show(select(2));
    await userEvent.tab();
    await userEvent.keyboard("{ArrowDown}");
    await expect.poll(highlighted).toBe("Violin");
    await userEvent.keyboard("{Escape}");
    await expect.element(trigger).toHaveFocus();
  });

  // `from` is the chosen value at the start and `chosen` lists every reported value. From Viola
  // (3) the way down passes Cello (4) and comes round to Piano (0). Typing "c" finds only the
  // disabled Cello, so the highlight stays on Piano and Enter reports 0, although that was chosen
  // already.
  test.each([
    ["Enter chooses the highlighted option", 0, "{ArrowDown}{Enter}", [1]],
    ["Space does too", 0, "{ArrowDown} ", [1]],
    ["the way down skips what is disabled, and comes round", 3, "{ArrowDown}{Enter}", [0]],
    ["typing only moves", 0, "g", []],
    ["typing never reaches a disabled option", 0, "c{Enter}", [0]],
  ])("open list: %s", async (_, from, keys, chosen) => {
    show(select(from));
    await trigger.click();
    // Wait until focus is in the list: keys sent earlier would still go to the trigger.
    await expect.poll(highlighted).toBe(programs[from]!.label);
    await userEvent.keyboard(keys);
    expect(onChange.mock.calls.flat()).toEqual(chosen);
  });

  test("without a match it shows the placeholder and highlights nothing", async () => {
    show(select(99));
    await expect.element(trigger).toHaveTextContent("Choose");
    await trigger.click();
    // With no option to highlight, the list itself takes the focus, so keys still arrive there.
    await expect.element(page.getByRole("listbox")).toHaveFocus();
    expect(document.querySelector('[role=option][tabindex="0"]')).toBeNull();
  });

  test("keys stay in it, so that no digit edits the score", async () => {
    const seen: string[] = [];
    // Listens on the window while events bubble, so it hears just the keys that nothing below has
    // stopped.
    const listener = (event: KeyboardEvent) => void seen.push(event.key);
    window.addEventListener("keydown", listener);
    onTestFinished(() => window.removeEventListener("keydown", listener));
    show(select(0));
    await trigger.click();
    await expect.poll(highlighted).toBe("Piano");
    await userEvent.keyboard("5{ArrowDown}{Escape}");
    // By now Escape has closed the list, so this digit tests the closed trigger, as the 5 tested
    // the open list.
    await userEvent.keyboard("7");
    expect(seen).toEqual([]);
    expect(page.getByRole("listbox").query()).toBeNull();
  });

  test.each([
    ["closed", []],
    ["open", ["{ArrowDown}"]],
  ])("a key with Ctrl is for the program, also from a list that is %s", async (_, keys) => {
    // Cancelling the event keeps the browser from answering Ctrl+S itself.
    const seen = vi.fn((event: KeyboardEvent) => event.preventDefault());
    window.addEventListener("keydown", seen);
    onTestFinished(() => window.removeEventListener("keydown", seen));
    show(select(1));
    await userEvent.tab();
    for (const key of keys) await userEvent.keyboard(key);
    // Forgets the keys that led here, so that only the Ctrl chord counts.
    seen.mockClear();
    await userEvent.keyboard("{Control>}s{/Control}");
    expect(seen.mock.calls.map(([event]) => event.key)).toContain("s");
    await expect.poll(() => page.getByRole("listbox").query()).toBeNull();
  });

  test.each(["blur", "shell:menu"])("the list closes on %s: the user looks elsewhere", async (type) => {
    show(select(1));
    await trigger.click();
    await expect.element(page.getByRole("listbox")).toBeVisible();
    window.dispatchEvent(new Event(type));
    await expect.poll(() => page.getByRole("listbox").query()).toBeNull();
  });

  test("near the bottom the list opens upwards and is never lower than 160 px", async () => {
    const many = Array.from({ length: 60 }, (_, value) => ({ value, label: `Program ${value}` }));
    // The trigger sits 4 px above the window's lower edge, and 60 options need far more room than
    // that.
    show(<div style={{ position: "fixed", bottom: 4 }}>{select(0, { options: many })}</div>);
    await trigger.click();
    await expect.element(page.getByRole("listbox")).toBeVisible();
    const list = page.getByRole("listbox").element().getBoundingClientRect();
    expect(list.bottom).toBeLessThanOrEqual(trigger.element().getBoundingClientRect().top);
    expect(list.height).toBeGreaterThanOrEqual(160);
  });
});

// Traced by index: from "c", (2 + 1 + 3) % 3 = 0 gives "a"; from "a", (0 - 1 + 3) % 3 = 2 gives
// "c". With none chosen the first button holds the tab stop, so Down goes from 0 to 1, "b".
test.each([
  ["the next one, round the end", "c", "{ArrowRight}", "a"],
  ["the one before, round the start", "a", "{ArrowUp}", "c"],
  ["from the first when none is chosen", "", "{ArrowDown}", "b"],
])("segmented control: arrows choose %s", async (_, from, key, chosen) => {
  const options = ["a", "b", "c"].map((value) => ({ value, label: value }));
  show(<SegmentedControl ariaLabel="Letter" options={options} value={from} onChange={onChange} />);
  await userEvent.tab();
  await userEvent.keyboard(key);
  expect(onChange).toHaveBeenCalledExactlyOnceWith(chosen);
  // Focus moves although the value never changes here: the key handler focuses the button itself.
  await expect.element(page.getByRole("radio", { name: chosen })).toHaveFocus();
});

test("a tab shows its count, but no zero", async () => {
  const tabs = [
    { id: "a", label: "Bars", badge: 0 },
    { id: "b", label: "Warnings", badge: 2 },
  ];
  show(<PanelTabs tabs={tabs} value="a" onChange={onChange} />);
  expect(
    page
      .getByRole("tab")
      .elements()
      .map((tab) => tab.textContent),
  ).toEqual(["Bars", "Warnings2"]);
});

test("Left and Right switch the tabs of a panel", async () => {
  const tabs = ["Selection", "Track", "Song"].map((label) => ({ id: label, label }));
  show(
    <Held from="Selection" onSet={onChange}>
      {(value, set) => <PanelTabs tabs={tabs} value={value} onChange={set} />}
    </Held>,
  );
  await userEvent.tab();
  await userEvent.keyboard("{ArrowRight}{ArrowLeft}{ArrowLeft}");
  // The last step wraps round from the first tab: (0 - 1 + 3) % 3 = 2, "Song".
  expect(onChange.mock.calls.flat()).toEqual(["Track", "Selection", "Song"]);
  await expect.element(page.getByRole("tab", { name: "Song", selected: true })).toHaveFocus();
});

test("tabs stay where they are, whichever is open", async () => {
  const tabs = ["Pistas", "Historial de edición"].map((label) => ({ id: label, label }));
  // Renders with the given tab open and measures at once, so the two calls below compare two
  // renderings of the same row.
  const widths = (open: string) => {
    render(
      <div style={{ width: 247 }}>
        <PanelTabs tabs={tabs} value={open} onChange={onChange} />
      </div>,
    );
    return page
      .getByRole("tab")
      .elements()
      .map((tab) => tab.getBoundingClientRect().width);
  };
  const render = show(null);
  expect(widths("Pistas")).toEqual(widths("Historial de edición"));
});

test("all General MIDI sounds can be chosen by name; a number that is none is shown as such", async () => {
  // General MIDI programs run from 0 to 127, so 200 has no name.
  const render = show(<GmProgramSelect value={200} onChange={onChange} />);
  const sound = page.getByRole("button", { name: "Sound (GM)" });
  await expect.element(sound).toHaveTextContent("Unknown (200)");
  render(<GmProgramSelect value={24} onChange={onChange} />);
  await sound.click();
  await page.getByRole("option", { name: "Overdriven Guitar" }).click();
  // Programs count from 0, which makes Overdriven Guitar 29, not 30.
  expect(onChange.mock.calls).toEqual([[29]]);
});

test("a check box that is partly on switches on, and stays so when the caller refuses", async () => {
  const box = page.getByRole("checkbox", { name: "Barre" });
  // Nothing updates `checked` after the click, so the box has to return to its mixed state by
  // itself.
  const showNext = show(<Checkbox ariaLabel="Barre" checked="mixed" onChange={onChange} />);
  await box.click();
  expect(onChange.mock.calls).toEqual([[true]]);
  await expect.element(box).toBePartiallyChecked();
  showNext(<Checkbox ariaLabel="Barre" checked onChange={onChange} />);
  await expect.element(box).toBeChecked();
  await box.click();
  expect(onChange).toHaveBeenLastCalledWith(false);
});

test("a closed group opens each time that someone wants to see what is in it", async () => {
  const group = (wanted: object | null) => (
    <CollapsibleGroup title="Beat" wanted={wanted}>
      Lyrics
    </CollapsibleGroup>
  );
  const lyrics = page.getByText("Lyrics");
  const title = page.getByRole("button", { name: "Beat" });
  const showNext = show(group(null));
  // Each round closes the group by hand and then passes a new request object. Going back to null
  // must not close it again.
  for (const request of [{ seq: 1 }, { seq: 2 }]) {
    await title.click();
    await expect.element(lyrics).not.toBeVisible();
    showNext(group(request));
    await expect.element(lyrics).toBeVisible();
    showNext(group(null));
    await expect.element(lyrics).toBeVisible();
  }
});
