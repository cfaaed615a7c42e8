/** Samples of one delay line: 6 ms at the highest rates. A power of two. */
const LINE_LENGTH: i32 = 2048;
const MASK: i32 = LINE_LENGTH - 1;
const FEEDBACK: f64 = 0.6;

/** One passage through the wood: it comes back again and again, without favouring any pitch. */
class Passage {
  private readonly line: usize = heap.alloc(<usize>LINE_LENGTH * sizeof<f32>());
  private delay: i32 = 1;
  private head: i32 = 0;

  start(seconds: f64, sampleRate: f64): void {
    memory.fill(this.line, 0, <usize>LINE_LENGTH * sizeof<f32>());
    this.delay = min(max(<i32>(seconds * sampleRate), 1), MASK);
  }

  pass(samples: StaticArray<f64>, count: i32): void {
    const line = this.line;
    const delay = this.delay;
    let head = this.head;
    for (let i = 0; i < count; i++) {
      const old = <f64>load<f32>(line + ((<usize>((head - delay) & MASK)) << 2));
      const fresh = unchecked(samples[i]) + FEEDBACK * old;
      store<f32>(line + ((<usize>(head & MASK)) << 2), <f32>fresh);
      unchecked((samples[i] = old - FEEDBACK * fresh));
      head++;
    }
    this.head = head & MASK;
  }
}

/**
 * The top of an acoustic guitar, as far as it spreads a string's sharp pulses in time. It leaves all pitches as
 * loud as they are: the tone of the body comes later.
 */
export class Soundboard {
  private readonly first: Passage = new Passage();
  private readonly second: Passage = new Passage();
  private readonly third: Passage = new Passage();
  private readonly fourth: Passage = new Passage();

  start(sampleRate: f64): void {
    this.first.start(0.00083, sampleRate);
    this.second.start(0.00147, sampleRate);
    this.third.start(0.00261, sampleRate);
    this.fourth.start(0.00443, sampleRate);
  }

  pass(samples: StaticArray<f64>, count: i32): void {
    this.first.pass(samples, count);
    this.second.pass(samples, count);
    this.third.pass(samples, count);
    this.fourth.pass(samples, count);
  }
}
