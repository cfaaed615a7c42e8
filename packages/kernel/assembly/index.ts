/** How many samples one excitation may have. */
export function excitation_capacity(): i32 {
  return 16384;
}
