import { vi } from "vitest";

/** A window without a page. It finds an idle moment after so many milliseconds. */
export function stubWindow({ idleAfter = 0 } = {}): void {
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("requestIdleCallback", (act: () => void) => setTimeout(act, idleAfter));
}
