import {
  formatIssueForLog,
  isRecord,
  type SongModel,
  validateSong,
  validationErrors,
} from "@quavrelle/model";
import type { ExportAction } from "../app-actions/action.ts";
import { asRecord } from "./arguments.ts";
import { app, invalidArgs, type Planner } from "./plan.ts";

export const planSave: Planner = () => app({ kind: "save" });

export const planExportPath =
  (kind: ExportAction["kind"], extension: ".gp" | ".mid" | ".wav"): Planner =>
  ({ path, overwrite = false }) => {
    if (typeof path !== "string" || path.trim() === "")
      return invalidArgs("path must be an absolute path to write to");
    if (!isAbsolutePath(path)) return invalidArgs(`path must be absolute: ${path}`);
    if (!path.toLowerCase().endsWith(extension)) return invalidArgs(`path must end with ${extension}`);
    if (typeof overwrite !== "boolean") return invalidArgs("overwrite must be true or false");
    return app({ kind, path, overwrite });
  };

/** On any system: "/a", "C:\a", "C:/a" or "\\server\a". The main process knows which one it runs on. */
const isAbsolutePath = (path: string): boolean => /^(\/|[a-z]:[\\/]|\\\\)/i.test(path);

const MAX_BEATS = 20_000;

/** A song that needs repairs is refused, too: they would drop notes that the client believes to be there. */
export const planReplaceDocument: Planner = ({ confirm, song }) => {
  if (confirm !== true)
    return invalidArgs(
      "replaceDocument discards the undo history; pass confirm: true to proceed (use the per-edit tools for partial changes)",
    );
  if (!isRecord(song))
    return invalidArgs("song must be an object shaped like the model in a .quavrelle file");
  if (hasUnsafeKey(song)) return invalidArgs("song contains a forbidden key (__proto__)");
  const beatCount = countBeats(song);
  if (beatCount > MAX_BEATS)
    return invalidArgs(
      `song has too many beats (${beatCount}; limit ${MAX_BEATS}); split the song or use the per-edit tools`,
    );
  const errors = validationErrors(validateSong(song));
  if (errors.length > 0)
    return invalidArgs(
      `song has ${errors.length} validation error(s) and was not applied: ${errors.slice(0, 3).map(formatIssueForLog).join(" / ")}`,
    );
  return app({ kind: "replaceDocument", song: song as unknown as SongModel });
};

/** Looks at any depth, however deep that is. */
function hasUnsafeKey(value: unknown): boolean {
  const waiting = [value];
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (typeof next !== "object" || next === null) continue;
    if (Object.hasOwn(next, "__proto__")) return true;
    for (const child of Object.values(next)) waiting.push(child);
  }
  return false;
}

const listIn =
  (field: string) =>
  (value: unknown): readonly unknown[] => {
    const list = asRecord(value)[field];
    return Array.isArray(list) ? list : [];
  };

const countBeats = (song: unknown): number =>
  listIn("tracks")(song)
    .flatMap(listIn("bars"))
    .flatMap(listIn("voices"))
    .reduce((count: number, voice) => count + listIn("beats")(voice).length, 0);
