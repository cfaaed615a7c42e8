import type { Protocol } from "devtools-protocol";
import type { Rect, WindowOptions } from "../api.ts";
import type { Session } from "./cdp.ts";

/** A window may be made smaller than allowed until the user has let go of its border for this long. */
const SETTLED_MS = 300;

/** Where a window stands on the display, as far as the browser says: it reports no changes by itself. */
export class Placement {
  readonly #browser: Session;
  readonly #options: WindowOptions;
  readonly #changed: () => void;
  #windowId = 0;
  #last = "";
  #settling: NodeJS.Timeout | undefined;
  state: Protocol.Browser.WindowState = "normal";
  /** Also while a maximised window is minimised. */
  isMaximised = false;
  /** The last bounds in state "normal"; the browser does not tell them in any other. */
  normal: Rect;

  constructor(browser: Session, options: WindowOptions, changed: () => void) {
    this.#browser = browser;
    this.#options = options;
    this.#changed = changed;
    const { x = 0, y = 0, width, height } = options;
    this.normal = { x, y, width, height };
  }

  async start(targetId: string): Promise<void> {
    const { x, y, width, height, maximised } = this.#options;
    this.#windowId = (await this.#browser.send("Browser.getWindowForTarget", { targetId })).windowId;
    await this.set({ ...(x !== undefined && y !== undefined && { left: x, top: y }), width, height });
    if (maximised) await this.set({ windowState: "maximized" });
  }

  /** Does nothing when the window has gone. */
  async set(bounds: Protocol.Browser.Bounds): Promise<void> {
    const windowId = this.#windowId;
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds }).catch(() => {});
    await this.read();
  }

  async read(): Promise<void> {
    const windowId = this.#windowId;
    const answer = await this.#browser.send("Browser.getWindowBounds", { windowId }).catch(() => null);
    if (!answer) return;
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = "normal" } = answer.bounds;
    this.state = windowState;
    if (windowState !== "minimized") this.isMaximised = windowState === "maximized";
    if (windowState === "normal") this.normal = { x, y, width, height };
    const text = JSON.stringify(answer.bounds);
    if (text === this.#last) return;
    this.#last = text;
    this.#changed();
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => this.#keepMinimum(), SETTLED_MS);
  }

  async centreContent(width: number, height: number, aroundContent: number): Promise<void> {
    const windowId = this.#windowId;
    await this.#browser.send("Browser.setContentsSize", { windowId, width, height: height + aroundContent });
    const { screenInfos } = await this.#browser.send("Emulation.getScreenInfos");
    await this.read();
    const display = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0]!;
    await this.set({
      left: Math.round(display.availLeft + (display.availWidth - this.normal.width) / 2),
      top: Math.round(display.availTop + (display.availHeight - this.normal.height) / 2),
    });
  }

  end(): void {
    clearTimeout(this.#settling);
  }

  #keepMinimum(): void {
    const { minWidth = 0, minHeight = 0 } = this.#options;
    const { width, height } = this.normal;
    if (this.state !== "normal" || (width >= minWidth && height >= minHeight)) return;
    this.set({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }
}
