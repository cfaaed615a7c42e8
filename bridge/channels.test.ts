/*
 * Runs the page's bridge object against a fake transport, built once straight from the channel
 * table and once from the script text, then checks the menu action ids for repeats. The fake
 * records each call with its channel name, so a missing or doubled wiring shows as a difference
 * from the table.
 */
import { expect, test, vi } from "vitest";
import { MENU_ACTION_IDS } from "./actions.ts";
import { ipcChannels } from "./channels.ts";
import { createIpcClient, type PageTransport } from "./client.ts";
import { bridgeScript } from "./page-script.ts";

const fakeTransport = () => {
  const listeners = new Map<string, (payload: unknown) => void>();
  const transport = {
    request: vi.fn<PageTransport["request"]>(async (channel) => `answer to ${channel}`),
    notice: vi.fn<PageTransport["notice"]>(),
    subscribe: vi.fn<PageTransport["subscribe"]>((channel, listener) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    }),
  };
  return { ...transport, arguments: ["--quavrelle-os=linux", "--quavrelle-manual=yes"], listeners };
};

test("every channel of the table is used by exactly one method of the bridge object", () => {
  const transport = fakeTransport();
  const client = createIpcClient(transport, ipcChannels);
  // One function fits every method: subscriptions take it as the listener, `settings.set` as the
  // key, and the others pass it on as payload.
  for (const group of Object.values(client))
    for (const method of Object.values(group)) (method as (argument: unknown) => unknown)(() => {});
  const used = [transport.request, transport.notice, transport.subscribe].flatMap((way) =>
    way.mock.calls.map(([channel]) => channel),
  );
  // Sorted, because the client's groups and the table differ in order; a channel wired twice would
  // stand here twice and fail.
  expect(used.toSorted()).toEqual(Object.values(ipcChannels).toSorted());
});

test("the script works as text alone, with nothing of its module around it", async () => {
  const transport = fakeTransport();
  const root = { dataset: {} as Record<string, string> };
  const page = {} as { quavrelle: ReturnType<typeof createIpcClient> };
  const document = { documentElement: root, addEventListener: (_: string, loaded: () => void) => loaded() };
  // A function made from text sees only globals and its two parameters, so a leftover reference to
  // a module import would throw here.
  new Function("window", "document", `return ${bridgeScript}`)(page, document)(transport);

  expect(await page.quavrelle.settings.set("theme", "dark")).toBe("answer to settings:set");
  expect(transport.request).toHaveBeenCalledWith("settings:set", { key: "theme", value: "dark" });
  expect(root.dataset).toEqual({ os: "linux", manual: "yes" });

  const heard = vi.fn();
  const off = page.quavrelle.menu.onAction(heard);
  transport.listeners.get("menu:action")?.("file.new");
  expect(heard).toHaveBeenCalledExactlyOnceWith("file.new");
  off();
  expect(transport.listeners.size).toBe(0);
});

test("no menu action stands twice", () => {
  expect(new Set(MENU_ACTION_IDS).size).toBe(MENU_ACTION_IDS.length);
});
