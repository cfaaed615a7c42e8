/*
 * Draws WelcomeScreen by itself in a real browser, with mocks in place of its actions, and works
 * it with keys and clicks. screen gives the props a test doesn't care about, and show returns a
 * function that draws the next state over the last. Most checks are about who owns the keyboard:
 * the list of files, the card of unsaved work, or a dialog.
 */
import type { RecentFile } from "@quavrelle/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { keepInput, repeatInput } from "./early-input.ts";
import { WelcomeScreen, type WelcomeScreenProps } from "./start-screen.tsx";

const onOpenRecent = vi.fn();
const onCreateNew = vi.fn();
const onOpenSample = vi.fn();
// The mocks are shared by all tests here, so calls of the last test would otherwise count in the
// next.
beforeEach(() => vi.clearAllMocks());

/**
 * files("a") gives one song with the path /songs/a.gp.
 */
const files = (...titles: string[]): RecentFile[] =>
  titles.map((title) => ({ title, path: `/songs/${title}.gp`, openedAt: "2026-01-01T12:00:00Z" }));

const screen = (props: Partial<WelcomeScreenProps> = {}) => (
  <div className="window">
    <WelcomeScreen
      recentFiles={files("a", "b", "c")}
      onCreateNew={onCreateNew}
      onOpen={vi.fn()}
      onOpenRecent={onOpenRecent}
      onOpenSample={onOpenSample}
      recovery={null}
      telemetryNotice={null}
      isDialogOpen={false}
      isReady
      {...props}
    />
  </div>
);
/**
 * element() throws unless exactly one option is selected, so this also checks that.
 */
const selected = () => page.getByRole("option", { selected: true }).element().getAttribute("aria-label");

// Starting at a, four steps down give b, c, c, c, since the list ends there; one up gives b. Up
// from a stays at a, and with Shift nothing is opened.
test.each([
  ["{ArrowDown}{Enter}", "b"],
  ["{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{Enter}", "b"],
  ["{ArrowUp}{Enter}", "a"],
  ["{Shift>}{ArrowDown}{/Shift}", undefined],
])("the keys %s open %s without a click into the list", async (keys, title) => {
  show(screen());
  // Takes the focus out of the list, so that the keys arrive at the page and not at an element of
  // it.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard(keys);
  expect(onOpenRecent.mock.calls).toEqual(title ? [[`/songs/${title}.gp`]] : []);
});

test("the list has the focus at the start", async () => {
  show(screen());
  await expect.element(page.getByRole("listbox")).toHaveFocus();
});

test("what came before the screen could answer is answered then, in its order and place", async () => {
  const update = show(screen());
  // Measured while the button stands; the click later goes to this point when there is nothing
  // under it.
  const { x, y } = page.getByRole("button", { name: "Lágrima" }).element().getBoundingClientRect();
  update(<div className="window" inert />);
  // Has to start before the keys and the click, which nothing on the page can answer now.
  keepInput();
  await userEvent.keyboard("{ArrowDown}{Enter}{ArrowDown}");
  await userEvent.click(document.body, { position: { x: x + 5, y: y + 5 } });
  update(screen());
  await repeatInput();
  // The first step down and Enter open b; the step after them moves on to c, which is checked
  // last.
  expect(onOpenRecent.mock.calls).toEqual([["/songs/b.gp"]]);
  expect(onOpenSample.mock.calls).toEqual([["lagrima"]]);
  await vi.waitFor(() => expect(selected()).toBe("c"));
});

// The placeholder title counts as no title in other languages too, so the name comes from the path
// without its extension.
test.each(["Untitled Song", "Canción sin título"])("a song “%s” goes by its file's name", (title) => {
  show(screen({ recentFiles: [{ title, openedAt: "", path: "/songs/Low Tide.quavrelle" }] }));
  expect(selected()).toBe("Low Tide");
});

test("keys belong to an open dialog", async () => {
  show(screen({ isDialogOpen: true }));
  expect(document.activeElement).toBe(document.body);
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect(onOpenRecent).not.toHaveBeenCalled();
  expect(selected()).toBe("a");
});

test("when the list gets shorter its last file is selected, and the way up starts there", async () => {
  const update = show(screen());
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect(selected()).toBe("c");
  // c was selected and is gone, so the selection falls back to b. One step up must lead to a, not
  // to b again.
  update(screen({ recentFiles: files("a", "b") }));
  expect(selected()).toBe("b");
  await userEvent.keyboard("{ArrowUp}");
  expect(selected()).toBe("a");
});

test("without files there is no list and no key for it", () => {
  show(screen({ recentFiles: [] }));
  expect(page.getByRole("listbox").query()).toBeNull();
  expect(document.activeElement).toBe(document.body);
});

test("without files Enter restores what a crash left behind, once the keyboard has been quiet", async () => {
  const onRestore = vi.fn();
  const recovery = { entryCount: 1, latestSavedAt: "", onRestore, onDiscard: vi.fn(), onDismiss: vi.fn() };
  show(screen({ recentFiles: [], recovery }));
  // Right after drawing the button must not have the focus yet: an Enter typed before the card was
  // seen would restore.
  expect(document.activeElement).toBe(document.body);
  await expect.element(page.getByRole("button", { name: "Restore" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(onRestore).toHaveBeenCalledOnce();
});

test("it offers presets and samples, and first of all what a crash left behind", async () => {
  const onRestore = vi.fn();
  show(
    screen({
      recovery: {
        entryCount: 2,
        latestSavedAt: "2026-01-01T12:00:00Z",
        onRestore,
        onDiscard: vi.fn(),
        onDismiss: vi.fn(),
      },
      telemetryNotice: { onOpenSettings: vi.fn(), onDismiss: vi.fn() },
    }),
  );
  // Looked up within the status card, so it is that card's button.
  await page.getByRole("status").getByRole("button", { name: "Restore" }).click();
  expect(onRestore).toHaveBeenCalledOnce();
  await page.getByRole("button", { name: "Drop D" }).click();
  expect(onCreateNew).toHaveBeenCalledWith("dropD");
  await page.getByRole("button", { name: /Rosewood Letters/ }).click();
  expect(onOpenSample).toHaveBeenCalledWith("rosewood-letters");
  // The telemetry card is found as a region by its heading, which needs the heading's id on the
  // section.
  await expect.element(page.getByRole("region", { name: /anonymous usage data/ })).toBeVisible();
});
