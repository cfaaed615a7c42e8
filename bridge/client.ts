import type { IpcChannels, NoticeChannel, PushChannel, RequestChannel } from "./channels.ts";

/** How a page's words reach the main process; the desktop shell supplies it. */
export interface PageTransport {
  request(channel: string, payload: unknown): Promise<unknown>;
  notice(channel: string, payload: unknown): void;
  /** Calls the listener with each payload until the returned function is called. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
}

type Ask<Channel> =
  Channel extends RequestChannel<infer Payload, infer Result> ? (payload: Payload) => Promise<Result> : never;
type Tell<Channel> = Channel extends NoticeChannel<infer Payload> ? (payload: Payload) => void : never;
type Hear<Channel> =
  Channel extends PushChannel<infer Payload> ? (listener: (payload: Payload) => void) => () => void : never;

/**
 * The one way from a page to the main process, `window.quavrelle`. Requests reject with the main
 * process's error message; every `on…` returns the function that ends the subscription.
 */
export interface IpcClient {
  dialog: {
    /** Asks for one file and reads it; null when the user cancels. */
    openFile: Ask<IpcChannels["dialogOpenFile"]>;
    /** Asks for a place and writes there; null when the user cancels. */
    saveFile: Ask<IpcChannels["dialogSaveFile"]>;
  };
  file: {
    read: Ask<IpcChannels["fileRead"]>;
    /**
     * The file is either the old one or the new one, never a part. Gives where it is: when its folder has gone, the user
     * is asked for another one. Null when the user wants to keep what another program has written there, or gives up.
     */
    write: Ask<IpcChannels["fileWrite"]>;
    /** Leaves everything as it was, unless the file of this job stands already. */
    cancelWrite: Tell<IpcChannels["fileCancelWrite"]>;
    /** Writes to the path, or where the user chooses in builds that may not; null when cancelled. */
    export: Ask<IpcChannels["fileExport"]>;
    /** A document that the system wants opened. */
    onOpenPath: Hear<IpcChannels["fileOpenPath"]>;
  };
  autosave: {
    write: Ask<IpcChannels["autosaveWrite"]>;
    list: Ask<IpcChannels["autosaveList"]>;
    /** Null when there is none under the key. */
    read: Ask<IpcChannels["autosaveRead"]>;
    clear: Ask<IpcChannels["autosaveClear"]>;
  };
  recent: {
    /** The entries whose files exist. */
    list: Ask<IpcChannels["recentList"]>;
    add: Ask<IpcChannels["recentAdd"]>;
  };
  settings: {
    getAll: Ask<IpcChannels["settingsGetAll"]>;
    /** A value that JSON can't hold removes the key. */
    set(key: string, value: unknown): Promise<void>;
  };
  app: {
    /** A dirty window asks before it closes. */
    setDirty: Ask<IpcChannels["appSetDirty"]>;
    /** The page has subscribed: menu actions and open requests may come. */
    notifyReady: Tell<IpcChannels["appReady"]>;
    setLocale: Tell<IpcChannels["appSetLocale"]>;
  };
  audioInput: { setEnabled: Ask<IpcChannels["audioInputSetEnabled"]> };
  pdf: {
    /** The PDF is made ahead, so that the next two answer sooner if they are asked for the very same. */
    prepare: Tell<IpcChannels["pdfPrepare"]>;
    export: Ask<IpcChannels["pdfExport"]>;
    print: Ask<IpcChannels["pdfPrint"]>;
  };
  menu: { onAction: Hear<IpcChannels["menuAction"]> };
  window: {
    /** The window wants to close with unsaved changes: answer with one of the next two. */
    onCloseRequest: Hear<IpcChannels["windowCloseRequest"]>;
    confirmClose: Tell<IpcChannels["windowCloseConfirm"]>;
    cancelClose: Tell<IpcChannels["windowCloseCancel"]>;
  };
  edit: {
    /** Runs the command in the focused text field. */
    native: Tell<IpcChannels["editNative"]>;
  };
  clipboard: {
    writeText: Ask<IpcChannels["clipboardWriteText"]>;
    readText: Ask<IpcChannels["clipboardReadText"]>;
  };
  mcp: {
    onRequest: Hear<IpcChannels["mcpRequest"]>;
    onCancel: Hear<IpcChannels["mcpCancel"]>;
    respond: Tell<IpcChannels["mcpResponse"]>;
    control: Ask<IpcChannels["mcpControl"]>;
    exportExtension: Ask<IpcChannels["mcpExportExtension"]>;
  };
  telemetry: {
    record: Tell<IpcChannels["telemetryRecord"]>;
    countEdit: Tell<IpcChannels["telemetryCountEdit"]>;
    control: Ask<IpcChannels["telemetryControl"]>;
  };
  manual: { open: Tell<IpcChannels["appOpenManual"]> };
}

/**
 * Makes the page's bridge object. It runs in the page before any of the page's own code, as text:
 * so it may use nothing but its arguments.
 */
export const createIpcClient = (transport: PageTransport, channels: IpcChannels): IpcClient => {
  const ask =
    <Payload, Result>(channel: RequestChannel<Payload, Result>) =>
    (payload: Payload) =>
      transport.request(channel, payload) as Promise<Result>;
  const tell =
    <Payload>(channel: NoticeChannel<Payload>) =>
    (payload: Payload) =>
      transport.notice(channel, payload);
  const hear =
    <Payload>(channel: PushChannel<Payload>) =>
    (listener: (payload: Payload) => void) =>
      transport.subscribe(channel, (payload) => listener(payload as Payload));
  return {
    dialog: { openFile: ask(channels.dialogOpenFile), saveFile: ask(channels.dialogSaveFile) },
    file: {
      read: ask(channels.fileRead),
      write: ask(channels.fileWrite),
      cancelWrite: tell(channels.fileCancelWrite),
      export: ask(channels.fileExport),
      onOpenPath: hear(channels.fileOpenPath),
    },
    autosave: {
      write: ask(channels.autosaveWrite),
      list: ask(channels.autosaveList),
      read: ask(channels.autosaveRead),
      clear: ask(channels.autosaveClear),
    },
    recent: { list: ask(channels.recentList), add: ask(channels.recentAdd) },
    settings: {
      getAll: ask(channels.settingsGetAll),
      set: (key, value) => ask(channels.settingsSet)({ key, value }),
    },
    app: {
      setDirty: ask(channels.appSetDirty),
      notifyReady: tell(channels.appReady),
      setLocale: tell(channels.appSetLocale),
    },
    audioInput: { setEnabled: ask(channels.audioInputSetEnabled) },
    pdf: {
      prepare: tell(channels.pdfPrepare),
      export: ask(channels.pdfExport),
      print: ask(channels.pdfPrint),
    },
    menu: { onAction: hear(channels.menuAction) },
    window: {
      onCloseRequest: hear(channels.windowCloseRequest),
      confirmClose: tell(channels.windowCloseConfirm),
      cancelClose: tell(channels.windowCloseCancel),
    },
    edit: { native: tell(channels.editNative) },
    clipboard: { writeText: ask(channels.clipboardWriteText), readText: ask(channels.clipboardReadText) },
    mcp: {
      onRequest: hear(channels.mcpRequest),
      onCancel: hear(channels.mcpCancel),
      respond: tell(channels.mcpResponse),
      control: ask(channels.mcpControl),
      exportExtension: ask(channels.mcpExportExtension),
    },
    telemetry: {
      record: tell(channels.telemetryRecord),
      countEdit: tell(channels.telemetryCountEdit),
      control: ask(channels.telemetryControl),
    },
    manual: { open: tell(channels.appOpenManual) },
  };
};
