/*
 * Defines the address fields that tools share, built up from track to bar to beat by spreading.
 */
import { z } from "zod";

/** What several tools are given, with the words that clients read about it. */
const index = (description: string) => z.int().min(0).describe(description);

export const trackIndex = index("Track index (0-based)");

/**
 * Both ends count, so 0 to 0 is one bar.
 */
export const barRange = {
  fromBar: index("First bar (0-based, inclusive)"),
  toBar: index("Last bar (0-based, inclusive)"),
};

export const barAddress = {
  trackIndex,
  barIndex: index("Bar index (0-based; the bar number shown in the app minus 1)"),
};

/**
 * A call may omit voiceIndex and gets voice 0.
 */
export const beatAddress = {
  ...barAddress,
  voiceIndex: z.int().min(0).max(3).default(0).describe("Voice index (0-based; normally 0)"),
  beatIndex: index("Beat index within the bar (0-based)"),
};

/**
 * Counts from 1, unlike the indexes above.
 */
export const stringNumber = z
  .int()
  .min(1)
  .describe("String number (1 = the highest string = the top line of the tab staff)");
