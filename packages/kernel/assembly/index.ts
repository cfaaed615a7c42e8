import { LowPass } from "./low-pass";
import { scramble, bipolar, nextRandom } from "./random";
const pool: usize = memory.data(3 * offsetof<LowPass>(), 16);
export function t(x: f64): f64 {
  const l = changetype<LowPass>(pool + offsetof<LowPass>());
  l.reset(); l.tune(x, 48000, 1);
  return l.next(1) + bipolar(nextRandom(scramble(2)));
}
