import { type OfflineRenderRequest, renderSongOffline, type SongRenderOptions } from "./render-song.ts";
import { inRenderingFrame } from "./rendering-frame.ts";
import { trailingSilenceEnd } from "./trailing-silence.ts";
import { encodeWav16 } from "./wav.ts";

let isRendering = false;

/** Whether a song is being rendered, whoever asked for it: a second one has to wait. */
export const isRenderingAudio = (): boolean => isRendering;

/**
 * The song as a WAV file; null when cancelled. Rejects when it can't sound as written, and while another
 * render runs.
 */
export async function renderAudioWav(
  request: OfflineRenderRequest,
  options: Pick<SongRenderOptions, "onProgress" | "isCancelled" | "engineOptions"> = {},
): Promise<Uint8Array<ArrayBuffer> | null> {
  if (isRendering) throw new Error("Another audio export is running.");
  isRendering = true;
  try {
    const rendered = await inRenderingFrame(({ OfflineAudioContext }) =>
      renderSongOffline(request, {
        ...options,
        createContext: (channels, length, sampleRate) =>
          new OfflineAudioContext(channels, length, sampleRate),
      }),
    );
    if (!rendered) return null;
    const { sampleRate, left, right, songSeconds, kernelFault } = rendered;
    if (kernelFault !== null) throw new Error(kernelFault);
    const channels = [left, right];
    const songEnd = Math.min(left.length, Math.round(songSeconds * sampleRate));
    const end = Math.max(songEnd, trailingSilenceEnd(channels, sampleRate));
    return encodeWav16(
      channels.map((channel) => channel.subarray(0, end)),
      sampleRate,
    );
  } finally {
    isRendering = false;
  }
}
