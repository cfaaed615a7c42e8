import { isDeepStrictEqual } from "node:util";
import type { PdfRequest } from "@quavrelle/bridge";

export interface Pdf {
  bytes: Uint8Array;
  pageCount: number;
}

/**
 * Makes PDFs ahead: while the user still looks at the dialog, the one that will most likely be asked for is begun.
 * There is one at a time, and it is kept until another takes its place.
 */
export const createPdfDrafts = (make: (request: PdfRequest, givenUp: AbortSignal) => Promise<Pdf>) => {
  let draft: { request: PdfRequest; pdf: Promise<Pdf>; giveUp: () => void } | null = null;

  const drop = () => {
    draft?.giveUp();
    draft = null;
  };

  const begin = (request: PdfRequest) => {
    if (draft && isDeepStrictEqual(draft.request, request)) return draft;
    drop();
    const stop = new AbortController();
    const begun = { request, pdf: make(request, stop.signal), giveUp: () => stop.abort() };
    // Who asks for it hears of the failure, and whoever asks again gets a new attempt.
    begun.pdf.catch(() => {
      if (draft === begun) draft = null;
    });
    draft = begun;
    return begun;
  };

  return {
    begin,
    drop,
    /** The PDF of this request. From now on somebody waits for it, and nothing else ends its making. */
    take: (request: PdfRequest): Promise<Pdf> => {
      const taken = begin(request);
      taken.giveUp = () => {};
      return taken.pdf;
    },
  };
};
