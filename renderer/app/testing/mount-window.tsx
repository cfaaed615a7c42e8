/*
 * Mounts the whole app for tests, with a main process that lives in memory. installFakeHost puts
 * its own parts into the client that the app talks to: channels carry messages to the window, and
 * arrays and mocks keep what the window sends back. mountWindow needs its order: the host first,
 * then the stores set back, then the start screen's reads, then the drawing. The returned unmount
 * undoes this and has to run before the next window is mounted.
 */
import "../../styles/index.css";
import type { IpcClient, MenuActionId, ToolCancel, ToolRequest, ToolResponse } from "@quavrelle/bridge";
import { act, type ReactNode, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { type Mock, vi } from "vitest";
import { scoreStore } from "../../editing/index.ts";
import { type FakeBridge, installFakeBridge } from "../../editing/testing/fake-bridge.ts";
import { uiSettingsStore, windowStore } from "../../state/index.ts";
import { App } from "../app.tsx";
import { AppErrorBoundary } from "../errors.tsx";
import { fillStartScreen } from "../start-screen.tsx";

/** What the main process can send to the window. */
export interface FakeHost extends FakeBridge {
  readonly chooseInMenu: (id: MenuActionId) => void;
  readonly openPath: (path: string) => void;
  readonly requestClose: () => void;
  readonly confirmClose: Mock<() => void>;
  readonly cancelClose: Mock<() => void>;
  /**
   * One entry for each call of setDirty, the latest last.
   */
  readonly titles: { dirty: boolean; title: string }[];
  readonly callTool: (request: ToolRequest) => void;
  readonly withdrawCall: (cancel: ToolCancel) => void;
  readonly responses: ToolResponse[];
  clipboard: string | Error;
}

/** Listeners of one channel, each called once for each message. */
function channel<Payload>() {
  // A Set, so a listener that is added twice is still called once.
  const listeners = new Set<(payload: Payload) => void>();
  return {
    send: (payload: Payload) => {
      for (const listener of listeners) listener(payload);
    },
    subscribe: (listener: (payload: Payload) => void) => {
      listeners.add(listener);
      // void drops the boolean of delete, so that the result can serve as the cleanup of an
      // effect.
      return () => void listeners.delete(listener);
    },
  };
}

function installFakeHost(): FakeHost {
  const menu = channel<MenuActionId>();
  const paths = channel<string>();
  const closing = channel<void>();
  const requests = channel<ToolRequest>();
  const withdrawals = channel<ToolCancel>();
  // Adds to the object of the fake bridge itself, so both names mean one host with the same files.
  const host: FakeHost = Object.assign(installFakeBridge(), {
    chooseInMenu: menu.send,
    openPath: paths.send,
    requestClose: closing.send,
    confirmClose: vi.fn<() => void>(),
    cancelClose: vi.fn<() => void>(),
    titles: [],
    callTool: requests.send,
    withdrawCall: withdrawals.send,
    responses: [],
    clipboard: "",
  });
  const client = globalThis.quavrelle!;
  // Object.assign replaces whole groups. Those that must keep the fake bridge's methods, file and
  // mcp, are therefore spread in first.
  const rest: Partial<IpcClient> = {
    file: { ...client.file, onOpenPath: paths.subscribe },
    settings: { getAll: async () => ({}), set: async () => {} },
    app: {
      setDirty: async (title) => void host.titles.push(title),
      notifyReady: () => {},
      setLocale: () => {},
    },
    menu: { onAction: menu.subscribe },
    window: {
      onCloseRequest: closing.subscribe,
      confirmClose: host.confirmClose,
      cancelClose: host.cancelClose,
    },
    clipboard: {
      writeText: async (text) => {
        // A test makes writing fail by putting an Error here.
        if (host.clipboard instanceof Error) throw host.clipboard;
        host.clipboard = text;
      },
      readText: async () => String(host.clipboard),
    },
    mcp: {
      ...client.mcp,
      onRequest: requests.subscribe,
      onCancel: withdrawals.subscribe,
      respond: (response) => void host.responses.push(response),
    },
    telemetry: {
      record: () => {},
      countEdit: () => {},
      // With this answer fillStartScreen leaves the telemetry notice hidden.
      control: async () => ({ available: false, enabled: false, showNotice: false }),
    },
  };
  Object.assign(client, rest);
  return host;
}

/** The whole window as the boot mounts it, with a main process in memory. `beside` is drawn with it. */
export async function mountWindow(
  beside: ReactNode,
  { hasHost = true } = {},
): Promise<{ host: FakeHost; unmount(): Promise<void> }> {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const host = installFakeHost();
  // Removed only now, because the host is installed and returned in either case.
  if (!hasHost) globalThis.quavrelle = undefined;
  // Must come before fillStartScreen, which writes into this store.
  windowStore.reset();
  uiSettingsStore.setState(uiSettingsStore.getInitialState(), true);
  const stopFilling = fillStartScreen();
  const element = document.body.appendChild(document.createElement("div"));
  const root = createRoot(element);
  await act(async () =>
    root.render(
      <StrictMode>
        <AppErrorBoundary>
          <App />
          {beside}
        </AppErrorBoundary>
      </StrictMode>,
    ),
  );
  return {
    host,
    unmount: async () => {
      // Comes first, so that a late answer can't write into the store of the next window.
      stopFilling();
      await act(async () => root.unmount());
      element.remove();
      scoreStore.setState(scoreStore.getInitialState(), true);
    },
  };
}
