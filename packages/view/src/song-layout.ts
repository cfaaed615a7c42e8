import { type EngravedDocument, type EngraveOptions, type EngraveResult, engrave } from "@quavrelle/engrave";
import { isSameValue, type SongModel } from "@quavrelle/model";

/** How many likely edits are kept at a time: one for each digit. */
const FORESEEN = 10;

/**
 * Lays out the song on show, its edits from what it was before. A song is laid out once, whoever asks for it first, and a
 * foreseen one before it is there.
 */
export class SongLayout {
  #shown: EngraveResult | null = null;
  #isFailed = false;
  #last: LaidOut | null = null;
  /** Likely edits of the song on show. */
  #foreseen: readonly LaidOut[] = [];

  /** What is on show; null before the first song, and when it can't be drawn. */
  get shown(): EngraveResult | null {
    return this.#shown;
  }

  /** The song on show can't be drawn. */
  get isFailed(): boolean {
    return this.#isFailed;
  }

  /** What `show` will show for the same song and options; null for a song that can't be drawn. */
  layOut(song: SongModel, options: EngraveOptions): EngraveResult | null {
    const last = this.#last;
    if (last?.song === song && isSameValue(last.options, options)) return last.result;
    const foreseen = this.#foreseen.find((each) => isSameValue([each.song, each.options], [song, options]));
    let result = foreseen?.result ?? null;
    try {
      result ??= engrave(song, options, this.#shown?.session);
    } catch (error) {
      logFailure(error);
    }
    this.#last = { song, options, result };
    return result;
  }

  /** Lays out an edit of the song on show. One that `isLikely` is kept for the song's next change, which may be it. */
  foresee(song: SongModel, options: EngraveOptions, isLikely: boolean): EngravedDocument {
    const result = engrave(song, options, this.#shown?.session);
    if (isLikely) this.#foreseen = [{ song, options, result }, ...this.#foreseen.slice(0, FORESEEN - 1)];
    return result.document;
  }

  /** Gives null for a song that can't be drawn. */
  show(song: SongModel, options: EngraveOptions): EngravedDocument | null {
    this.#shown = this.layOut(song, options);
    this.#isFailed = !this.#shown;
    this.#foreseen = [];
    return this.#shown?.document ?? null;
  }

  /** For a song that could be laid out, but not painted: it is not tried again. */
  fail(): void {
    if (this.#last) this.#last = { ...this.#last, result: null };
    this.#shown = null;
    this.#foreseen = [];
    this.#isFailed = true;
  }
}

/** A song as it was laid out. Without a result it can't be drawn. */
interface LaidOut {
  readonly song: SongModel;
  readonly options: EngraveOptions;
  readonly result: EngraveResult | null;
}

export const logFailure = (error: unknown): void =>
  console.error("[tabs] the song could not be drawn:", error);
