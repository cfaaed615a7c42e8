import { join } from "node:path";

/** Where everything lies that the program keeps for its user. */
export const dataFilesIn = (directory: string) => ({
  directory,
  settings: join(directory, "settings.json"),
  recent: join(directory, "recent.json"),
  autosaves: join(directory, "autosave"),
  bookmarks: join(directory, "bookmarks.json"),
  usage: join(directory, "telemetry.json"),
  usageBacklog: join(directory, "telemetry-queue.json"),
  updateState: join(directory, "update-state.json"),
  logs: join(directory, "logs"),
});

export type DataFiles = ReturnType<typeof dataFilesIn>;
