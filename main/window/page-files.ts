/*
 * Answers requests for the built pages with a status, a type and a body. The address becomes a
 * decoded path, which is checked against the folder as written and again once links are followed,
 * and only then is the file read. Refusals come back as plain text with 400, 403 or 404.
 */
import { readFile, realpath } from "node:fs/promises";
import { extname, join } from "node:path";
import type { PageResponse } from "@quavrelle/shell/api";
import { isInside } from "../files/read.ts";

/**
 * Serves the built pages, and nothing outside their folder. In place of the document window's page it gives what
 * `startPage` has, if that is anything.
 */
export const createPageFiles =
  (folder: string, startPage: () => Promise<string | null> = async () => null) =>
  async (url: string): Promise<PageResponse> => {
    const path = pathOf(url);
    if (path === null) return refusal(400, "Bad Request");
    // Only this exact path asks `startPage`, `/` does not. Null or an empty text falls through to
    // the file on disk.
    const drawn = path === "/index.html" && (await startPage());
    if (drawn) return { status: 200, type: types[".html"]!, body: drawn };
    const file = join(folder, path === "/" ? "index.html" : path);
    if (!isInside(folder, file)) return refusal(403, "Forbidden");
    try {
      const real = await realpath(file);
      // A link inside the folder can lead out of it, which the joined path does not show. Both
      // sides are resolved, because the folder itself may be reached through a link.
      if (!isInside(await realpath(folder), real)) return refusal(403, "Forbidden");
      const type = types[extname(file).toLowerCase()] ?? "application/octet-stream";
      return { status: 200, type, body: await readFile(real) };
    } catch (error) {
      console.error(`[app://] failed to serve ${path}:`, error);
      return refusal(404, "Not Found");
    }
  };

const pathOf = (url: string) => {
  try {
    const path = decodeURIComponent(new URL(url).pathname);
    return path.includes("\0") ? null : path;
  } catch {
    return null;
  }
};

const refusal = (status: number, body: string): PageResponse => ({
  status,
  type: "text/plain; charset=utf-8",
  body,
});

const types: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".ogg": "audio/ogg",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".flac": "audio/flac",
};
