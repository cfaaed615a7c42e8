import type { Rect, ShellWindow } from "@quavrelle/shell/api";
import { isRecord } from "../files/read.ts";
import { readAllSettings, writeSetting } from "../stores/settings.ts";

/** Where the window was when it was not maximised. Without a place, the platform finds one. */
export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
  isMaximized: boolean;
}

export const minimumSize = { width: 1024, height: 700 };
const defaultWindowBounds: WindowBounds = { width: 1280, height: 840, isMaximized: false };

const saveDelay = 400;
const visibleEdge = 100;

/** Only on Linux does the title bar lie outside of a window's bounds. */
const titleBarHeight = () => (process.platform === "linux" ? 32 : 0);

/** The bounds of the last time where they still show, else those of a first window; fitted into the display. */
export const loadWindowBounds = async (
  settingsFile: string,
  workAreas: () => Promise<Rect[]>,
): Promise<WindowBounds> => {
  try {
    const [settings, areas] = await Promise.all([readAllSettings(settingsFile), workAreas()]);
    const stored = parseWindowBounds(settings.windowBounds);
    const bounds = stored && isBoundsVisible(stored, areas) ? stored : defaultWindowBounds;
    const display = displayOf(bounds, areas);
    return display ? fitInto(display, bounds) : bounds;
  } catch (error) {
    console.error("[window] could not read the stored window state; using defaults:", error);
    return defaultWindowBounds;
  }
};

/** Saves the window's bounds a moment after each change, and when it closes. */
export const trackWindowState = (window: ShellWindow, settingsFile: string): void => {
  let timer: NodeJS.Timeout | undefined;
  const save = async () => {
    if (window.isDestroyed()) return;
    const bounds: WindowBounds = { ...window.normalBounds(), isMaximized: window.isMaximised() };
    await writeSetting(settingsFile, "windowBounds", bounds).catch((error) =>
      console.error("[window] could not save the window state:", error),
    );
  };
  window.on("bounds", () => {
    clearTimeout(timer);
    timer = setTimeout(save, saveDelay);
  });
  window.on("close", () => {
    clearTimeout(timer);
    save();
  });
};

/** The stored value as bounds, or null when it is none or too small. */
export const parseWindowBounds = (value: unknown): WindowBounds | null => {
  if (!isRecord(value)) return null;
  const { x, y, width, height, isMaximized } = value;
  if (!isFiniteNumber(width) || !isFiniteNumber(height)) return null;
  if (width < minimumSize.width || height < minimumSize.height) return null;
  return {
    ...(isFiniteNumber(x) && { x }),
    ...(isFiniteNumber(y) && { y }),
    width,
    height,
    isMaximized: isMaximized === true,
  };
};

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

/** Whether enough of the window would show on some display to get hold of it. */
export const isBoundsVisible = ({ x, y, width, height }: WindowBounds, workAreas: readonly Rect[]): boolean =>
  x === undefined ||
  y === undefined ||
  workAreas.some(
    (area) =>
      overlap(x, width, area.x, area.width) >= visibleEdge &&
      overlap(y, height, area.y, area.height) >= visibleEdge,
  );

/** The display that most of the window lies on; the first one for a window without a place. */
const displayOf = ({ x, y, width, height }: WindowBounds, workAreas: readonly Rect[]): Rect | undefined => {
  if (x === undefined || y === undefined) return workAreas[0];
  const shared = (area: Rect) =>
    Math.max(0, overlap(x, width, area.x, area.width)) * Math.max(0, overlap(y, height, area.y, area.height));
  return [...workAreas].sort((a, b) => shared(b) - shared(a))[0];
};

/**
 * Makes the window smaller and moves it where it would run off the display. Never makes it smaller than allowed: where
 * that is too large, as on an enlarged display, the window is maximised.
 */
const fitInto = (area: Rect, { x, y, isMaximized, ...size }: WindowBounds): WindowBounds => {
  const highest = area.height - titleBarHeight();
  const width = Math.max(minimumSize.width, Math.min(size.width, area.width));
  const height = Math.max(minimumSize.height, Math.min(size.height, highest));
  return {
    ...(x !== undefined && { x: Math.max(area.x, Math.min(x, area.x + area.width - width)) }),
    ...(y !== undefined && { y: Math.max(area.y, Math.min(y, area.y + area.height - height)) }),
    width,
    height,
    isMaximized: isMaximized || width > area.width || height > highest,
  };
};

const overlap = (start: number, length: number, otherStart: number, otherLength: number) =>
  Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart);

/** The size that a screen recording asks for, such as "1280x800"; null when it is malformed or too small. */
export const parseWindowSizeOverride = (
  text: string | undefined,
): { width: number; height: number } | null => {
  const [, width, height] = text?.trim().match(/^(\d{3,5})x(\d{3,5})$/) ?? [];
  const size = { width: Number(width), height: Number(height) };
  return size.width >= minimumSize.width && size.height >= minimumSize.height ? size : null;
};
