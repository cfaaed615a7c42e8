import type { PdfRequest } from "@quavrelle/bridge";
import { expect, test, vi } from "vitest";
import { createPdfDrafts, type Pdf } from "./pdf-drafts.ts";

const request = (modelJson: string) => ({ modelJson, options: { scale: 1 } }) as unknown as PdfRequest;

/** PDFs that are done when the test says so. */
const startDrafts = () => {
  const making: { song: string; givenUp: AbortSignal; done: (pdf: Pdf) => void; fail: () => void }[] = [];
  const make = ({ modelJson }: PdfRequest, givenUp: AbortSignal) =>
    new Promise<Pdf>((done, reject) => {
      making.push({ song: modelJson, givenUp, done, fail: () => reject(new Error("no browser")) });
    });
  return { drafts: createPdfDrafts(make), making };
};
const pdf = { bytes: new Uint8Array(), pageCount: 1 };

test("what was begun ahead is there for whoever asks for the very same, again and again", async () => {
  const { drafts, making } = startDrafts();
  drafts.begin(request("a"));
  const taken = drafts.take(request("a"));
  making[0]!.done(pdf);
  expect(await taken).toBe(pdf);
  expect(await drafts.take(request("a"))).toBe(pdf);
  expect(making).toHaveLength(1);
});

test("only what nobody waits for is given up for another one", () => {
  const { drafts, making } = startDrafts();
  drafts.begin(request("a"));
  drafts.begin(request("b"));
  void drafts.take(request("b"));
  drafts.begin(request("c"));
  drafts.drop();
  expect(making.map(({ song, givenUp }) => [song, givenUp.aborted])).toEqual([
    ["a", true],
    ["b", false],
    ["c", true],
  ]);
});

test("after a failure the next one who asks gets a new attempt", async () => {
  const { drafts, making } = startDrafts();
  drafts.begin(request("a"));
  making[0]!.fail();
  await vi.waitFor(() => {
    void drafts.take(request("a"));
    expect(making).toHaveLength(2);
  });
});
