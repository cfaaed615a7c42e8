import type { PdfRequest } from "@quavrelle/bridge";
import { expect, test, vi } from "vitest";
import { createFakePage } from "../test/fake-shell.ts";
import { type Pdf, PdfDrafts } from "./pdf-drafts.ts";

const request = (modelJson: string) => ({ modelJson, options: { scale: 1 } }) as unknown as PdfRequest;
const pdf = { bytes: new Uint8Array(), pageCount: 1 };

/** PDFs that are done when the test says so. */
const startDrafts = () => {
  const making: { song: string; givenUp: AbortSignal; done: () => void; fail: (error?: Error) => void }[] =
    [];
  const page = createFakePage({});
  const openPage = vi.fn(async () => page);
  const drafts = new PdfDrafts(
    openPage,
    (_, { modelJson }, givenUp) =>
      new Promise<Pdf>((resolve, reject) => {
        const fail = (error = new Error("no paper")) => reject(error);
        making.push({ song: modelJson, givenUp, done: () => resolve(pdf), fail });
      }),
  );
  const begun = (count: number) => vi.waitFor(() => expect(making).toHaveLength(count));
  return { drafts, making, begun, page, openPage };
};

test("what was begun ahead is there for whoever asks for the very same, again and again", async () => {
  const { drafts, making, begun } = startDrafts();
  drafts.begin(request("a"));
  await begun(1);
  const taken = drafts.take(request("a"));
  making[0]!.done();
  expect(await taken).toBe(pdf);
  expect(await drafts.take(request("a"))).toBe(pdf);
  expect(making).toHaveLength(1);
});

test("another choice gives up the one that nobody waits for, and follows it on the same page", async () => {
  const { drafts, making, begun, page, openPage } = startDrafts();
  drafts.begin(request("a"));
  await begun(1);
  drafts.begin(request("b"));
  const taken = drafts.take(request("c"));
  expect(making[0]!.givenUp.aborted).toBe(true);
  making[0]!.fail(making[0]!.givenUp.reason);
  await begun(2);
  expect(making[1]!.song).toBe("c");

  drafts.end();
  expect(page.destroy).not.toHaveBeenCalled();
  making[1]!.done();
  expect(await taken).toBe(pdf);
  await vi.waitFor(() => expect(page.destroy).toHaveBeenCalledOnce());
  expect(openPage).toHaveBeenCalledOnce();
});

test("a closed dialog ends what nobody waits for", async () => {
  const { drafts, making, begun, page } = startDrafts();
  drafts.begin(request("a"));
  await begun(1);
  drafts.end();
  expect(making[0]!.givenUp.aborted).toBe(true);
  await vi.waitFor(() => expect(page.destroy).toHaveBeenCalled());
});

test("after a failure the next one who asks gets a new attempt on a new page", async () => {
  const { drafts, making, begun, page, openPage } = startDrafts();
  const taken = drafts.take(request("a"));
  await begun(1);
  making[0]!.fail();
  await expect(taken).rejects.toThrow("no paper");
  expect(page.destroy).toHaveBeenCalled();
  drafts.begin(request("a"));
  await begun(2);
  expect(openPage).toHaveBeenCalledTimes(2);
});
