import { useEffect, useRef } from "react";
import { readResolvedTheme } from "../styles/index.ts";
import { AMBIENT_PALETTES, drawStaffAmbient, drawWaves } from "./ambient-drawing.ts";

/** The waves are slow: they need no more frames than a film. */
const FRAME_MS = 42;

/** The day's light on the bench, and two slow waves. Only decoration. */
export function WelcomeAmbient() {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const element = canvas.current!;
    const startedAt = performance.now();
    let stop = () => {};
    // Called by the size observer at the start. The next frame will do: what can be clicked is seen first.
    const restart = () => {
      stop();
      const request = requestAnimationFrame(() => {
        stop = animate(element, startedAt);
      });
      stop = () => cancelAnimationFrame(request);
    };
    const theme = new MutationObserver(restart);
    theme.observe(document.documentElement, { attributeFilter: ["data-theme"] });
    const size = new ResizeObserver(restart);
    size.observe(element);
    return () => {
      theme.disconnect();
      size.disconnect();
      stop();
    };
  }, []);
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: this canvas takes no focus
  return <canvas ref={canvas} className="ambient" aria-hidden="true" />;
}

/** Draws the canvas in its present size and theme, and goes on until the function it gives is called. */
function animate(canvas: HTMLCanvasElement, startedAt: number): () => void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const context = canvas.getContext("2d");
  if (!context || width === 0 || height === 0) return () => {};
  const palette = AMBIENT_PALETTES[readResolvedTheme()];
  const ratio = Math.min(window.devicePixelRatio || 1, 2);
  canvas.width = Math.max(1, Math.round(width * ratio));
  canvas.height = Math.max(1, Math.round(height * ratio));

  // What stands still is painted once: large gradients are dear.
  const still = new OffscreenCanvas(canvas.width, canvas.height);
  const stillContext = still.getContext("2d")!;
  stillContext.scale(ratio, ratio);
  drawStaffAmbient(stillContext, width, height, palette);

  const draw = (seconds: number) => {
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, canvas.width, canvas.height);
    context.drawImage(still, 0, 0);
    context.scale(ratio, ratio);
    drawWaves(context, width, height, palette, seconds);
  };
  if (window.matchMedia("(prefers-reduced-motion: reduce)").matches) {
    draw(0);
    return () => {};
  }

  let drawnAt = performance.now();
  draw((drawnAt - startedAt) / 1000);
  let request = requestAnimationFrame(function frame(now) {
    if (now - drawnAt >= FRAME_MS) {
      draw((now - startedAt) / 1000);
      drawnAt = now;
    }
    request = requestAnimationFrame(frame);
  });
  return () => cancelAnimationFrame(request);
}
