const CENTRE = 8;

/** "C", or how far to the left or right: "L3", "R8". */
export function balanceLabel(balance: number): string {
  if (balance === CENTRE) return "C";
  return balance < CENTRE ? `L${CENTRE - balance}` : `R${balance - CENTRE}`;
}

/** What was typed, in the form of the label or as a plain number. Null for anything else. */
export function parseBalance(text: string): number | null {
  const [, side, digits] = /^(?:([LR])\s*)?(\d+)$/.exec(text.trim().toUpperCase()) ?? [];
  if (text.trim().toUpperCase() === "C") return CENTRE;
  if (digits === undefined) return null;
  const distance = Number(digits);
  if (!side) return distance;
  return side === "L" ? CENTRE - distance : CENTRE + distance;
}
