import { type CursorPosition, toMainBeat } from "@quavrelle/model";

/** A grace step of the beat at the position. */
export const graceAt = (position: CursorPosition, step: number): CursorPosition => ({
  ...toMainBeat(position),
  isGrace: true,
  ...(step > 0 && { graceIndex: step }),
});
