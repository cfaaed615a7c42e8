/** The song is sound, and yet it can't be played. The code tells why. */
export class UnplayableSongError extends Error {
  override readonly name = "UnplayableSongError";
  readonly code: "endless-song" | "song-too-long";

  constructor(code: UnplayableSongError["code"], message: string) {
    super(message);
    this.code = code;
  }
}
