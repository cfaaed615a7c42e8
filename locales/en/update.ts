import type { Messages } from "../catalogue.ts";

export const update = {
  "update.upToDate": "Quavrelle is up to date.",
  "update.available": "Version {version} is available.",
  "update.ready": "The update is ready to install.",
  "update.failed": "Could not check for updates.",
  "update.failed.detail": "The internet cannot be reached. Check the connection, then try again.",
  "update.upToDate.detail": "You are running version {version}.",
  "update.available.detail": "Download it now? You can keep working while it downloads.",
  "update.ready.detail":
    "Quavrelle needs to restart to finish installing. You can also let it install the next time you quit.",
  "update.button.download": "Download",
  "update.button.restart": "Restart Now",
  "update.button.later": "Later",
} satisfies Messages;
