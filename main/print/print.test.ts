import type { PrintOptions } from "@quavrelle/bridge";
import { expect, test, vi } from "vitest";
import { createFakePage, createFakeShell } from "../test/fake-shell.ts";
import { printToPdfOptions, renderScoreImage, withTimeout } from "./print.ts";

test.each([
  [true, false, true],
  [true, true, false],
  [false, false, false],
])("page numbers asked for: %s, own footer: %s, numbers printed: %s", (includePageNumbers, own, printed) => {
  const options = { paper: "a5", landscape: 1, includePageNumbers } as unknown as PrintOptions;
  const { footer, pageSize, landscape } = printToPdfOptions(options, { printsEngraveFooter: own });
  expect([footer !== undefined, pageSize, landscape]).toEqual([printed, "A4", false]);
});

const draw = async (scale: number, measured: number) => {
  const { shell, state } = createFakeShell();
  const page = createFakePage(
    { partials: 1, width: 1400, height: 100 },
    { measured: { width: 0, height: measured } },
  );
  state.hidden = page;
  const options = { tracks: "all", startBar: 1, barCount: 2, scale } as const;
  const image = renderScoreImage(shell, "{}", options).finally(() => expect(page.destroy).toHaveBeenCalled());
  return { image: await image, sent: JSON.parse(page.callHook.mock.calls[0]![1]!).options };
};

test("a score image has room for all of it, up to a limit", async () => {
  const { image, sent } = await draw(5, 5999.2);
  expect(image).toEqual({ base64: "AQID", width: 1400, height: 6000, byteLength: 3, partials: 1 });
  expect(sent).toMatchObject({ widthPx: 1400, scale: 2 * 1.69 });
  expect((await draw(Number.NaN, 10)).sent.scale).toBe(1.69);
  await expect(draw(1, 6000.5)).rejects.toThrow(
    "The score image is too tall (6000.5px, limit 6000px). Narrow the bar range, or use trackIndex to render a single track.",
  );
});

test("a page that never answers fails the job in time", async () => {
  vi.useFakeTimers();
  const job = withTimeout(new Promise(() => {}), 30_000, "PDF generation timed out");
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await expect(job).rejects.toThrow("PDF generation timed out");
});
