/*
 * Joins a test straight to the AI bridge of the window: the mcp functions of the fake bridge are
 * replaced, so that requests, cancellations and responses pass through local variables. A call
 * goes out under a new id, waits in a map and settles when a response with that id comes back.
 * Exported files and recent files are kept in memory, where a test can look at them.
 */
import type { IpcClient, ToolCancel, ToolPayload, ToolRequest, ToolResponse } from "@quavrelle/bridge";
import { beforeEach } from "vitest";
import { type FakeBridge, installFakeBridge } from "../../editing/testing/fake-bridge.ts";
import { windowStore } from "../../state/index.ts";
import { startMcpBridge } from "../bridge.ts";

type Extras = Partial<Pick<ToolRequest, "client" | "hasRead" | "requireApproval" | "approvalBudgetMs">>;

/** An AI client at the open window, without the main process between them. */
interface TestClient {
  readonly bridge: FakeBridge;
  /** The files that the window has listed as recent. */
  readonly recentFiles: readonly string[];
  /** Rejects with the error's text when the call is refused. */
  call(tool: string, args?: object, extras?: Extras): Promise<ToolPayload>;
  /** Gives up the call that was made last. */
  cancel(): void;
}

/** A client for each test of the file. */
export function connectClient(): () => TestClient {
  let client: TestClient;
  beforeEach(() => {
    client = installClient();
    // Vitest runs a function returned from beforeEach once the test is over. It is read after
    // installClient, which has just put this test's own teardown there.
    return end;
  });
  // A getter, since the client is made anew before each test and doesn't exist yet when
  // connectClient returns.
  return () => client;
}

let end: () => void = () => {};
let lastClient = 0;

function installClient(): TestClient {
  const bridge = installFakeBridge();
  windowStore.reset();
  const recentFiles: string[] = [];
  lastClient += 1;
  const name = `client ${lastClient}`;
  const answers = new Map<number, (response: ToolResponse) => void>();
  let lastId = 0;
  let request: (request: ToolRequest) => void = () => {};
  let cancel: (cancel: ToolCancel) => void = () => {};

  const main = globalThis.quavrelle as { -readonly [Group in keyof IpcClient]: IpcClient[Group] };
  main.mcp = {
    ...main.mcp,
    onRequest: (listener) => {
      request = listener;
      return () => {};
    },
    onCancel: (listener) => {
      cancel = listener;
      return () => {};
    },
    respond: (response) => answers.get(response.id)?.(response),
  };
  main.file = {
    ...main.file,
    export: async ({ path, bytes, failIfExists }) => {
      if (failIfExists && bridge.files.has(path)) throw new Error(`File already exists: ${path}`);
      // Decoded with one character per byte, so that binary content keeps its length as a string.
      bridge.files.set(path, new TextDecoder("latin1").decode(bytes));
      return { path, viaDialog: false };
    },
  };
  main.recent = {
    ...main.recent,
    add: async ({ path }) => {
      recentFiles.push(path);
      return [];
    },
  };

  // Comes after the replacements, so that the listeners it registers end up in request and cancel.
  end = startMcpBridge();

  return {
    bridge,
    recentFiles,
    call: async (tool, args = {}, extras = {}) => {
      lastId += 1;
      const id = lastId;
      const response = await new Promise<ToolResponse>((resolve) => {
        // Stored before the request goes out, so that even an answer given at once finds its
        // resolver.
        answers.set(id, resolve);
        request({ id, client: name, tool: tool as ToolRequest["tool"], args: { ...args }, ...extras });
      });
      if (!response.ok) throw new Error(`${response.error.code}: ${response.error.message}`);
      return response.result;
    },
    cancel: () => cancel({ id: lastId, reason: "withdrawn: the client cancelled the call" }),
  };
}
