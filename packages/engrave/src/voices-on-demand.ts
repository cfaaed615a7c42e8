/**
 * A bar of an index whose voices are found when someone asks for them. A view asks for few of the bars that are
 * engraved, and every edit moves many.
 */
export class VoicesOnDemand<Source, Voices> {
  /** All that the voices depend on. */
  readonly source: Source;
  readonly #find: (source: Source) => Voices;
  #voices: Voices | undefined;

  constructor(source: Source, find: (source: Source) => Voices) {
    this.source = source;
    this.#find = find;
  }

  get voices(): Voices {
    this.#voices ??= this.#find(this.source);
    return this.#voices;
  }
}
