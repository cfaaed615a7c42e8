const HEADER_BYTES = 44;
const BYTES_PER_SAMPLE = 2;

/** The file's own size field, which also counts most of the header, has 32 bits. */
const MAX_DATA_BYTES = 4_294_967_259;

interface WavFormat {
  readonly channels: number;
  readonly sampleRate: number;
}

/** A WAV file in the making: 16 bits per sample, the channels in turn. Its sound may come in pieces, in any order. */
export class WavFile {
  readonly #format: WavFormat;
  readonly #view: DataView<ArrayBuffer>;

  /** Makes room for so many frames of silence. Throws when no WAV file can hold them. */
  constructor(frames: number, format: WavFormat) {
    const dataBytes = frames * format.channels * BYTES_PER_SAMPLE;
    if (dataBytes > MAX_DATA_BYTES)
      throw Object.assign(new Error(`WAV is too large for RIFF (${dataBytes} bytes)`), {
        code: "wav-too-long",
      });
    this.#format = format;
    this.#view = new DataView(new ArrayBuffer(HEADER_BYTES + dataBytes));
  }

  /** Writes what sounds from a frame on. What lies before the first frame is left out. */
  write(start: number, channels: readonly Float32Array[]): void {
    const { length } = channels[0]!;
    const blockBytes = channels.length * BYTES_PER_SAMPLE;
    for (const [channel, samples] of channels.entries()) {
      let offset = HEADER_BYTES + Math.max(0, start) * blockBytes + channel * BYTES_PER_SAMPLE;
      for (let frame = Math.max(0, -start); frame < length; frame += 1) {
        this.#view.setInt16(offset, toPcm16(samples[frame]!), true);
        offset += blockBytes;
      }
    }
  }

  /** The frame behind the last sound that is heard, and a moment longer. Silence has none. */
  soundEnd({ floorDb = -60, holdSeconds = 0.5 } = {}): number {
    const floor = toPcm16(10 ** (floorDb / 20));
    const { channels, sampleRate } = this.#format;
    let offset = this.#view.byteLength - BYTES_PER_SAMPLE;
    while (offset >= HEADER_BYTES && Math.abs(this.#view.getInt16(offset, true)) < floor)
      offset -= BYTES_PER_SAMPLE;
    if (offset < HEADER_BYTES) return 0;
    const frame = Math.floor((offset - HEADER_BYTES) / (channels * BYTES_PER_SAMPLE));
    return Math.min(this.#frames, frame + 1 + Math.max(1, Math.round(holdSeconds * sampleRate)));
  }

  /** The bytes of the file, which ends after so many frames. */
  end(frames = this.#frames): Uint8Array<ArrayBuffer> {
    const dataBytes = frames * this.#format.channels * BYTES_PER_SAMPLE;
    writeHeader(this.#view, this.#format, dataBytes);
    return new Uint8Array(this.#view.buffer, 0, HEADER_BYTES + dataBytes);
  }

  get #frames(): number {
    return (this.#view.byteLength - HEADER_BYTES) / (this.#format.channels * BYTES_PER_SAMPLE);
  }
}

/** Full scale is 32767 in both directions; what is no number is silent. */
function toPcm16(sample: number): number {
  if (!Number.isFinite(sample)) return 0;
  // The same as `Math.round`, which takes four times as long.
  return Math.floor(Math.min(Math.max(sample, -1), 1) * 32767 + 0.5);
}

function writeHeader(view: DataView, { channels, sampleRate }: WavFormat, dataBytes: number): void {
  const blockBytes = channels * BYTES_PER_SAMPLE;
  const text = (offset: number, letters: string) =>
    [...letters].forEach((letter, index) => {
      view.setUint8(offset + index, letter.charCodeAt(0));
    });
  text(0, "RIFF");
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  text(8, "WAVE");
  text(12, "fmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * blockBytes, true);
  view.setUint16(32, blockBytes, true);
  view.setUint16(34, 8 * BYTES_PER_SAMPLE, true);
  text(36, "data");
  view.setUint32(40, dataBytes, true);
}
