import type { PedalSlotModel } from "@quavrelle/model";

/** A pedal of a song's own chain; its id starts with the song's name. */
export const slot = (
  id: string,
  type: string,
  model: string,
  params: Readonly<Record<string, number>>,
  bypass = false,
): PedalSlotModel => ({ id, type, model, bypass, params });
