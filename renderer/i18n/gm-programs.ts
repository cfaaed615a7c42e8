import type { MessageKey } from "@quavrelle/i18n";

/** The families of General MIDI, eight programs each, in the order of their numbers. */
const FAMILIES = [
  "piano",
  "chromatic",
  "organ",
  "guitar",
  "bass",
  "strings",
  "ensemble",
  "brass",
  "reed",
  "pipe",
  "synthLead",
  "synthPad",
  "synthEffects",
  "ethnic",
  "percussive",
  "soundEffects",
] as const;

const FAMILY_SIZE = 8;

export const isGmProgram = (program: number): boolean =>
  Number.isInteger(program) && program >= 0 && program < FAMILIES.length * FAMILY_SIZE;

/** The message that names the program; undefined for a number that is none. */
export const gmProgramKey = (program: number): MessageKey | undefined =>
  isGmProgram(program) ? (`music.gm.${program}` as MessageKey) : undefined;

export interface GmFamily {
  readonly labelKey: MessageKey;
  readonly programs: readonly number[];
}

export const gmFamilyGroups = (): readonly GmFamily[] =>
  FAMILIES.map((family, index) => ({
    labelKey: `music.gmFamily.${family}`,
    programs: Array.from({ length: FAMILY_SIZE }, (_, offset) => index * FAMILY_SIZE + offset),
  }));
