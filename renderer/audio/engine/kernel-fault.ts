/** Passes on the first reason why strings or drums stay silent, and no other. */
export class KernelFault {
  #reason: string | null = null;
  #listener: ((reason: string) => void) | null = null;

  readonly report = (reason: string): void => {
    if (this.#reason !== null) return;
    this.#reason = reason;
    this.#listener?.(reason);
  };

  /** A listener that comes after the fault hears of it at once. */
  setListener(listener: ((reason: string) => void) | null): void {
    this.#listener = listener;
    if (this.#reason !== null) listener?.(this.#reason);
  }
}
