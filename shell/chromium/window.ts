import { existsSync, readFileSync } from "node:fs";
import type { EditCommandName, PrintJob, Rect, ShellWindow, WindowEvents, WindowOptions } from "../api.ts";
import type { FrameAnswers, FrameState } from "../frame/contract.ts";
import { printPdf } from "../system/printer.ts";
import type { Browser } from "./browser.ts";
import type { Session } from "./cdp.ts";
import { forwardConsole } from "./console.ts";
import { Emitter } from "./emitter.ts";
import { FrameLink } from "./frame-link.ts";
import { connectPages } from "./loaded-pages.ts";
import { privateUrl, publicUrl } from "./origin.ts";
import type { OutgoingBytes } from "./outgoing-bytes.ts";
import type { PageEnd, PageHandlers } from "./page-end.ts";
import { Placement } from "./placement.ts";

const CRASH_PAUSE_MS = 10_000;
/** A page that hangs must not keep its window for longer. */
const GOODBYE_MS = 2000;

/** What a window needs of the program around it. */
export interface WindowSurroundings {
  browser: Browser;
  outgoing: OutgoingBytes;
  /** For what the document says. */
  channels: {
    request(from: ShellWindow, channel: string, payload: unknown): unknown;
    notice(from: ShellWindow, channel: string, payload: unknown): void;
  };
  frameState(): Pick<FrameState, "menu" | "speech" | "title">;
  clickMenuItem(id: number): void;
  answerFrame: FrameAnswers;
  /** A document stands in its window. */
  documentLoaded(): void;
}

/**
 * A window of the browser. Its page is the shell's frame, with the document inside; it waits until `prepare` is done.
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
  readonly frame = new FrameLink();
  #document: PageEnd | undefined;
  #session!: Session;
  #pages: { end(): void } | undefined;
  #url: string | null = null;
  #focused = true;
  #destroyed = false;
  #going = false;
  #lastCrash = 0;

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
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      this.#try("Page.handleJavaScriptDialog", { accept: false });
      this.close();
    });
    // The browser asks before closing only where the user seems to have done something.
    session.on("Page.loadEventFired", () =>
      this.#try("Runtime.evaluate", { expression: "0", userGesture: true }),
    );
    session.on("Inspector.targetCrashed", () => {
      this.#events.emit("page-gone");
      // A page that crashes again at once would do so for ever.
      if (Date.now() - this.#lastCrash > CRASH_PAUSE_MS) this.#try("Page.reload");
      this.#lastCrash = Date.now();
    });

    const { outgoing } = this.#surroundings;
    const [pages] = await Promise.all([
      connectPages(session, {
        ...this.#options,
        outgoing,
        handlers: { frame: this.#frameHandlers, document: this.#documentHandlers },
        loaded: (role, page) => {
          if (role === "frame") {
            this.frame.connect(page);
            return;
          }
          if (this.#document) this.#events.emit("page-gone");
          this.#document = page;
        },
      }),
      session.send("Inspector.enable"),
      forwardConsole(session, (level, text) => this.#events.emit("console", level, text)),
      this.#placement.start(this.targetId),
    ]);
    this.#pages = pages;
  }

  /** For the frame, each time that its page is loaded. */
  frameState(): FrameState {
    const { backgroundColor = null, icon } = this.#options;
    return {
      ...this.#surroundings.frameState(),
      backgroundColor,
      isBare: this.isBare,
      url: this.#url,
      icon: icon && existsSync(icon) ? `data:;base64,${readFileSync(icon, "base64")}` : null,
    };
  }

  isDestroyed = () => this.#destroyed;
  /** Nothing can keep it any more: what is sent to its page may be lost. */
  isGoing = () => this.#going;
  isMaximised = () => this.#placement.isMaximised;
  isFocused = () => this.#focused && !this.#destroyed;
  normalBounds = () => this.#placement.normal;

  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]) {
    return this.#events.on(event, listener);
  }

  async load(url: string): Promise<void> {
    this.#url = privateUrl(url);
    await this.frame.ask("load", this.#url);
    this.#surroundings.documentLoaded();
  }

  uncovered(): Promise<void> {
    return this.frame.settled();
  }

  send(channel: string, payload?: unknown): void {
    this.#document?.push(channel, payload);
  }

  focus(): void {
    this.#try("Page.bringToFront");
  }

  /** Gives false when a listener wants the window to stay. */
  close(): boolean {
    if (this.#destroyed) return true;
    if (this.#events.prevented("close")) return false;
    this.destroy();
    return true;
  }

  async destroy(patience = GOODBYE_MS): Promise<void> {
    this.#going = true;
    await this.#document?.sayGoodbye(patience);
    const { session } = this.#surroundings.browser;
    await session.send("Target.closeTarget", { targetId: this.targetId }).catch(() => {});
  }

  setTitle(title: string): void {
    this.frame.tell("title", title);
  }

  /** The browser's windows have no such mark. */
  setDocumentEdited(): void {}

  async centreContent(width: number, height: number): Promise<Rect> {
    const nowhere = { x: 0, y: 0, width, height, pageHeight: height };
    const before = (await this.frame.ask("area", null)) ?? nowhere;
    await this.#placement.centreContent(width, height, before.pageHeight - before.height);
    const { pageHeight: _, ...area } = (await this.frame.ask("area", null)) ?? nowhere;
    return area;
  }

  editCommand(command: EditCommandName): void {
    this.#try("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
  }

  print(job: PrintJob): Promise<{ ok: boolean; reason?: string }> {
    return printPdf(job, (question) => this.frame.ask("print", question));
  }

  /** The browser has closed the window. */
  ended(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#placement.end();
    this.#pages?.end();
    this.frame.end();
    this.#events.emit("closed");
  }

  /** For what can fail only because the window has just gone. */
  #try(...call: Parameters<Session["send"]>): void {
    this.#session.send(...call).catch(() => {});
  }

  readonly #documentHandlers: PageHandlers = {
    request: (channel, payload) => this.#surroundings.channels.request(this, channel, payload),
    notice: (channel, payload) => this.#surroundings.channels.notice(this, channel, payload),
  };

  readonly #frameHandlers: PageHandlers = {
    request: (channel, payload) => {
      const { answerFrame } = this.#surroundings;
      return answerFrame[channel as keyof FrameAnswers](payload as never);
    },
    notice: (channel, payload) => {
      switch (channel) {
        case "ready":
          this.frame.listens();
          break;
        case "answer":
          this.frame.receiveAnswer(payload as { id: number; answer: unknown });
          break;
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
