export { drum_capacity, drum_hit, drum_ptr } from "./drums/drum-hit";
export {
  default_pluck_noise_mix,
  excitation,
  excitation_capacity,
  excitation_ptr,
  rng_fill_u32,
} from "./strings/excitation";
export {
  rt_active_mask,
  rt_bend,
  rt_clear_scratch,
  rt_force_stop,
  rt_init,
  rt_max_outputs,
  rt_max_quantum,
  rt_pluck,
  rt_reexcite,
  rt_release,
  rt_releasing_mask,
  rt_render,
  rt_scratch_ptr,
  rt_set_tone,
  rt_slots,
} from "./strings/slots";
export { instrument_base_len, pluck_variant_len, sound_override_len } from "./strings/table-sizes";
export { offline_pluck, pluck_capacity, pluck_ptr } from "./strings/whole-pluck";
