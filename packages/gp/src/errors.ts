/** What every failure of this package is. Its name is that of the concrete class. */
export class GpError extends Error {
  constructor(message: string) {
    super(message);
    this.name = new.target.name;
  }
}

/** An error's message, or any other thrown value as text. */
export const describeError = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);
