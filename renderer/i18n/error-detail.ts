/** An error's own words, for the messages that end with them. */
export const detailOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
