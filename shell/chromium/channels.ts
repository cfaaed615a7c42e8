/*
 * Joins the host to its windows by channel name: the host registers a function, and a window's
 * message finds it when it arrives.
 */
import type { PageChannels, ShellWindow } from "../api.ts";

type Handler = Parameters<PageChannels["handle"]>[1];
type Listener = Parameters<PageChannels["on"]>[1];

/** The host's handlers, and the windows' way to them. */
export const createChannels = () => {
  const handlers = new Map<string, Handler>();
  const listeners = new Map<string, Listener>();
  return {
    forHost: {
      // One handler for each channel: a second registration replaces the first.
      handle: (channel, handler) => handlers.set(channel, handler),
      on: (channel, listener) => listeners.set(channel, listener),
    } satisfies PageChannels,
    forWindows: {
      request: (from: ShellWindow, channel: string, payload: unknown) => {
        const handler = handlers.get(channel);
        // Thrown at once and not as a rejected promise, since this function isn't async.
        if (!handler) throw new Error(`Nobody answers "${channel}".`);
        return handler(from, payload);
      },
      notice: (from: ShellWindow, channel: string, payload: unknown) =>
        listeners.get(channel)?.(from, payload),
    },
  };
};
