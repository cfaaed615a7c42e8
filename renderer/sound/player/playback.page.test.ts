import type { SongModel } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import type { EngineMessage } from "@quavrelle/sequence";
import type { SequenceVisual } from "@quavrelle/view";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SequencePort } from "../../state/index.ts";
import { attachSequenceBridge, type PlaybackParts } from "./sequence-bridge.ts";

type Sent = EngineMessage & { readonly at: number };

/** An engine that writes down what it gets. */
class Recorder {
  readonly sent: Sent[] = [];
  silenced = 0;
  /** Seconds on its own clock, beside the page's. */
  lead = 100;
  /** Seconds by which the clock moves on whenever it is read, as that of an audio device may within one task. */
  quantum = 0;

  currentTime(): number {
    this.lead += this.quantum;
    return this.lead + performance.now() / 1000;
  }

  /** As pedals do, takes a while. */
  prepare(): void {
    this.lead += 0.3;
  }

  handleMessages(messages: readonly EngineMessage[], atTime: number): void {
    const now = this.lead + performance.now() / 1000;
    for (const message of messages) this.sent.push({ ...message, at: Math.max(atTime, now) });
  }

  allNotesOff(): void {
    this.silenced += 1;
  }

  /** When the messages of the kind are due: seconds after the first, to the millisecond. */
  times(kind: EngineMessage["kind"]): readonly number[] {
    const times = this.sent.filter((message) => message.kind === kind).map((message) => message.at);
    return times.map((time) => Math.round((time - times[0]!) * 1000) / 1000);
  }
}

