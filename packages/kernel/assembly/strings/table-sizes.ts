import { INSTRUMENT_COUNT, SOUND_COUNT } from "./sounds";
import { VARIANT_COUNT } from "./variants";

export function instrument_base_len(): i32 {
  return INSTRUMENT_COUNT;
}

export function sound_override_len(): i32 {
  return SOUND_COUNT;
}

export function pluck_variant_len(): i32 {
  return VARIANT_COUNT;
}
