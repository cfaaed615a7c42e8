import { isRecord } from "../plain-values.ts";
import type { TrackModel } from "../records/track.ts";
import type { SoundId } from "../tracks/sounds.ts";
import { instrumentKindOf, isStringInstrument, soundOf } from "../tracks/sounds.ts";

/** By the version of a stored model: what lifts it to the next one. The model may be broken. */
export const MIGRATIONS: Readonly<Partial<Record<number, (model: unknown) => unknown>>> = {
  1: migrateSongPedalboardToSounds,
};

/**
 * Version 1 kept one pedal chain for the whole song. Each string sound that the song uses gets it, unless
 * it has its own.
 */
export function migrateSongPedalboardToSounds(model: unknown): unknown {
  if (!isRecord(model) || !("pedalboard" in model)) return model;
  const { pedalboard, ...rest } = model;
  const sounds = Array.isArray(rest.tracks) ? rest.tracks.flatMap(stringSoundOf) : [];
  const chains = (sounds.length > 0 ? sounds : ["cleanGuitar"]).map((sound) => [sound, pedalboard]);
  const own = isRecord(rest.pedalboards) ? rest.pedalboards : {};
  return { ...rest, pedalboards: { ...Object.fromEntries(chains), ...own } };
}

/** The sound of a stored track, in a list; none when it has no strings or cannot be told. */
function stringSoundOf(value: unknown): SoundId[] {
  if (!isRecord(value)) return [];
  const track = value as unknown as TrackModel;
  try {
    return isStringInstrument(instrumentKindOf(track)) ? [soundOf(track)] : [];
  } catch {
    return [];
  }
}
