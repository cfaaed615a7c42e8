import { useEffect, useRef } from "react";
import { songOnItsWay } from "../files/index.ts";
import { readResolvedTheme, windowStore } from "../state/index.ts";

/**
 * The day's light on the bench, and two slow waves that come to rest. Only decoration, so it waits until the rest has
 * been painted.
 */
export function WelcomeAmbient() {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const element = canvas.current!;
    const startedAt = performance.now();
    let stop = () => {};
    // Called by the size observer at the start. The frame after the next will do: its large gradients would keep what
    // can be clicked from being painted.
    const restart = () => {
      stop();
      const inNextFrame = (act: () => void) => {
        const request = requestAnimationFrame(act);
        stop = () => cancelAnimationFrame(request);
      };
      inNextFrame(() =>
        inNextFrame(() => {
          stop = animate(element, startedAt);
        }),
      );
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

  const move = () => {
    const seconds = Math.min((performance.now() - startedAt) / 1000, SECONDS_TO_REST);
    // Ever slower: nobody sees them stop.
    draw(seconds - seconds ** 2 / (2 * SECONDS_TO_REST));
    if (seconds === SECONDS_TO_REST) stop();
  };
  const stop = () => clearInterval(timer);
  const go = () => {
    stop();
    if (document.hasFocus()) timer = window.setInterval(moveOn, FRAME_MS);
  };
  /** A slow computer needs all it has for the song that takes the screen's place. */
  const moveOn = () => {
    if (!songOnItsWay() && windowStore.getState().isStartScreen) move();
  };
  let timer = 0;
  go();
  move();
  window.addEventListener("focus", go);
  window.addEventListener("blur", stop);
  return () => {
    stop();
    window.removeEventListener("focus", go);
    window.removeEventListener("blur", stop);
  };
}

/** The waves are slow: they need no more frames than a film. */
const FRAME_MS = 42;

const SECONDS_TO_REST = 8;

/** Colours of the background in one theme. */
interface AmbientPalette {
  /** Decimal channels: "44,42,38". */
  readonly staff: string;
  readonly staffAlpha: number;
  readonly waveBlue: string;
  readonly waveTeal: string;
  readonly waveBlueAlpha: number;
  readonly waveTealAlpha: number;
  readonly glowAlpha: number;
}

const AMBIENT_PALETTES: Readonly<Record<"light" | "dark", AmbientPalette>> = {
  light: {
    staff: "44,42,38",
    staffAlpha: 0.06,
    waveBlue: "#2f6bed",
    waveTeal: "#4ecdb4",
    waveBlueAlpha: 0.12,
    waveTealAlpha: 0.13,
    glowAlpha: 0.055,
  },
  dark: {
    staff: "236,236,234",
    staffAlpha: 0.05,
    waveBlue: "#4c8dfc",
    waveTeal: "#4ecdb4",
    waveBlueAlpha: 0.16,
    waveTealAlpha: 0.15,
    glowAlpha: 0.09,
  },
};

type Canvas2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** What stands still: the stave lines and the coloured light. */
function drawStaffAmbient(context: Canvas2D, width: number, height: number, palette: AmbientPalette): void {
  context.fillStyle = `rgba(${palette.staff},${palette.staffAlpha})`;
  for (const share of STAVES) context.fillRect(0, Math.round(height * share), width, 1);
  const radius = 0.44 * Math.max(width, height);
  for (const { color, x, y } of GLOWS)
    drawGlow(context, x * width, y * height, radius, color, palette.glowAlpha);
}

/** Places are shares of the width and the height. */
const STAVES = [0.16, 0.27, 0.38, 0.52, 0.63, 0.74, 0.85];
const GLOWS = [
  { color: "#e6c33f", x: 0.05, y: 0.08 },
  { color: "#4ecdb4", x: 0.97, y: 0.12 },
  { color: "#e83f5e", x: 0.04, y: 0.95 },
  { color: "#4a6da8", x: 0.96, y: 0.9 },
];

/** The two waves, `seconds` after the start. */
function drawWaves(
  context: Canvas2D,
  width: number,
  height: number,
  palette: AmbientPalette,
  seconds: number,
): void {
  const amplitude = Math.min(46, 0.06 * height);
  context.lineWidth = 1.5;
  context.lineJoin = "round";
  context.strokeStyle = hexToRgba(palette.waveBlue, palette.waveBlueAlpha);
  drawWave(context, width, { baseline: 0.44 * height, amplitude, cycles: 1.4, phase: 0.05 * seconds });
  context.strokeStyle = hexToRgba(palette.waveTeal, palette.waveTealAlpha);
  drawWave(context, width, {
    baseline: 0.56 * height,
    amplitude: 0.9 * amplitude,
    cycles: 1.15,
    phase: 1.2 - 0.038 * seconds,
  });
}

interface Wave {
  readonly baseline: number;
  readonly amplitude: number;
  /** Across the whole width. */
  readonly cycles: number;
  readonly phase: number;
}

function drawWave(context: Canvas2D, width: number, { baseline, amplitude, cycles, phase }: Wave): void {
  context.beginPath();
  for (let x = 0; x < width + WAVE_STEP; x += WAVE_STEP) {
    const angle = (2 * Math.PI * cycles * x) / width;
    const swing = Math.sin(angle + phase) + 0.32 * Math.sin(2 * angle - 1.2 * phase);
    context.lineTo(x, baseline + amplitude * swing);
  }
  context.stroke();
}

const WAVE_STEP = 6;

function drawGlow(
  context: Canvas2D,
  x: number,
  y: number,
  radius: number,
  color: string,
  alpha: number,
): void {
  const light = context.createRadialGradient(x, y, 0, x, y, radius);
  light.addColorStop(0, hexToRgba(color, alpha));
  light.addColorStop(1, hexToRgba(color, 0));
  context.fillStyle = light;
  context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
}

/** Three or six hex digits, with or without the "#". */
function hexToRgba(color: string, alpha: number): string {
  const digits = color.replace("#", "");
  const full = digits.length === 3 ? digits.replace(/./g, "$&$&") : digits;
  const channels = [0, 2, 4].map((at) => Number.parseInt(full.slice(at, at + 2), 16));
  return `rgba(${channels.join(",")},${alpha})`;
}
