import type { SongModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import type { SequenceVisual } from "@quavrelle/view";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { EngineMessage, SequencePort } from "../contracts/index.ts";
import { attachSequenceBridge, type PlaybackParts } from "./index.ts";

type Sent = EngineMessage & { readonly at: number };

/** Moves on by a quantum whenever it is asked, as the clock of real audio devices may within one task. */
const QUANTUM_SECONDS = 128 / 44_100;

/** An engine that writes down what it gets. */
class Recorder {
  readonly sent: Sent[] = [];
  silenced = 0;
  /** Seconds that the engine is ahead of the page's clock. */
  lead = 100;

  currentTime(): number {
    this.lead += QUANTUM_SECONDS / 1000;
    return this.lead + performance.now() / 1000;
  }

  handleMessages(messages: readonly EngineMessage[], atTime: number): void {
    for (const message of messages) this.sent.push({ ...message, at: Math.max(atTime, this.currentTime()) });
  }

  allNotesOff(): void {
    this.silenced += 1;
  }

  /** When each message of the kind is due, in seconds after the first. */
  times(kind: EngineMessage["kind"]): readonly number[] {
    const times = this.sent.filter((message) => message.kind === kind).map((message) => message.at);
    return times.map((time) => Math.round((time - times[0]!) * 1000) / 1000);
  }
}

let engine: Recorder;
let end: () => void;
beforeEach(() => {
  vi.useFakeTimers({
    toFake: ["requestAnimationFrame", "cancelAnimationFrame", "setTimeout", "clearTimeout", "performance"],
  });
  engine = new Recorder();
});
afterEach(() => {
  end();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function playerOf(model: SongModel, parts: Partial<PlaybackParts> = {}): SequencePort {
  const { port, detach } = attachSequenceBridge({
    getSong: () => model,
    getEngine: () => engine,
    isCountInEnabled: () => false,
    isMetronomeEnabled: () => false,
    visual: null,
    soundingFeed: () => {},
    onFailure: (error) => expect.fail(String(error)),
    ...parts,
  });
  end = detach;
  return port;
}

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);

test("notes sound in time, at any speed, until the song is over", () => {
  const port = playerOf(song("q q q q"));
  const states: boolean[] = [];
  port.onStateChange((isPlaying) => states.push(isPlaying));
  port.play();
  pass(0.6);
  port.setSpeed(0.5);
  pass(3);
  expect(engine.times("noteOn")).toEqual([0, 0.5, 1.4, 2.4]);
  expect(states).toEqual([true, false]);
  expect(port.position()).toBe(0);
});
