/** The class names that apply, as an element takes them; those that are false or missing don't. */
export const classes = (...names: readonly (string | false | undefined)[]): string =>
  names.filter(Boolean).join(" ");
