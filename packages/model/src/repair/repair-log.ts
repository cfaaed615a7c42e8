type RepairKind =
  | "systems-layout"
  | "system-breaks"
  | "string-out-of-range"
  | "bend-points"
  | "whammy-points"
  | "sustain-pedals";

/** How often a kind of damage was repaired. */
export interface Repair {
  readonly kind: RepairKind;
  readonly count: number;
}

/** Counts repairs by kind. */
export class RepairLog {
  readonly #counts = new Map<RepairKind, number>();

  add(kind: RepairKind): void {
    this.#counts.set(kind, (this.#counts.get(kind) ?? 0) + 1);
  }

  /** In the order in which the kinds first came. */
  toArray(): readonly Repair[] {
    return Array.from(this.#counts, ([kind, count]) => ({ kind, count }));
  }
}