let engine: Recorder;
let end: () => void;
beforeEach(() => {
  vi.useFakeTimers({
    toFake: ["requestAnimationFrame", "cancelAnimationFrame", "setInterval", "clearInterval", "performance"],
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
    isEngineExpected: () => false,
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
  pass(0.65);
  port.setSpeed(0.5);
  pass(3);
  expect(engine.times("noteOn")).toEqual([0, 0.5, 1.4, 2.4]);
  expect(states).toEqual([true, false]);
  expect(port.position()).toBe(0);
});

test("sound stays in time with a clock that moves on while it is read", () => {
  engine.quantum = 128 / 44_100;
  playerOf(song("q q q q")).play();
  pass(3);
  expect(engine.times("noteOn")).toEqual([0, 0.5, 1, 1.5]);
});

test("the window may take a while to show that it plays: the first notes are in time all the same", () => {
  const port = playerOf(song("e e e e q q"), { isMetronomeEnabled: () => true });
  port.onStateChange((isPlaying) => {
    if (isPlaying) engine.lead += 0.3;
  });
  port.play();
  pass(3);
  expect(engine.times("noteOn")).toEqual([0, 0.25, 0.5, 0.75, 1, 1.5]);
  expect(engine.times("metronomeTick")).toEqual([0, 0.5, 1, 1.5]);
});

test("what is played while the engine is still being built waits for it, and is heard from its first note", () => {
  let isBuilt = false;
  const port = playerOf(song("q@1:1 q@1:2 q@1:3 q@1:4"), {
    getEngine: () => (isBuilt ? engine : null),
    isEngineExpected: () => !isBuilt,
  });
  port.seekToAddress(at(0, 1));
  port.play();
  pass(4);
  isBuilt = true;
  pass(2);
  expect(engine.times("noteOn")).toEqual([0, 0.5, 1]);
  expect(engine.sent.find(({ kind }) => kind === "noteOn")).toMatchObject({ midiKey: 66 });
});

test("a loop keeps its beat, round after round, and lets nothing sound on into the next", () => {
  const port = playerOf(song("w | q q q q~ | ~w"));
  port.setRange({ start: at(1, 0), end: at(1, 3) });
  port.play();
  pass(41);
  const beats = Array.from({ length: 80 }, (_, beat) => beat / 2);
  expect(engine.times("noteOn").slice(0, 80)).toEqual(beats);
  expect(engine.times("noteOff").slice(0, 80)).toEqual(beats);
});

test("a loop goes on while the user looks at another track", () => {
  const port = playerOf(song("w | q q q q\nbass: w | h h"));
  port.setRange({ start: at(1, 0), end: at(1, 3) });
  port.play();
  pass(1.2);
  const bass = { ...at(1), trackIndex: 1 };
  port.setRange({ start: bass, end: { ...bass, beatIndex: 1 } });
  expect(port.position()).toBeGreaterThan(3);
  expect(engine.silenced).toBe(1);
});

test("whoever leaves a loop at its very end hears what follows it", () => {
  const port = playerOf(song("q@1:0 q@1:0 q@1:0 q@1:0 | w@1:5"));
  port.setRange({ start: at(0, 0), end: at(0, 3) });
  port.play();
  pass(2);
  port.setRange(null);
  pass(1);
  expect(engine.silenced).toBe(2);
  expect(engine.sent.findLast(({ kind }) => kind === "noteOn")).toMatchObject({ midiKey: 69 });
});

test("a page that stood still does not play all at once what it has missed", () => {
  playerOf(song("s s s s s s s s s s s s s s s s | s s s s s s s s s s s s s s s s | w | w")).play();
  pass(1);
  const before = engine.sent.length;
  engine.lead += 2.05;
  pass(0.05);
  const now = engine.currentTime();
  const due = engine.sent.slice(before).filter((message) => message.kind === "noteOn" && message.at <= now);
  expect(due.length).toBeLessThanOrEqual(1);
});

test("a page that stood still strikes the chord late that should sound by then, and lets others sound on", () => {
  playerOf(song("w@6:0\npiano: h@C4 e@D4 q.@E4\ndrums: q q q q"), { isMetronomeEnabled: () => true }).play();
  pass(0.9);
  const before = engine.sent.length;
  engine.lead += 0.6;
  pass(0.05);
  const late = engine.sent.slice(before).filter(({ at }) => at <= engine.currentTime());
  expect(engine.silenced).toBe(1);
  expect(late.map((message) => [message.kind, "midiKey" in message && message.midiKey])).toEqual([
    ["noteOff", false],
    ["noteOn", 64],
    ["drumHit", false],
    ["metronomeTick", false],
  ]);
  pass(1);
  expect(engine.sent.filter(({ kind }) => kind === "noteOff")).toHaveLength(3);
});

test("while no frames come, as in a hidden window, the music goes on", () => {
  vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
  playerOf(song("q q q q")).play();
  pass(3);
  expect(engine.times("noteOn")).toEqual([0, 0.5, 1, 1.5]);
});

test("the count-in clicks a bar at the speed of the song, and the music comes on the next beat", () => {
  const port = playerOf(song("q q q q | q q q q"), {
    isCountInEnabled: () => true,
    isMetronomeEnabled: () => true,
  });
  port.setSpeed(0.5);
  port.seekToAddress(at(1, 0));
  port.play();
  pass(4.5);
  expect(engine.times("metronomeTick")).toEqual([0, 1, 2, 3, 4]);
  const click = engine.sent.find(({ kind }) => kind === "metronomeTick")!;
  const note = engine.sent.find(({ kind }) => kind === "noteOn")!;
  expect(note.at - click.at).toBeCloseTo(4, 6);
});

test("playing from a beat leaves the one before silent, and takes the sound that the track has there", () => {
  const plain = song("t t t t t t t t w | w");
  const [track] = plain.tracks;
  const bars = track!.bars.map((bar, index) =>
    index === 0 ? { ...bar, soundChanges: [{ position: 0.01, midiProgram: 30 }] } : bar,
  );
  const port = playerOf({ ...plain, tracks: [{ ...track!, bars }] });
  port.seekToAddress(at(0, 3));
  port.play();
  expect(engine.sent.filter(({ kind }) => kind === "trackSound")).toMatchObject([
    { trackIndex: 0, program: 30 },
  ]);
  expect(engine.times("noteOn").slice(0, 2)).toEqual([0, 0.063]);
  port.seekToAddress(at(0, 0));
  expect(engine.sent.findLast(({ kind }) => kind === "trackSound")).toMatchObject({
    program: track!.midiProgram,
  });
});

test("playing can't begin where the song never gets to", () => {
  const directions = { "masterBars[0].directions": ["fine"], "masterBars[1].directions": ["daCapoAlFine"] };
  const port = playerOf(withFields(song("w | w | w"), directions));
  expect([0, 1, 2].map((bar) => port.seekToAddress(at(bar)))).toEqual([true, true, false]);
});

test("playing that begins inside a tied chord tells of it, also in every round of a loop", () => {
  const port = playerOf(song("piano: w@C4,E4~ | ~q@C4,E4~ ~h.@C4,E4 | w"));
  port.seekToAddress(at(1, 1));
  port.play();
  pass(0.3);
  port.pause();
  port.play();
  expect(engine.times("noteHeld")).toHaveLength(4);
  port.pause();
  engine.sent.length = 0;
  port.setRange({ start: at(1, 0), end: at(1, 1) });
  port.play();
  pass(4.5);
  expect(engine.times("noteHeld")).toEqual([0, 0, 2, 2, 4, 4]);
  expect(engine.times("noteOff")).toEqual([0, 0, 2, 2]);
});

test("a loop that begins with another sound stays with it", () => {
  const soundChanges = [{ position: 0, midiProgram: 30 }];
  const port = playerOf(withFields(song("w | h h"), { "tracks[0].bars[1].soundChanges": soundChanges }));
  port.setRange({ start: at(1, 0), end: at(1, 1) });
  port.play();
  pass(7);
  const programs = engine.sent.flatMap((message) => (message.kind === "trackSound" ? [message.program] : []));
  expect(new Set(programs)).toEqual(new Set([30]));
});

/** Four quarters, with a grace note before one of them. */
const withGrace = (beatIndex: number, others = ""): SongModel =>
  withFields(song(`q q q q${others}`), {
    [`tracks[0].bars[0].voices[0].beats[${beatIndex}].grace`]: {
      type: "beforeBeat",
      duration: "eighth",
      notes: [{ string: 1, fret: 1 }],
    },
  });

test("a grace note is heard where playing begins with its beat, and in every round of a loop", () => {
  const port = playerOf(withGrace(1));
  port.seekToAddress(at(0, 1));
  port.play();
  pass(0.5);
  port.pause();
  expect(engine.sent.flatMap((message) => (message.kind === "noteOn" ? [message.midiKey] : []))).toEqual([
    65, 64, 64,
  ]);
  engine.sent.length = 0;
  port.setRange({ start: at(0, 1), end: at(0, 2) });
  port.play();
  pass(2.9);
  expect(engine.times("noteOn").slice(0, 8)).toEqual([0, 0.063, 0.563, 1, 1.063, 1.563, 2, 2.063]);
});

test("a grace note that leads to a loop takes nothing from the other tracks", () => {
  const port = playerOf(withGrace(0, "\npiano: h. e t t t t"));
  port.setRange({ start: at(0, 0), end: at(0, 3) });
  port.play();
  pass(4.2);
  const piano = engine.sent.filter(
    (message) => message.kind === "noteOn" && message.voiceId.startsWith("1:"),
  );
  const times = piano.map((message) => Math.round((message.at - piano[0]!.at) * 1000) / 1000);
  expect(times.slice(0, 7)).toEqual([0, 1.5, 1.75, 1.813, 1.875, 1.938, 2]);
});

test("a song that begins with a grace note is counted in to its first beat, and Stop leads back there", () => {
  const showBeat = vi.fn();
  const visual: SequenceVisual = { prepare: vi.fn(), showBeat, scrollToCurrent: vi.fn(), reset: vi.fn() };
  const port = playerOf(withGrace(0), {
    visual,
    isCountInEnabled: () => true,
    isMetronomeEnabled: () => true,
  });
  port.play();
  pass(3.2);
  expect(engine.times("metronomeTick").slice(0, 6)).toEqual([0, 0.5, 1, 1.5, 2, 2.5]);
  const firstClick = engine.sent.find(({ kind }) => kind === "metronomeTick")!.at;
  const notes = engine.sent.filter(({ kind }) => kind === "noteOn").map((note) => note.at - firstClick);
  expect(notes.slice(0, 2)).toEqual([expect.closeTo(1.9375, 3), expect.closeTo(2, 3)]);
  port.stop();
  expect(showBeat.mock.lastCall).toEqual([0, 0, 0]);
});

test("a cursor that fails keeps neither music nor boards from going on", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const fail = () => {
    throw new Error("no cursor");
  };
  const visual: SequenceVisual = { prepare: fail, showBeat: fail, scrollToCurrent: fail, reset: fail };
  const soundingFeed = vi.fn();
  playerOf(song("q q q q"), { visual, soundingFeed }).play();
  pass(1.9);
  expect(engine.times("noteOn")).toHaveLength(4);
  expect(soundingFeed.mock.lastCall?.[2]).toBeGreaterThan(1.8);
  expect(log).toHaveBeenCalledWith(
    "[sequence] a visual implementation failed in showBeat:",
    expect.any(Error),
  );
});

test("the cursor moves from beat to beat, and rests on one", () => {
  const showBeat = vi.fn();
  const visual: SequenceVisual = { prepare: vi.fn(), showBeat, scrollToCurrent: vi.fn(), reset: vi.fn() };
  const port = playerOf(song("h h"), { visual, getEngine: () => null });
  port.play();
  pass(1.25);
  expect(showBeat.mock.lastCall).toEqual([1, 0, 1]);
  port.pause();
  expect(showBeat.mock.lastCall).toEqual([1, 0, 0]);
  port.stop();
  expect(showBeat.mock.lastCall).toEqual([0, 0, 0]);
});

test("whoever pauses and turns a track down goes on from there; after an edit of the beats it starts anew", () => {
  let model = song("w | w");
  const port = playerOf(model, { getSong: () => model });
  const playOn = (edited: SongModel) => {
    port.pause();
    model = edited;
    port.play();
    return port.position();
  };
  port.play();
  pass(1);
  expect(playOn({ ...model, tracks: [{ ...model.tracks[0]!, volume: 3 }] })).toBeGreaterThan(0.9);
  expect(playOn(song("w | h h"))).toBe(0);
});

test("another song ends the playback, and one that never ends is refused", () => {
  let model = song("w | w");
  const onFailure = vi.fn();
  const port = playerOf(model, { getSong: () => model, onFailure });
  port.play();
  pass(1);
  model = song("|: w : | |: w : | |: w : | w");
  pass(0.1);
  expect([port.isPlaying(), port.position()]).toEqual([false, 0]);
  model = { ...model, masterBars: model.masterBars.slice(1) };
  port.play();
  expect(onFailure).toHaveBeenCalledOnce();
  expect(port.isPlaying()).toBe(false);
});
