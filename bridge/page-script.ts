import { type IpcChannels, ipcChannels } from "./channels.ts";
import { createIpcClient, type IpcClient, type PageTransport } from "./client.ts";

/**
 * Puts the bridge object on the page, and what the window was told about its system and its build, such as
 * "--quavrelle-os=linux", on the page's root element: as `data-os`.
 */
const install = (
  transport: PageTransport & { arguments: readonly string[] },
  createClient: (transport: PageTransport, channels: IpcChannels) => IpcClient,
  channels: IpcChannels,
) => {
  try {
    const value = createClient(transport, channels);
    Object.defineProperty(window, "quavrelle", { value, enumerable: true });
  } catch (error) {
    console.error("[preload] could not expose the API:", error);
  }
  const prefix = "--quavrelle-";
  const facts = transport.arguments
    .filter((argument) => argument.startsWith(prefix))
    .map((argument) => argument.slice(prefix.length).split(/=(.*)/s));
  document.addEventListener("DOMContentLoaded", () => {
    Object.assign(document.documentElement.dataset, Object.fromEntries(facts));
  });
};

/**
 * The source text of a function that gives a page its bridge object. The desktop shell calls it with a
 * transport before any of the page's own code; it holds its own copy of the channel table.
 */
export const bridgeScript = `(transport) => (${install})(transport, ${createIpcClient}, ${JSON.stringify(ipcChannels)})`;
