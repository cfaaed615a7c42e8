import type { FrameNotices, FrameQuestions } from "../frame/contract.ts";
import type { PageEnd } from "./page-end.ts";

/** What a window says to its frame, and the frame's answers. What is said before the frame listens waits for it. */
export class FrameLink {
  #page: PageEnd | null = null;
  #isListening = false;
  #hasEnded = false;
  #waiting: [name: string, value: unknown][] = [];
  readonly #questions = new Map<number, (answer: unknown) => void>();
  #settled: Promise<void> = Promise.resolve();
  #nextQuestion = 1;

  /** The frame has been loaded. What an earlier one was asked has no answer any more. */
  connect(page: PageEnd): void {
    if (this.#page) this.#forget();
    this.#page = page;
    this.#isListening = false;
  }

  /** The frame has subscribed. */
  listens(): void {
    this.#isListening = true;
    for (const [name, value] of this.#waiting.splice(0)) this.#page?.push(name, value);
  }

  tell<N extends keyof FrameNotices>(name: N, value: FrameNotices[N]): void {
    this.#send(name, value);
  }

  /** Gives null when the frame goes away before it has answered. */
  ask<Q extends keyof FrameQuestions>(
    name: Q,
    question: FrameQuestions[Q]["question"],
  ): Promise<FrameQuestions[Q]["answer"] | null> {
    const answer = new Promise<FrameQuestions[Q]["answer"] | null>((resolve) => {
      if (this.#hasEnded) return resolve(null);
      const id = this.#nextQuestion++;
      this.#questions.set(id, resolve as (answer: unknown) => void);
      this.#send("ask", { id, name, question });
    });
    const others = this.#settled;
    this.#settled = answer.then(() => others);
    return answer;
  }

  /** Resolves when every question has its answer, those that are asked meanwhile as well. */
  async settled(): Promise<void> {
    let last: Promise<void> | undefined;
    while (last !== this.#settled) {
      last = this.#settled;
      await last;
    }
  }

  receiveAnswer({ id, answer }: { id: number; answer: unknown }): void {
    this.#questions.get(id)?.(answer);
    this.#questions.delete(id);
  }

  /** The window has gone. */
  end(): void {
    this.#hasEnded = true;
    this.#forget();
  }

  #send(name: string, value: unknown): void {
    if (this.#isListening) this.#page?.push(name, value);
    else this.#waiting.push([name, value]);
  }

  #forget(): void {
    this.#waiting = [];
    for (const resolve of this.#questions.values()) resolve(null);
    this.#questions.clear();
  }
}
