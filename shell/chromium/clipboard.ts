import type { Clipboard } from "../api.ts";
import type { Browser } from "./browser.ts";
import type { Session } from "./cdp.ts";
import { evaluate, navigate } from "./drive.ts";
import { CLIPBOARD_ORIGIN } from "./origin.ts";

/**
 * The system's clipboard, through a page that nobody sees on an origin of its own: the program's pages
 * need no leave to read it.
 */
export const createClipboard = (browser: () => Promise<Browser>): Clipboard & { prepare(): void } => {
  const open = async () => {
    const { session, attach } = await browser();
    await Promise.all(
      ["clipboard-read", "clipboard-write"].map((name) =>
        session.send("Browser.setPermission", {
          origin: CLIPBOARD_ORIGIN,
          permission: { name },
          setting: "granted",
        }),
      ),
    );
    const { targetId } = await session.send("Target.createTarget", { url: "about:blank", hidden: true });
    const page = await attach(targetId);
    await navigate(page, `${CLIPBOARD_ORIGIN}/`);
    await page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    return page;
  };

  let page: Promise<Session> | null = null;
  const opened = () => {
    page ??= open().catch((error) => {
      page = null;
      throw error;
    });
    return page;
  };
  return {
    /** Opens the page ahead of its first use, which would wait for it. */
    prepare: () => {
      opened().catch(() => {});
    },
    readText: async () => evaluate(await opened(), "navigator.clipboard.readText()"),
    writeText: async (text) =>
      evaluate(await opened(), `navigator.clipboard.writeText(${JSON.stringify(text)})`),
  };
};
