import { isVersionOf, readGpArchive } from "@quavrelle/gp";
import type { SongModel, TrackModel } from "@quavrelle/model";
import { type GpExport, gpExport } from "./gp-export.ts";

/*
 * Works on .gp files beside the page. Each worker does one task.
 */

/** What comes of each task. */
export interface GpTasks {
  readonly export: GpExport;
  readonly isVersion: boolean;
}

/**
 * The song's tracks, one by one, and then the rest of it with the task. Records come as JSON, which passes faster than a
 * hundred thousand of them.
 */
export type GpWorkerMessage =
  string | { readonly task: keyof GpTasks; readonly rest: string; readonly file: Uint8Array | null };

export type GpAnswer<Name extends keyof GpTasks> =
  { readonly result: GpTasks[Name] } | { readonly error: unknown };

const tasks: {
  [Name in keyof GpTasks]: (song: SongModel, file: Uint8Array | null) => Promise<GpTasks[Name]>;
} = {
  export: gpExport,
  isVersion: async (song, file) => file !== null && isVersionOf(await readGpArchive(file), song),
};

const tracks: TrackModel[] = [];

self.onmessage = async ({ data }: MessageEvent<GpWorkerMessage>) => {
  if (typeof data === "string") {
    tracks.push(JSON.parse(data));
    return;
  }
  const song: SongModel = { ...JSON.parse(data.rest), tracks };
  self.postMessage(
    await tasks[data.task](song, data.file).then(
      (result) => ({ result }),
      (error) => ({ error }),
    ),
  );
};
