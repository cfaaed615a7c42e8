import type { FrameNotices, FrameQuestions } from "../frame/contract.ts";
import type { PageEnd } from "./page-end.ts";

/** What a window says to its frame, and the frame's answers. */
export class FrameLink {
  #page: PageEnd | null = null;
  readonly #questions = new Map<number, (answer: unknown) => void>();
  #nextQuestion = 1;

  /** The frame has been loaded. What an earlier one was asked has no answer any more. */
  connect(page: PageEnd): void {
    this.end();
    this.#page = page;
  }

  tell<N extends keyof FrameNotices>(name: N, value: FrameNotices[N]): void {
    this.#page?.push(name, value);
  }

  /** Gives null when the frame goes away before it has answered. */
  ask<Q extends keyof FrameQuestions>(
    name: Q,
    question: FrameQuestions[Q]["question"],
  ): Promise<FrameQuestions[Q]["answer"] | null> {
    return new Promise((resolve) => {
      if (!this.#page) return resolve(null);
      const id = this.#nextQuestion++;
      this.#questions.set(id, resolve as (answer: unknown) => void);
      this.#page.push("ask", { id, name, question });
    });
  }

  receiveAnswer({ id, answer }: { id: number; answer: unknown }): void {
    this.#questions.get(id)?.(answer);
    this.#questions.delete(id);
  }

  end(): void {
    this.#page = null;
    for (const resolve of this.#questions.values()) resolve(null);
    this.#questions.clear();
  }
}
