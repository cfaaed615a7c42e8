import { randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import type { Protocol } from "devtools-protocol";
import type { EditCommandName, PrintJob, Rect, ShellWindow, WindowEvents, WindowOptions } from "../api.ts";
import type { FrameAnswers, FrameNotices, FrameQuestions, FrameState } from "../frame/contract.ts";
import { printPdf } from "../system/printer.ts";
import type { Browser } from "./browser.ts";
import type { Session } from "./cdp.ts";
import { forwardConsole } from "./console.ts";
import { Emitter } from "./emitter.ts";
import { ORIGIN, privateUrl, publicUrl } from "./origin.ts";
import { connectPage, type PageMessage } from "./page/connect.ts";
import { guardPage } from "./page/guard.ts";
import { type OutgoingBytes, PageEnd, type PageHandlers } from "./page-end.ts";
import { Placement } from "./placement.ts";

/** What a window needs of the program around it. */
export interface WindowSurroundings {
  browser: Browser;
  outgoing: OutgoingBytes;
  /** For what the document says. */
  channels: {
    request(from: ShellWindow, channel: string, payload: unknown): unknown;
    notice(from: ShellWindow, channel: string, payload: unknown): void;
  };
  frameState(): Pick<FrameState, "menu" | "texts" | "title">;
  clickMenuItem(id: number): void;
  answerFrame: FrameAnswers;
}

/**
 * A window of the browser. Its page is the shell's frame, with the document inside; the frame's page is
 * held back until `prepare` is done.
 */
export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  readonly targetId: string;
  /** Without menu bar and document, for one message. */
  readonly isBare: boolean;
  readonly #options: WindowOptions;
  readonly #surroundings: WindowSurroundings;
  readonly #placement: Placement;
  readonly #events = new Emitter<WindowEvents>();
  /** Names the browser's binding; no page can guess it. */
  readonly #key = `_${randomBytes(12).toString("hex")}`;
  /** The loaded pages by their script contexts. */
  readonly #pages = new Map<number, PageEnd>();
  #frame: PageEnd | undefined;
  #document: PageEnd | undefined;
  readonly #questions = new Map<number, (answer: unknown) => void>();
  #nextQuestion = 1;
  #session!: Session;
  #url: string | null = null;
  #focused = true;
  #destroyed = false;
  #reportStart!: () => void;
  /** Resolves when the frame stands, or the window has gone before. */
  readonly started = new Promise<void>((resolve) => {
    this.#reportStart = resolve;
  });

  constructor(
    id: number,
    targetId: string,
    options: WindowOptions,
    isBare: boolean,
    surroundings: WindowSurroundings,
  ) {
    this.id = id;
    this.targetId = targetId;
    this.#options = options;
    this.isBare = isBare;
    this.#surroundings = surroundings;
    this.#placement = new Placement(surroundings.browser.session, options, () => this.#events.emit("bounds"));
  }

  /** Puts everything in place that has to be there before the first line of any page runs. */
  async prepare(): Promise<void> {
    const session = await this.#surroundings.browser.attach(this.targetId);
    this.#session = session;
    session.on("Runtime.bindingCalled", (event) => this.#receive(event));
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      this.#pages.get(executionContextId)?.end();
      this.#pages.delete(executionContextId);
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      this.#try("Page.handleJavaScriptDialog", { accept: false });
      this.close();
    });
    // The browser asks before closing only where the user seems to have done something.
    session.on("Page.loadEventFired", () =>
      this.#try("Runtime.evaluate", { expression: "0", userGesture: true }),
    );
    session.on("Inspector.targetCrashed", () => this.#try("Page.reload"));

    const { bridgeScript, pageArguments = [] } = this.#options;
    const connecting = { key: this.#key, origin: ORIGIN, arguments: pageArguments };
    const scripts = [
      `(${connectPage})(${JSON.stringify(connecting)}, ${bridgeScript ?? "null"})`,
      `(${guardPage})(${JSON.stringify(ORIGIN)})`,
    ];
    await Promise.all([
      session.send("Page.enable"),
      session.send("Inspector.enable"),
      session.send("Runtime.addBinding", { name: this.#key }),
      forwardConsole(session, (level, text) => this.#events.emit("console", level, text)),
      ...scripts.map((source) => session.send("Page.addScriptToEvaluateOnNewDocument", { source })),
      this.#placement.start(this.targetId),
    ]);
  }

  isDestroyed = () => this.#destroyed;
  isMinimised = () => this.#placement.state === "minimized";
  isMaximised = () => this.#placement.state === "maximized";
  isFocused = () => this.#focused && !this.#destroyed;
  normalBounds = () => this.#placement.normal;

  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]) {
    return this.#events.on(event, listener);
  }

  async load(url: string): Promise<void> {
    this.#url = privateUrl(url);
    await this.ask("load", this.#url);
  }

  send(channel: string, payload?: unknown): void {
    this.#document?.push(channel, payload);
  }

  /** Tells the frame. */
  tell<N extends keyof FrameNotices>(name: N, value: FrameNotices[N]): void {
    this.#frame?.push(name, value);
  }

  /** Asks the frame, which may ask the user. Gives null when the window goes away meanwhile. */
  ask<Q extends keyof FrameQuestions>(
    name: Q,
    question: FrameQuestions[Q]["question"],
  ): Promise<FrameQuestions[Q]["answer"] | null> {
    return new Promise((resolve) => {
      if (this.#destroyed) return resolve(null);
      const id = this.#nextQuestion++;
      this.#questions.set(id, resolve as (answer: unknown) => void);
      this.#frame?.push("ask", { id, name, question });
    });
  }

  async focus(): Promise<void> {
    await this.#placement.read();
    if (this.isMinimised()) this.restore();
    this.#try("Page.bringToFront");
  }

  restore(): void {
    this.#placement.set({ windowState: "normal" });
  }

  maximise(): void {
    this.#placement.set({ windowState: "maximized" });
  }

  /** Gives false when a listener wants the window to stay. */
  close(): boolean {
    if (this.#destroyed) return true;
    if (this.#events.prevented("close")) return false;
    this.destroy();
    return true;
  }

  async destroy(): Promise<void> {
    await this.#document?.sayGoodbye();
    const { session } = this.#surroundings.browser;
    await session.send("Target.closeTarget", { targetId: this.targetId }).catch(() => {});
  }

  setTitle(title: string): void {
    this.tell("title", title);
  }

  /** The browser's windows have no such mark. */
  setDocumentEdited(): void {}

  async centreContent(width: number, height: number): Promise<Rect> {
    const nowhere = { x: 0, y: 0, width, height, pageHeight: height };
    const before = (await this.ask("area", null)) ?? nowhere;
    await this.#placement.centreContent(width, height, before.pageHeight - before.height);
    const { pageHeight: _, ...area } = (await this.ask("area", null)) ?? nowhere;
    return area;
  }

  editCommand(command: EditCommandName): void {
    this.#try("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
  }

  print(job: PrintJob): Promise<{ ok: boolean; reason?: string }> {
    return printPdf(job, (question) => this.ask("print", question));
  }

  /** The path of a file that the user chooses in the system's own dialog. */
  async chooseFile(extensions: readonly string[]): Promise<string | null> {
    const accept = extensions.map((extension) => `.${extension}`).join(",");
    const { result } = await this.#session.send("Runtime.evaluate", {
      userGesture: true,
      awaitPromise: true,
      expression: `new Promise((resolve) => {
        const input = document.createElement("input");
        input.type = "file";
        input.accept = ${JSON.stringify(accept)};
        input.onchange = () => resolve(input.files[0]);
        input.oncancel = () => resolve(null);
        input.click();
      })`,
    });
    if (!result.objectId) return null;
    return (await this.#session.send("DOM.getFileInfo", { objectId: result.objectId })).path;
  }

  /** The browser has closed the window. */
  ended(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#placement.end();
    for (const page of this.#pages.values()) page.end();
    for (const resolve of this.#questions.values()) resolve(null);
    this.#reportStart();
    this.#events.emit("closed");
  }

  /** For what can fail only because the window has just gone. */
  #try(...call: Parameters<Session["send"]>): void {
    this.#session.send(...call).catch(() => {});
  }

  #receive({ name, payload, executionContextId: context }: Protocol.Runtime.BindingCalledEvent): void {
    if (name !== this.#key) return;
    const known = this.#pages.get(context);
    if (known) {
      known.receive(payload);
      return;
    }
    const [, role] = JSON.parse(payload) as Extract<PageMessage, ["hello", unknown]>;
    const isFrame = role === "frame";
    const { outgoing } = this.#surroundings;
    const handlers = isFrame ? this.#frameHandlers : this.#documentHandlers;
    const page = new PageEnd(this.#session, context, this.#key, outgoing, handlers);
    this.#pages.set(context, page);
    if (isFrame) this.#frame = page;
    else this.#document = page;
  }

  readonly #documentHandlers: PageHandlers = {
    request: (channel, payload) => this.#surroundings.channels.request(this, channel, payload),
    notice: (channel, payload) => this.#surroundings.channels.notice(this, channel, payload),
  };

  readonly #frameHandlers: PageHandlers = {
    request: (channel, payload) => {
      const { frameState, answerFrame } = this.#surroundings;
      if (channel !== "start") return answerFrame[channel as keyof FrameAnswers](payload as never);
      const { backgroundColor = null, icon } = this.#options;
      const state: FrameState = {
        ...frameState(),
        ...{ backgroundColor, isBare: this.isBare, url: this.#url },
        icon: icon && existsSync(icon) ? `data:;base64,${readFileSync(icon, "base64")}` : null,
      };
      return state;
    },
    notice: (channel, payload) => {
      switch (channel) {
        case "ready":
          this.#reportStart();
          break;
        case "answer": {
          const { id, answer } = payload as { id: number; answer: unknown };
          this.#questions.get(id)?.(answer);
          this.#questions.delete(id);
          break;
        }
        case "click":
          this.#surroundings.clickMenuItem(payload as number);
          break;
        case "focus":
          this.#focused = payload === true;
          this.#events.emit(this.#focused ? "focus" : "blur");
          // Minimising takes the focus, and is told in no other way.
          this.#placement.read();
          break;
        case "bounds":
          this.#placement.read();
          break;
        case "open":
          this.#events.emit("new-window-request", publicUrl(payload as string));
          break;
        case "leave":
          this.#events.prevented("navigate", publicUrl(payload as string));
          break;
      }
    },
  };
}
