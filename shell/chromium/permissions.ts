import type { Session } from "./cdp.ts";
import { ORIGIN } from "./origin.ts";

type Decide = (permission: string, mediaTypes: string[] | undefined) => boolean;

/** What a page can ask for: the browser's name, and the question that decides it. */
const permissions: readonly [name: string, permission: string, mediaTypes?: string[]][] = [
  ["microphone", "media", ["audio"]],
  ["camera", "media", ["video"]],
  ["geolocation", "geolocation"],
  ["notifications", "notifications"],
  ["midi", "midi"],
  ["clipboard-read", "clipboard-read"],
  ["idle-detection", "idle-detection"],
  ["local-fonts", "local-fonts"],
  ["window-management", "window-management"],
  ["display-capture", "display-capture"],
];

/** The browser asks nobody while a page runs, so each question is answered ahead. */
export const applyPermissions = async (browser: Session, decide: Decide): Promise<void> => {
  await Promise.all(
    permissions.map(([name, permission, mediaTypes]) =>
      browser.send("Browser.setPermission", {
        origin: ORIGIN,
        permission: { name },
        setting: decide(permission, mediaTypes) ? "granted" : "denied",
      }),
    ),
  );
};
