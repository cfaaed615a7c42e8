/** The whole number that a text begins with, or null. */
export function defaultParse(text: string): number | null {
  const number = Number.parseInt(text.trim(), 10);
  return Number.isNaN(number) ? null : number;
}
