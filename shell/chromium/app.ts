/*
 * Builds the process's side of the shell: data folder, arguments, single instance, events and
 * languages. What depends on the browser is handed in as `parts` and spread into the result. The
 * only state of its own is the data folder's path, which `requestSingleInstance` uses too, so
 * another folder has to be set before the instance is claimed.
 */
import { mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { AppEvents, PageResponse, ShellApp, ShellOptions } from "../api.ts";
import { claimInstance } from "../system/instance.ts";
import { preferredLanguages } from "../system/languages.ts";
import type { Emitter } from "./emitter.ts";

const usualFolder = (name: string) => {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", name);
  if (process.platform === "win32") return join(APPDATA ?? join(homedir(), "AppData", "Roaming"), name);
  // With `||`, an empty XDG_CONFIG_HOME counts as unset; otherwise the path would become relative
  // to the working directory.
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), name);
};

export type PageServer = (url: string) => Promise<PageResponse>;

/** The program itself: all of `ShellApp` that needs no window. */
export const createApp = (
  { name, version, packaged, resourcesDirectory }: ShellOptions,
  events: Emitter<AppEvents>,
  parts: {
    start: () => Promise<void>;
    quit: () => void;
    goesOn: () => Promise<void>;
    servePages: (handler: PageServer) => void;
  },
): ShellApp => {
  let folder = usualFolder(name);
  const dataDirectory = () => {
    // An existing folder is no error and keeps the mode it has; 0o700 applies only to what is made
    // here.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return folder;
  };
  // Leaves out the executable and the script.
  const args = process.argv.slice(2);

  return {
    packaged,
    store: "none",
    version,
    platform: process.platform === "darwin" || process.platform === "win32" ? process.platform : "linux",
    arch: process.arch,
    arguments: args,
    resourcesDirectory,
    dataDirectory,
    // Touches no disk: the new folder is made when `dataDirectory` is next called.
    setDataDirectory: (path) => {
      folder = path;
    },
    requestSingleInstance: () =>
      claimInstance(dataDirectory(), { args, workingDirectory: process.cwd() }, async (start) => {
        // Listeners hear of the other start only once this has resolved; if it rejects, the event
        // is not raised.
        await parts.goesOn();
        events.emit("second-instance", [...start.args], start.workingDirectory);
      }),
    // The task bar groups by the windows' class.
    setUserModelId: () => {},
    on: (event, listener) => events.on(event, listener),
    preferredLanguages,
    locale: () => Intl.DateTimeFormat().resolvedOptions().locale,
    ...parts,
  };
};
