import { isRecord } from "../plain-values.ts";
import type { PedalboardModel, PedalSlotModel } from "../records/pedalboard.ts";

/*
 * Whether stored pedalboards have the right form. A type or model that this program does not know passes:
 * a song from a later version keeps its pedals.
 */

const isName = (value: unknown): boolean => typeof value === "string" && value !== "";

export const isPedalSlotModel = (value: unknown): value is PedalSlotModel =>
  isRecord(value) &&
  isName(value.id) &&
  isName(value.type) &&
  isName(value.model) &&
  typeof value.bypass === "boolean" &&
  isRecord(value.params) &&
  Object.values(value.params).every(Number.isFinite);

export function isPedalboardModel(value: unknown): value is PedalboardModel {
  if (!isRecord(value)) return false;
  const chain = value.chain;
  return (
    Array.isArray(chain) &&
    chain.every(isPedalSlotModel) &&
    new Set(chain.map((slot) => slot.id)).size === chain.length
  );
}

/** Whether the value holds a board under each of its keys, whatever sounds the keys name. */
export const isPedalboardsRecord = (value: unknown): value is Readonly<Record<string, PedalboardModel>> =>
  isRecord(value) &&
  Object.entries(value).every(([sound, board]) => sound !== "" && isPedalboardModel(board));
