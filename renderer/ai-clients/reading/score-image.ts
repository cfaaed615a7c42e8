import type { ScoreImageRequest, ToolPayload } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { missingTrackText } from "./range.ts";

/** What one answer shows at most. */
export const MAX_BARS = 32;

/** What is to be drawn: all tracks unless one is named, and from the first bar on. */
interface ImageRange {
  readonly trackIndex: number | undefined;
  readonly fromBar: number | undefined;
  readonly toBar: number | undefined;
  readonly scale: number;
}

/** The song as JSON, and which part of it the main process draws. */
export function scoreImageRequestPayload(song: SongModel, range: ImageRange): ToolPayload {
  const { trackIndex, fromBar = 0, toBar = fromBar + MAX_BARS - 1, scale } = range;
  const track = trackIndex === undefined ? undefined : song.tracks[trackIndex];
  if (trackIndex !== undefined && !track) return { text: missingTrackText(song, trackIndex), isError: true };
  const songBarCount = song.masterBars.length;
  if (songBarCount === 0) return { text: "the song has no bars", isError: true };

  const last = songBarCount - 1;
  const from = Math.min(fromBar, last);
  const to = Math.min(toBar, last);
  const request: ScoreImageRequest = {
    render: {
      tracks: trackIndex === undefined ? "all" : [trackIndex],
      startBar: from + 1,
      barCount: to - from + 1,
      scale,
      caption: `${song.title} — ${track?.name ?? "all tracks"}, bars ${from + 1}-${to + 1}`,
    },
    scope: {
      trackIndex: trackIndex ?? null,
      fromBar: from,
      toBar: to,
      scale,
      songBarCount,
      truncated: to < last,
    },
  };
  return { text: JSON.stringify(song), data: { ...request } };
}
