import type { NoticeChannel, RequestChannel } from "@quavrelle/bridge";
import type { PageChannels, ShellWindow } from "@quavrelle/shell/api";

/** The main process's end of the channel table. */
export interface DocumentChannels {
  /** Answers a request; what the handler throws reaches the page as its message. */
  answer<Payload, Result>(
    channel: RequestChannel<Payload, Result>,
    handler: (payload: Payload, from: ShellWindow) => Result | Promise<Result>,
  ): void;
  listen<Payload>(
    channel: NoticeChannel<Payload>,
    listener: (payload: Payload, from: ShellWindow) => void,
  ): void;
}

/** Hears document windows only: whatever else can speak on the shell's channels gets no answer. */
export const createDocumentChannels = (
  channels: PageChannels,
  isDocumentWindow: (window: ShellWindow) => boolean,
): DocumentChannels => ({
  answer: (channel, handler) =>
    channels.handle(channel, (from, payload) => {
      if (!isDocumentWindow(from)) throw new Error("Not a document window");
      return handler(payload as Parameters<typeof handler>[0], from);
    }),
  listen: (channel, listener) =>
    channels.on(channel, (from, payload) => {
      if (isDocumentWindow(from)) listener(payload as Parameters<typeof listener>[0], from);
    }),
});
