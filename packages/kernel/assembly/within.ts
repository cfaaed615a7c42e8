/** The value, or the nearest limit. */
export function within(value: f64, lowest: f64, highest: f64): f64 {
  return min(max(value, lowest), highest);
}
