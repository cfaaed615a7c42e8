/*
 * Runs what floats over the page, namely tooltips, an add popover, menus and a note value picker,
 * in a real browser, with real pointer moves, focus and layout. Tests put elements on the page
 * with `show`, and the function it returns renders the same place again with something else. Picks
 * and closings are written to one shared mock, so a test can compare their order as well as their
 * number. Because that mock outlives a test, it is emptied before the next one. Locators are
 * looked up at each use, which lets them be declared before anything is shown.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ContextMenu } from "./context-menu.tsx";
import { NumberField } from "./fields.tsx";
import { AddPopover } from "./inspector-layout.tsx";
import { DropdownMenu, type MenuItem } from "./menus.tsx";
import { NoteValueControl, Select } from "./select.tsx";
import { show } from "./testing/controls-testing.tsx";
import { Tooltip } from "./tooltip.tsx";

const picked = vi.fn();
/**
 * Closing goes into `picked` as well, so that one list tells which came first: "b", "close" for
 * the drop-down menu, but "close", "Insert" for the context menu.
 */
const onClose = vi.fn(() => picked("close"));
beforeEach(() => {
  // `mockClear` forgets the calls but keeps the implementation, without which `onClose` would no
  // longer write "close" into `picked`.
  picked.mockClear();
  onClose.mockClear();
});

/**
 * Collects the keys that bubble up to the window; one whose propagation is stopped on the way is
 * missing from the list. The array is filled later, so compare it after typing. Call this within a
 * running test, since `onTestFinished` takes the listener off again.
 */
function keysThatReachTheScore(): string[] {
  const keys: string[] = [];
  const listener = (event: KeyboardEvent) => void keys.push(event.key);
  window.addEventListener("keydown", listener);
  onTestFinished(() => window.removeEventListener("keydown", listener));
  return keys;
}

describe("tooltip", () => {
  const hint = page.getByRole("tooltip");
  // The props are spread last and so replace the label or add to it. The padding leaves room above
  // the button, where the tooltip is expected to stand.
  const pill = (props: object = {}) => (
    <div style={{ padding: 60 }}>
      <Tooltip label="Bend" delay={0} {...props}>
        <button type="button">♪</button>
      </Tooltip>
    </div>
  );

  // The last column is the `aria-label` expected on the button; null means that the attribute is
  // absent, not empty.
  test.each([
    ["names a button that has no name", {}, "Bend"],
    ["leaves a button that shows its name", { describeOnly: true }, null],
    ["names nothing without a label", { label: "" }, null],
  ])("%s", (_, props, name) => {
    show(pill(props));
    expect(page.getByRole("button").element().getAttribute("aria-label")).toBe(name);
  });

  test("goes with the element that it stands beside", async () => {
    const change = show(pill());
    await page.getByRole("button").hover();
    await expect.element(hint).toBeVisible();
    // The div and the Tooltip keep their type and position, so React keeps them mounted and only
    // swaps the button for a span. The check below doesn't wait: the tooltip has to be gone once
    // the change is rendered.
    change(
      <div>
        <Tooltip label="Bend" delay={0}>
          <span>♪</span>
        </Tooltip>
      </div>,
    );
    expect(hint.query()).toBeNull();
  });

  test("shows on hover above the child, and below it where there is no room", async () => {
    show(pill({ keys: "B" }));
    await page.getByRole("button").hover();
    await expect.element(hint).toHaveTextContent("BendB");
    const child = page.getByRole("button").element().getBoundingClientRect();
    // With a precision of 0 the gap of 6 pixels may be off by less than half a pixel.
    expect(hint.element().getBoundingClientRect().bottom).toBeCloseTo(child.top - 6, 0);
    await userEvent.keyboard("x");
    await expect.element(hint).not.toBeInTheDocument();

    // Taking the children out of the pill drops its padding, which puts the button at the very top
    // of the window. The first pill is still on the page, hence `nth(1)` below.
    show(<div style={{ position: "fixed", top: 0, right: 40 }}>{pill({ label: "Top" }).props.children}</div>);
    await page.getByRole("button").nth(1).hover();
    await expect.element(hint).toBeVisible();
    expect(hint.element().getBoundingClientRect().top).toBeGreaterThan(20);
  });

  test("shows when the keyboard brings the focus, and not when the window gets it back", async () => {
    show(pill());
    await userEvent.tab();
    await expect.element(hint).toBeVisible();
    const button = page.getByRole("button").element();
    // React listens to `focusout` and `focusin` for blur and focus. Sending them by hand leaves
    // the button as the active element throughout, as when the window loses the focus and gets it
    // back.
    button.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
    await expect.element(hint).not.toBeInTheDocument();
    button.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
    // A check for absence would pass at once, so this gives a late tooltip time to appear.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(hint.query()).toBeNull();
  });

  test("outlives a slip of the pointer off the edge", async () => {
    show(pill());
    const button = page.getByRole("button").element();
    const pointer = (type: string) => button.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    // Neither event is cancelable, so `dispatchEvent` returns true and `&&` merely runs the two in
    // turn.
    const come = () => pointer("pointerover") && pointer("pointermove");
    come();
    await expect.element(hint).toBeVisible();
    const shown = hint.element();
    pointer("pointerout");
    come();
    await new Promise((resolve) => setTimeout(resolve, 150));
    // The same element, not just an equal one: closing and opening again would also end with a
    // visible tooltip, but with a new node.
    expect(hint.query()).toBe(shown);
    pointer("pointerout");
    await expect.element(hint).not.toBeInTheDocument();
  });

  test("waits for a pointer that rests where a menu has closed", async () => {
    const withMenu = (isOpen: boolean) => (
      <>
        {pill()}
        {isOpen && <div role="menu" style={{ position: "fixed", inset: 0 }} />}
      </>
    );
    const showNext = show(withMenu(true));
    const button = page.getByRole("button").element();
    const { x, y } = button.getBoundingClientRect();
    // The menu starts at the window's corner, so a position within it equals window coordinates,
    // and the pointer rests 2 pixels inside the button that lies underneath.
    await page.getByRole("menu").hover({ position: { x: x + 2, y: y + 2 } });
    showNext(withMenu(false));
    // The browser updates `:hover` without any pointer movement, some time after the menu is gone.
    // Only from then on does a missing tooltip prove anything. The hover that follows moves the
    // pointer for real.
    await expect.poll(() => button.matches(":hover")).toBe(true);
    expect(hint.query()).toBeNull();
    await page.getByRole("button").hover();
    await expect.element(hint).toBeVisible();
  });

  test("leaves a button that is disabled under the pointer", async () => {
    const button = (disabled: boolean) => (
      <div style={{ padding: 60 }}>
        <Tooltip label="Undo" delay={0}>
          <button type="button" disabled={disabled}>
            ♪
          </button>
        </Tooltip>
      </div>
    );
    const showNext = show(button(false));
    await page.getByRole("button").hover();
    await expect.element(hint).toBeVisible();
    showNext(button(true));
    await userEvent.hover(document.body, { position: { x: 300, y: 300 } });
    await expect.element(hint).not.toBeInTheDocument();
  });

  test("an empty label never shows", async () => {
    show(pill({ label: "" }));
    await page.getByRole("button").hover();
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(hint.query()).toBeNull();
  });
});

