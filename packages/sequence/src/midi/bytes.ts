import { clamp } from "@quavrelle/model";

type Bytes = readonly number[];

export const uint32 = (value: number): Bytes =>
  [value >>> 24, value >>> 16, value >>> 8, value].map((byte) => byte & 0xff);

export const uint16 = (value: number): Bytes => [(value >>> 8) & 0xff, value & 0xff];

/** A variable-length quantity: groups of seven bits, all but the last marked. */
export function encodeVlq(value: number): Bytes {
  const bytes = [value % 128];
  for (let rest = Math.floor(value / 128); rest > 0; rest = Math.floor(rest / 128)) {
    bytes.unshift(0x80 | (rest % 128));
  }
  return bytes;
}

/** What a data byte can hold. */
export const clamp7 = (value: number): number => clamp(Math.round(value), 0, 127);
