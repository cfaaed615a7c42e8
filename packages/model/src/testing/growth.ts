import type { SongModel } from "../records/song.ts";
import { song } from "./notation.ts";

const lasting = (bars: number): SongModel =>
  song(Array(8).fill(Array(bars).fill("e@1:3,2:5 e e e e e e e").join(" | ")).join("\n"));

/**
 * Milliseconds of work, without the time in which other programs had the processor. Windows counts that in steps of 16,
 * and so gives the time of day.
 */
const worked = (): number => {
  if (process.platform === "win32") return performance.now();
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};

/**
 * How many times longer the work takes for a song with eight times as many bars: about 8 when it grows
 * with the song, 64 when it grows with its square. A busy machine can more than double it: ask for less than 30.
 */
export function growth(work: (song: SongModel) => unknown): number {
  const songs = [lasting(50), lasting(400)];
  const fastest = songs.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < 8; round += 1) {
    songs.forEach((model, index) => {
      const fresh = { ...model };
      const start = worked();
      work(fresh);
      fastest[index] = Math.min(fastest[index]!, worked() - start);
    });
  }
  return fastest[1]! / fastest[0]!;
}
