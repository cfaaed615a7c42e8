/** The forms of a text that counts, for languages in which a million written in digits is a number like any other. */
export const counted = (one: string, other: string) => ({ one, many: other, other });
