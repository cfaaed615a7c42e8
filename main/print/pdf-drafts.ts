import { isDeepStrictEqual } from "node:util";
import type { PdfRequest } from "@quavrelle/bridge";
import type { HiddenPage } from "@quavrelle/shell/api";

export interface Pdf {
  bytes: Uint8Array;
  pageCount: number;
}

/** May go on after it was given up, but should not begin anything long. */
type MakePdf = (page: HiddenPage, request: PdfRequest, givenUp: AbortSignal) => Promise<Pdf>;

interface Draft {
  readonly request: PdfRequest;
  readonly pdf: Promise<Pdf>;
  readonly stop: AbortController;
  isAwaited: boolean;
}

/**
 * The PDFs of one dialog. While the user still looks at it, the one that will most likely be asked for is begun. They are
 * made one after the other on the same page, which needs a third of the time once it has made the first.
 */
export class PdfDrafts {
  readonly #openPage: () => Promise<HiddenPage>;
  readonly #make: MakePdf;
  #page: Promise<HiddenPage> | null = null;
  #last: Draft | null = null;

  constructor(openPage: () => Promise<HiddenPage>, make: MakePdf) {
    this.#openPage = openPage;
    this.#make = make;
  }

  /** Begins a PDF, unless it is the last one again. That one is given up if nobody waits for it. */
  begin(request: PdfRequest): Draft {
    const last = this.#last;
    if (last && isDeepStrictEqual(last.request, request)) return last;
    if (last && !last.isAwaited) last.stop.abort();
    const stop = new AbortController();
    const pdf = this.#makeAfter(last, request, stop.signal);
    const draft = { request, pdf, stop, isAwaited: false };
    this.#last = draft;
    // Who waits for it hears of the failure, and whoever asks again gets a new attempt.
    pdf.catch(() => {
      if (this.#last === draft) this.#last = null;
    });
    return draft;
  }

  /** The PDF of this request, which is made to its end from now on. */
  take(request: PdfRequest): Promise<Pdf> {
    const draft = this.begin(request);
    draft.isAwaited = true;
    return draft.pdf;
  }

  /** The dialog has closed. What somebody waits for is still made. */
  end(): void {
    const close = () => this.#closePage();
    if (this.#last?.isAwaited) {
      this.#last.pdf.then(close, close);
    } else {
      this.#last?.stop.abort();
      close();
    }
  }

  async #makeAfter(earlier: Draft | null, request: PdfRequest, givenUp: AbortSignal): Promise<Pdf> {
    await earlier?.pdf.catch(() => {});
    givenUp.throwIfAborted();
    this.#page ??= this.#openPage();
    try {
      return await this.#make(await this.#page, request, givenUp);
    } catch (error) {
      // The page may hang, or be gone. One that has only stopped as it was told is as good as before.
      if (error !== givenUp.reason) this.#closePage();
      throw error;
    }
  }

  #closePage(): void {
    this.#page?.then(
      (page) => page.destroy(),
      () => {},
    );
    this.#page = null;
  }
}
