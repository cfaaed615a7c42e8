/** A second-order low-pass that stays calm while its cutoff moves. */
export class LowPass {
  private a1: f64;
  private a2: f64;
  private a3: f64;
  private s1: f64;
  private s2: f64;

  reset(): void {
    this.s1 = 0;
    this.s2 = 0;
  }

  /** `damping` is 1/Q. */
  tune(cutoff: f64, sampleRate: f64, damping: f64): void {
    const g = Math.tan(Math.PI * min(cutoff / sampleRate, 0.49));
    this.a1 = 1 / (1 + g * (g + damping));
    this.a2 = g * this.a1;
    this.a3 = g * this.a2;
  }

  next(x: f64): f64 {
    const v3 = x - this.s2;
    const v1 = this.a1 * this.s1 + this.a2 * v3;
    const v2 = this.s2 + this.a2 * this.s1 + this.a3 * v3;
    this.s1 = 2 * v1 - this.s1;
    this.s2 = 2 * v2 - this.s2;
    return v2;
  }
}
