import "../../styles/index.css";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { onTestFinished } from "vitest";

/** Shows an element in the page until the test ends. Gives a function that shows another in its place. */
export function show(element: ReactNode): (next: ReactNode) => void {
  const container = document.createElement("div");
  document.body.append(container);
  const root = createRoot(container);
  const render = (next: ReactNode) => flushSync(() => root.render(next));
  render(element);
  onTestFinished(() => {
    root.unmount();
    container.remove();
  });
  return render;
}

/** Presses Enter or Escape the way an input method does while text is being composed. */
export function pressWhileComposing(key: string): KeyboardEvent {
  const event = new KeyboardEvent("keydown", { key, isComposing: true, bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(event);
  return event;
}
