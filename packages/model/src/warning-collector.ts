import type { ConversionWarning, IssueParams, WarningCategory } from "./issue.ts";
import type { BeatAddress } from "./places/position.ts";

const MAX_SAMPLES = 5;

interface Entry extends ConversionWarning {
  count: number;
  readonly sampleLocations: BeatAddress[];
}

/** Gathers the warnings of one conversion: one for each code, with its count and its first places. */
export class WarningCollector {
  readonly #entries = new Map<string, Entry>();

  get isEmpty(): boolean {
    return this.#entries.size === 0;
  }

  /** The first warning of a code fixes its category and params. */
  add(category: WarningCategory, code: string, params?: IssueParams, location?: BeatAddress): void {
    let entry = this.#entries.get(code);
    if (!entry) {
      entry = { category, code, count: 0, sampleLocations: [], ...(params && { params }) };
      this.#entries.set(code, entry);
    }
    entry.count += 1;
    if (location && entry.sampleLocations.length < MAX_SAMPLES) entry.sampleLocations.push(location);
  }

  /** In the order in which the codes first came. */
  toWarnings(): readonly ConversionWarning[] {
    return [...this.#entries.values()].map((entry) => ({
      ...entry,
      sampleLocations: [...entry.sampleLocations],
    }));
  }
}

/** One warning for each code, from several conversions: counts add up, the first five places stay. */
export function mergeByCode(warnings: readonly ConversionWarning[]): readonly ConversionWarning[] {
  const merged = new Map<string, ConversionWarning>();
  for (const warning of warnings) {
    const first = merged.get(warning.code);
    merged.set(warning.code, {
      ...(first ?? warning),
      count: (first?.count ?? 0) + warning.count,
      sampleLocations: [...(first?.sampleLocations ?? []), ...warning.sampleLocations].slice(0, MAX_SAMPLES),
    });
  }
  return [...merged.values()];
}
