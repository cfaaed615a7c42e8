/**
 * Where the song stands, and how fast it moves. It has no clock: every call says what time it is, in seconds, so
 * that a step of the playback reckons with one time only.
 */
export class SequenceTransport {
  /** Seconds of the song at the anchor, from which on it moves. */
  #position = 0;
  #anchor = 0;
  #speed = 1;
  #isPlaying = false;

  get isPlaying(): boolean {
    return this.#isPlaying;
  }

  get speed(): number {
    return this.#speed;
  }

  /** Starts moving, or waits so many seconds before it does. */
  play(now: number, holdSeconds = 0): void {
    if (this.#isPlaying) return;
    this.#isPlaying = true;
    this.#anchor = now + holdSeconds;
  }

  pause(now: number): void {
    this.#position = this.positionAt(now);
    this.#isPlaying = false;
  }

  /** Goes to another place, and on from there when it moves, after a wait if need be. A longer one goes on. */
  seek(now: number, position: number, holdSeconds = 0): void {
    this.#position = Math.max(0, position);
    this.#anchor = Math.max(now + holdSeconds, this.#anchor);
  }

  /** The place stays. Speeds of 0 and less are ignored. */
  setSpeed(now: number, speed: number): void {
    if (!(speed > 0)) return;
    this.seek(now, this.positionAt(now));
    this.#speed = speed;
  }

  positionAt(now: number): number {
    return this.#isPlaying ? Math.max(this.#position, this.approachAt(now)) : this.#position;
  }

  /** As `positionAt`; but during a wait it lies before the start by the time that is left. */
  approachAt(now: number): number {
    return this.#position + (now - this.#anchor) * this.#speed;
  }
}
