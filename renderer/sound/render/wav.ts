const HEADER_BYTES = 44;
const BYTES_PER_SAMPLE = 2;

/** The file's own size field, which also counts most of the header, has 32 bits. */
const MAX_DATA_BYTES = 4_294_967_259;

/** The bytes of a WAV file: 16 bits per sample, the channels in turn. Throws for what no WAV file can hold. */
export function encodeWav16(channels: readonly Float32Array[], sampleRate: number): Uint8Array<ArrayBuffer> {
  const [first] = channels;
  if (!first) throw new Error("WAV needs at least one channel");
  if (!Number.isInteger(sampleRate) || sampleRate <= 0) throw new Error(`Invalid sample rate: ${sampleRate}`);
  if (channels.some(({ length }) => length !== first.length)) throw new Error("Channel lengths differ");
  const dataBytes = wavDataBytes(first.length, channels.length);
  if (dataBytes > MAX_DATA_BYTES)
    throw Object.assign(new Error(`WAV is too large for RIFF (${dataBytes} bytes)`), {
      code: "wav-too-long",
    });

  const view = new DataView(new ArrayBuffer(HEADER_BYTES + dataBytes));
  writeHeader(view, channels.length, sampleRate, dataBytes);
  let offset = HEADER_BYTES;
  for (let frame = 0; frame < first.length; frame++)
    for (const channel of channels) {
      view.setInt16(offset, toPcm16(channel[frame]!), true);
      offset += BYTES_PER_SAMPLE;
    }
  return new Uint8Array(view.buffer);
}

const wavDataBytes = (frames: number, channelCount: number): number =>
  frames * channelCount * BYTES_PER_SAMPLE;

/** Full scale is 32767 in both directions; what is no number is silent. */
function toPcm16(sample: number): number {
  if (!Number.isFinite(sample)) return 0;
  return Math.round(Math.min(Math.max(sample, -1), 1) * 32767);
}

function writeHeader(view: DataView, channelCount: number, sampleRate: number, dataBytes: number): void {
  const blockBytes = channelCount * BYTES_PER_SAMPLE;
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
  view.setUint16(22, channelCount, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * blockBytes, true);
  view.setUint16(32, blockBytes, true);
  view.setUint16(34, 8 * BYTES_PER_SAMPLE, true);
  text(36, "data");
  view.setUint32(40, dataBytes, true);
}
