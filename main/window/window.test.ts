/*
 * Tests how files are picked from arguments, how window bounds are read and fitted, how pages are
 * served and how links are guarded. The bounds tests hand in the displays as plain rectangles, the
 * page test works on real files in a temporary folder, and the link test raises events on a fake
 * window.
 */
import { mkdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createFakeShell, FakeWindow, temporaryFolder } from "../test/fake-shell.ts";
import { isBoundsVisible, loadWindowBounds, parseWindowBounds, parseWindowSizeOverride } from "./bounds.ts";
import { guardLinks, openablePathsFromArgv } from "./document-window.ts";
import { createPageFiles } from "./page-files.ts";

test("documents among the arguments, in order and once", () => {
  // `-d.gp` has a fitting ending but starts like an option. `b.GPX` matches without regard to case
  // and keeps its spelling.
  expect(openablePathsFromArgv(["a.gp", "-x", "b.GPX", "a.gp", "c.txt", "-d.gp"])).toEqual(["a.gp", "b.GPX"]);
});

// A bad position costs only itself: `y: "2"` is dropped and the rest stays. A bad size costs the
// whole record: a width of 1023 gives null, where 1024 passes.
test.each([
  [
    { width: 1024, height: 700 },
    { width: 1024, height: 700, isMaximized: false },
  ],
  [
    { x: 1, y: "2", width: 1500, height: 900, isMaximized: true },
    { x: 1, width: 1500, height: 900, isMaximized: true },
  ],
  [{ width: 1023, height: 700 }, null],
  [{ width: "1280", height: 840 }, null],
  [[1280, 840], null],
])("stored bounds %j", (stored, bounds) => {
  expect(parseWindowBounds(stored)).toEqual(bounds);
});

// The rows sit on both sides of 100 pixels in sight: 1920 - 1820 = 100 passes, 1920 - 1821 = 99
// does not, and on the left -1180 + 1280 = 100 passes. Without an `x` the window counts as
// visible, even at 5000.
test.each([
  [1820, 0, true],
  [1821, 0, false],
  [-1180, 980, true],
  [0, 981, false],
  [undefined, 5000, true],
])("a window at %s, %s shows on a display of 1920 x 1080: %s", (x, y, visible) => {
  const place = { ...(x !== undefined && { x }), y };
  const bounds = { ...place, width: 1280, height: 840, isMaximized: false };
  expect(isBoundsVisible(bounds, [{ x: 0, y: 0, width: 1920, height: 1080 }])).toBe(visible);
});

/**
 * Inherits everything but the platform from the real `process`, so that the expected sizes do not
 * hang on the machine that runs the tests.
 */
const onLinux = () => vi.stubGlobal("process", Object.create(process, { platform: { value: "linux" } }));

// In the second row the height is 768 - 32 = 736. The two smallest areas give 1024 x 700,
// maximized.
test.each([
  [1920, 1040, 1280, 840, false],
  [1280, 768, 1280, 736, false],
  [1024, 600, 1024, 700, true],
  [960, 520, 1024, 700, true],
])("a first window where there are %s x %s", async (areaWidth, areaHeight, width, height, isMaximized) => {
  onLinux();
  const areas = [{ x: 0, y: 0, width: areaWidth, height: areaHeight }];
  const bounds = await loadWindowBounds(join(temporaryFolder(), "none.json"), async () => areas);
  expect(bounds).toEqual({ width, height, isMaximized });
});

// Across two displays, 220 pixels of the width lie on the first and 1280 on the second, so the
// window moves to x = 1920. Half outside, it is pushed back to 1920 - 1500 = 420 and 1080 - 900 =
// 180. All outside, the stored position and size are both dropped.
test.each([
  ["as it was", [100, 50, 1500, 900], [100, 50, 1500, 900]],
  ["across two displays", [1700, 50, 1500, 900], [1920, 50, 1500, 900]],
  ["too large for today's display", [-10, 100, 2560, 1400], [0, 32, 1920, 1048]],
  ["half outside", [500, 900, 1500, 900], [420, 180, 1500, 900]],
  ["all outside", [4000, 0, 1500, 900], [undefined, undefined, 1280, 840]],
])("a stored window opens inside its display: %s", async (_, stored, opened) => {
  onLinux();
  const file = join(temporaryFolder(), "settings.json");
  const boundsOf = ([x, y, width, height]: (number | undefined)[]) => ({ x, y, width, height });
  await writeFile(file, JSON.stringify({ values: { windowBounds: boundsOf(stored) } }));
  const areas = [0, 1920].map((x) => ({ x, y: 0, width: 1920, height: 1080 }));
  const { x, y, width, height } = await loadWindowBounds(file, async () => areas);
  expect({ x, y, width, height }).toEqual(boundsOf(opened));
});

test.each([
  [" 1280x800 ", { width: 1280, height: 800 }],
  ["1000x800", null],
  ["1280x800x2", null],
  [undefined, null],
])("the recording size %j", (text, size) => {
  expect(parseWindowSizeOverride(text)).toEqual(size);
});

test("page files: nothing outside the folder, and no request ends the program", {
  tags: ["unix"],
}, async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const folder = join(temporaryFolder(), "pages");
  await mkdir(join(folder, "assets"), { recursive: true });
  await writeFile(join(folder, "index.html"), "<p>");
  await writeFile(join(folder, "assets/a b.js"), "1");
  await writeFile(join(folder, "../secret.txt"), "secret");
  await symlink(join(folder, "../secret.txt"), join(folder, "link.txt"));
  const serve = createPageFiles(folder);
  const answers = async (...paths: string[]) =>
    Promise.all(paths.map(async (path) => [path, (await serve(`app://bundle${path}`)).status]));
  // The encoded slash keeps the URL parser from resolving the dots, so `..` appears only after
  // decoding and `join` then leaves the folder. `/%zz` cannot be decoded, which gives 400 instead
  // of an exception.
  expect(
    await answers("/", "/assets/a%20b.js", "/missing.js", "/%2e%2e%2fsecret.txt", "/link.txt", "/%zz"),
  ).toEqual([
    ["/", 200],
    ["/assets/a%20b.js", 200],
    ["/missing.js", 404],
    ["/%2e%2e%2fsecret.txt", 403],
    ["/link.txt", 403],
    ["/%zz", 400],
  ]);
  expect((await serve("app://bundle/")).type).toBe("text/html; charset=utf-8");
});

test("links go to the browser when they are web addresses, and pages stay where they are", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { opener } = createFakeShell().shell;
  const window = new FakeWindow(1, { width: 0, height: 0 });
  guardLinks(window, opener);
  const links = [
    "https://example.org/",
    "mailto:a@example.org",
    "file:///etc/passwd",
    "javascript:alert(1)",
    "x",
  ];
  for (const link of links) window.events.emit("new-window-request", link);
  expect(opener.url.mock.calls).toEqual([["https://example.org/"]]);

  // True when the page may go, as `guardLinks` then returns before `preventDefault`.
  // `application:` shows that the whole scheme is compared, not its beginning.
  const leave = (url: string) => {
    const preventDefault = vi.fn();
    window.events.emit("navigate", { preventDefault }, url);
    return preventDefault.mock.calls.length === 0;
  };
  expect(["app://bundle/index.html", "https://example.org/", "application://x"].map(leave)).toEqual([
    true,
    false,
    false,
  ]);
});
