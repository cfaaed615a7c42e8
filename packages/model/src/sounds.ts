import { SOUND_IDS, type SoundId, type TrackModel } from "./records/track.ts";
import { isBassTrack, trackKind } from "./tracks.ts";

/** What the track sounds like; the song keeps its pedalboards by it. */
export function soundOf(track: Sounding): SoundId {
  const kind = trackKind(track);
  if (kind === "percussion") return "percussion";
  const sound = stringSoundOfProgram(track.midiProgram, isBassTrack(track));
  return kind === "strings" || DISTORTED.includes(sound) ? sound : "synthesized";
}

type Sounding = Pick<TrackModel, "isPercussion" | "tuning" | "midiProgram">;

/** Without their amplifier these would be other instruments, so they have it on a staff, too. */
const DISTORTED: readonly SoundId[] = ["overdriveGuitar", "distortionGuitar"];

/**
 * What holds its notes sounds on tablature as anywhere else. Other programs that name no string instrument sound like a
 * clean guitar, or a finger bass.
 */
const stringSoundOfProgram = (program: number, isBass: boolean): SoundId =>
  PROGRAM_SOUNDS[Math.trunc(program)] ??
  (isHeld(program) ? "synthesized" : isBass ? "fingerBass" : "cleanGuitar");

const PIZZICATO = 45;

/** Organs and accordions; bowed strings, choirs, winds and synthesizers. */
const isHeld = (program: number): boolean =>
  (program >= 16 && program < 24) || (program >= 40 && program < 104 && Math.trunc(program) !== PIZZICATO);

/** The sound of a string track by its General MIDI program. */
const PROGRAM_SOUNDS: Readonly<Partial<Record<number, SoundId>>> = {
  15: "pluckedOther",
  24: "nylonGuitar",
  25: "steelGuitar",
  26: "jazzGuitar",
  27: "cleanGuitar",
  28: "mutedGuitar",
  29: "overdriveGuitar",
  30: "distortionGuitar",
  31: "harmonicsGuitar",
  32: "acousticBass",
  33: "fingerBass",
  34: "pickBass",
  35: "fretlessBass",
  36: "slapBass",
  37: "slapBass",
  38: "synthBass",
  39: "synthBass",
  46: "pluckedOther",
  104: "pluckedOther",
  105: "pluckedOther",
  106: "pluckedOther",
  107: "pluckedOther",
  108: "pluckedOther",
};

export const isSoundId = (value: unknown): value is SoundId => SOUND_IDS.includes(value as SoundId);

export const instrumentKindOf = (track: Sounding): InstrumentKind => SOUND_INSTRUMENT_KINDS[soundOf(track)];

/** The kinds with strings to pluck: all but synthesized instruments and percussion. */
export const isStringInstrument = (kind: InstrumentKind): boolean =>
  kind !== "synthesized" && kind !== "percussion";

/** The families of instruments that sounds belong to. */
const INSTRUMENT_KINDS = [
  "electricGuitar",
  "steelGuitar",
  "nylonGuitar",
  "pluckedOther",
  "electricBass",
  "acousticBass",
  "synthesized",
  "percussion",
] as const;

export type InstrumentKind = (typeof INSTRUMENT_KINDS)[number];

/** The family of instruments of each sound. */
export const SOUND_INSTRUMENT_KINDS: Readonly<Record<SoundId, InstrumentKind>> = {
  cleanGuitar: "electricGuitar",
  jazzGuitar: "electricGuitar",
  mutedGuitar: "electricGuitar",
  overdriveGuitar: "electricGuitar",
  distortionGuitar: "electricGuitar",
  harmonicsGuitar: "electricGuitar",
  steelGuitar: "steelGuitar",
  nylonGuitar: "nylonGuitar",
  pluckedOther: "pluckedOther",
  fingerBass: "electricBass",
  pickBass: "electricBass",
  fretlessBass: "electricBass",
  slapBass: "electricBass",
  synthBass: "electricBass",
  acousticBass: "acousticBass",
  synthesized: "synthesized",
  percussion: "percussion",
};
