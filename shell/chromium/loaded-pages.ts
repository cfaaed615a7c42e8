import { randomBytes } from "node:crypto";
import type { WindowOptions } from "../api.ts";
import type { Session } from "./cdp.ts";
import { ORIGIN } from "./origin.ts";
import type { OutgoingBytes } from "./outgoing-bytes.ts";
import { connectPage, type PageMessage, type PageRole } from "./page/connect.ts";
import { guardPage } from "./page/guard.ts";
import { PageEnd, type PageHandlers } from "./page-end.ts";

interface LoadedPagesOptions extends Pick<WindowOptions, "bridgeScript" | "pageArguments"> {
  outgoing: OutgoingBytes;
  handlers: Record<PageRole, PageHandlers>;
  /** A page has been loaded; none of its own code has run yet. */
  loaded(role: PageRole, page: PageEnd): void;
}

/**
 * Gives every page that a window loads from now on its guards and its transport, and knows the loaded ones
 * by their script contexts.
 */
export const connectPages = async (
  session: Session,
  { bridgeScript, pageArguments = [], outgoing, handlers, loaded }: LoadedPagesOptions,
): Promise<{ end(): void }> => {
  const pages = new Map<number, PageEnd>();
  /** Names the browser's binding; no page can guess it. */
  const key = `_${randomBytes(12).toString("hex")}`;

  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: context }) => {
    if (name !== key) return;
    // After a crash the numbers of contexts begin anew.
    if (!payload.startsWith('["hello"')) {
      pages.get(context)?.receive(payload);
      return;
    }
    const [, role] = JSON.parse(payload) as Extract<PageMessage, ["hello", unknown]>;
    const page = new PageEnd(session, context, key, outgoing, handlers[role]);
    pages.set(context, page);
    loaded(role, page);
  });
  session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
    pages.get(executionContextId)?.end();
    pages.delete(executionContextId);
  });

  const options = { key, origin: ORIGIN, arguments: pageArguments };
  const scripts = [
    `(${connectPage})(${JSON.stringify(options)}, ${bridgeScript ?? "null"})`,
    `(${guardPage})(${JSON.stringify(ORIGIN)})`,
  ];
  await Promise.all([
    session.send("Page.enable"),
    session.send("Runtime.addBinding", { name: key }),
    ...scripts.map((source) => session.send("Page.addScriptToEvaluateOnNewDocument", { source })),
  ]);
  return {
    end: () => {
      for (const page of pages.values()) page.end();
    },
  };
};