test("an add popover keeps digits to itself, and Escape closes one layer at a time", async () => {
  const keys = keysThatReachTheScore();
  show(
    <AddPopover label="Add tempo">
      {() => (
        <>
          <NumberField ariaLabel="Tempo" min={10} max={400} value={120} onCommit={picked} />
          <Select ariaLabel="Ramp" options={[{ value: 0, label: "None" }]} value={0} onChange={picked} />
        </>
      )}
    </AddPopover>,
  );
  await page.getByRole("button", { name: "Add tempo" }).click();
  await expect.element(page.getByRole("spinbutton")).toHaveFocus();
  await userEvent.keyboard("12");
  // Compared before any Escape is pressed, so this covers the digits only.
  expect(keys).toEqual([]);

  // Leaving the number field commits or drops its draft, so no typing is left for a later Escape
  // to take back.
  await page.getByRole("button", { name: "Ramp" }).click();
  await expect.element(page.getByRole("option")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  await expect.element(page.getByRole("dialog", { name: "Add tempo" })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(page.getByRole("button", { name: "Add tempo" })).toHaveFocus();
});

/**
 * The label serves as the key, too, so labels must differ within one menu. What `more` holds wins
 * over the defaults.
 */
const item = (label: string, more: Partial<MenuItem> = {}): MenuItem => ({
  key: label,
  label,
  onSelect: () => picked(label),
  ...more,
});
/**
 * Without `exact`, "a" would match any name that contains the letter. An entry with the role
 * `menuitemcheckbox` isn't found by this.
 */
const row = (name: string) => page.getByRole("menuitem", { name, exact: true });

describe("drop-down menu", () => {
  const menu = (items: MenuItem[]) => (
    <div className="dropdown-anchor" style={{ width: 80 }}>
      Track
      <DropdownMenu ariaLabel="Track" items={items} onClose={onClose} />
    </div>
  );

  test.each([
    ["the checked entry", [item("a"), item("b", { active: true })], "b"],
    [
      "the first enabled one when the checked one is disabled",
      [
        item("a", { disabled: true }),
        item("line", { divider: true }),
        item("b"),
        item("c", { active: true, disabled: true }),
      ],
      "b",
    ],
  ])("opens on %s", async (_, items, focused) => {
    show(menu(items));
    // Polled, as the focus may arrive after the menu is rendered.
    await expect.poll(() => document.activeElement?.textContent).toBe(focused);
  });

  test("goes round, picks first and closes then", async () => {
    show(menu([item("a"), item("b")]));
    await expect.element(row("a")).toHaveFocus();
    await userEvent.keyboard("{ArrowUp}{Enter}");
    // ArrowUp on the first entry wraps to the last, "b". `flat` turns the calls [["b"], ["close"]]
    // into one list.
    expect(picked.mock.calls.flat()).toEqual(["b", "close"]);
  });

  test("closes on a press outside", async () => {
    show(menu([item("a")]));
    await expect.element(row("a")).toHaveFocus();
    await userEvent.click(document.body, { position: { x: 600, y: 300 } });
    expect(onClose).toHaveBeenCalledOnce();
  });
});

test("a context menu leaves no focus behind that was not there before", async () => {
  const menu = (isOpen: boolean) => (
    <>
      <button type="button">Add Track</button>
      {isOpen && <ContextMenu x={20} y={20} ariaLabel="Edit" items={[]} onClose={onClose} />}
    </>
  );
  const change = show(menu(false));
  const button = page.getByRole("button", { name: "Add Track" }).element() as HTMLElement;
  button.focus();
  for (const isFocused of [true, false]) {
    // The first round ends with the focus back on the button, so it has to be taken away for the
    // second, which then expects the body.
    if (!isFocused) button.blur();
    change(menu(true));
    await expect.element(page.getByRole("menu")).toHaveFocus();
    change(menu(false));
    // A fixed wait instead of a poll: the body may be active for a moment before a focus wrongly
    // returns, and a poll would stop there.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(document.activeElement).toBe(isFocused ? button : document.body);
  }
});

describe("context menu", () => {
  const items = [
    item("Cut"),
    item("Slides", { children: [item("Shift"), item("Legato")] }),
    item("Bar", { children: [item("Insert")] }),
  ];
  const menu = (y = 20) => <ContextMenu x={40} y={y} items={items} ariaLabel="Score" onClose={onClose} />;

  test("near the bottom it opens upwards", async () => {
    show(menu(window.innerHeight - 10));
    await expect.element(page.getByRole("menu")).toBeVisible();
    expect(page.getByRole("menu").element().getBoundingClientRect().bottom).toBeLessThan(window.innerHeight);
  });

  test("by keyboard: into a submenu, back by ArrowLeft, out by Escape one level at a time", async () => {
    const keys = keysThatReachTheScore();
    show(menu());
    await expect.element(page.getByRole("menu")).toHaveFocus();
    // The focus starts on the menu itself, so the first ArrowDown leads to "Cut" and the second to
    // "Slides".
    await userEvent.keyboard("{ArrowDown}{ArrowDown}{ArrowRight}");
    await expect.element(row("Shift")).toHaveFocus();
    await userEvent.keyboard("{ArrowLeft}");
    await expect.element(row("Shift")).not.toBeInTheDocument();
    await expect.element(row("Slides")).toHaveFocus();
    await userEvent.keyboard("{ArrowRight}");
    await expect.element(row("Shift")).toHaveFocus();
    // The digit is there for the last check: it must not get to the window from within a submenu,
    // and neither may the arrows or both Escapes.
    await userEvent.keyboard("5{Escape}");
    await expect.element(row("Shift")).not.toBeInTheDocument();
    expect(onClose).not.toHaveBeenCalled();
    await userEvent.keyboard("{Escape}");
    expect(onClose).toHaveBeenCalledOnce();
    expect(keys).toEqual([]);
  });

  test("by pointer: one submenu at a time; a pick closes everything before it acts", async () => {
    show(menu());
    await row("Slides").hover();
    await expect.element(row("Legato")).toBeVisible();
    await row("Bar").hover();
    await expect.element(row("Insert")).toBeVisible();
    await expect.element(row("Legato")).not.toBeInTheDocument();
    await row("Insert").click();
    expect(picked.mock.calls.flat()).toEqual(["close", "Insert"]);
  });
});

test("an unknown note value shows a quarter, and no entry as chosen", async () => {
  show(<NoteValueControl value="breve" onChange={picked} />);
  await expect.element(page.getByRole("button")).toHaveTextContent("Quarter Note");
  await page.getByRole("button").click();
  // With nothing chosen the focus starts on the first entry, so a single ArrowDown below reaches
  // "half".
  await expect.element(row("Whole Note")).toHaveFocus();
  expect(page.getByRole("menuitemcheckbox").query()).toBeNull();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect(picked).toHaveBeenCalledExactlyOnceWith("half");
});
