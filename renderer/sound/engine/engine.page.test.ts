import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { createPedalDefinition } from "../pedals/pedal-modules.ts";
import { drumHit, levelOf, noteOn, play } from "../testing/engine-testing.ts";
import type { AudioInputChannel } from "./engine-input.ts";
import { PedalboardEngine, type PedalboardEngineOptions } from "./pedalboard-engine.ts";

const quietConsole = () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  onTestFinished(() => log.mockRestore());
};

test("without the string kernel, strings and drums are silent and say why; the synthesiser plays", async () => {
  quietConsole();
  const reasons: string[] = [];
  const levels = await Promise.all(
    (["workletKarplus", "subtractive"] as const).map(async (voiceType) => {
      const [sound] = await play(
        [
          [0, noteOn("0:a", 52)],
          [0, drumHit(36)],
        ],
        {
          engineOptions: { stringKernelBytes: new ArrayBuffer(3) },
          prepare(engine) {
            engine.setVoiceType(voiceType);
            engine.setKernelFaultListener((reason) => reasons.push(reason));
          },
        },
      );
      return levelOf(sound, 0, 1);
    }),
  );
  expect(levels).toEqual([Number.NEGATIVE_INFINITY, expect.closeTo(-28, -1)]);
  expect(reasons).toEqual(Array(2).fill(expect.stringContaining("WebAssembly")));
});

test("a listener that comes after the fault hears of it too", async () => {
  quietConsole();
  const context = new OfflineAudioContext(2, 128, 48_000);
  const engine = new PedalboardEngine({
    createContext: () => context,
    stringKernelBytes: new ArrayBuffer(3),
  });
  await engine.enable();
  const listener = vi.fn();
  engine.setKernelFaultListener(listener);
  expect(listener).toHaveBeenCalledOnce();
  expect([engine.stringKernelStatus(), engine.drumKernelStatus()]).toEqual(["unavailable", "unavailable"]);
});

test("strings sound without the worklet", async () => {
  quietConsole();
  const [sound] = await play([[0, noteOn("0:a", 52)]], {
    engineOptions: { workletModuleUrl: "/nowhere.js" },
  });
  expect(levelOf(sound, 0, 1)).toBeGreaterThan(-40);
});

/** An engine that plays live, and the contexts that it has made. */
async function createLiveEngine(options: PedalboardEngineOptions = {}) {
  const contexts: AudioContext[] = [];
  const engine = new PedalboardEngine({
    createContext: () => {
      const context = new AudioContext();
      contexts.push(context);
      return context;
    },
    ...options,
  });
  onTestFinished(() => engine.dispose());
  // Pages may only play once somebody has touched them.
  await userEvent.click(document.body);
  return { engine, contexts };
}

test("an engine that could not start gives the device back, and may try again", async () => {
  let isBroken = true;
  const { engine, contexts } = await createLiveEngine({
    bodyIrFor: () => {
      if (isBroken) throw new Error("no wood");
      return new Float32Array(1);
    },
  });
  await expect(engine.enable()).rejects.toThrow("Thrumwell Engine failed to initialize: no wood");
  isBroken = false;
  await engine.enable();
  expect(contexts.map(({ state }) => state)).toEqual(["closed", "running"]);
  await engine.dispose();
  expect(contexts[1]!.state).toBe("closed");
});

/** Rings for long enough to be caught on a busy machine. */
const CRASH = 49;

test("in silence the device sleeps, and the next note wakes it", async () => {
  const { engine, contexts } = await createLiveEngine();
  await engine.enable();
  await expect.poll(() => contexts[0]!.state).toBe("suspended");
  expect(engine.isReady).toBe(true);
  engine.prepare();
  engine.handleMessages([drumHit(CRASH)], engine.currentTime() + 0.05);
  await expect.poll(() => engine.currentLevel()).toBeGreaterThan(0.01);
});

test.each<[string, (context: AudioContext) => unknown]>([
  ["reports an error", (context) => context.dispatchEvent(new Event("error"))],
  ["stands still", (context) => context.suspend()],
])("a device that %s is replaced, and the instrument plugged into the new one", async (_, lose) => {
  const { engine, contexts } = await createLiveEngine();
  await engine.enable();
  const { stream } = new MediaStreamAudioDestinationNode(contexts[0]!);
  engine.attachInputStream(stream, "mono");
  lose(contexts[0]!);
  // On a busy machine the next one may be lost, too, or already sleep.
  await expect.poll(() => contexts.length > 1 && engine.isReady).toBe(true);
  expect(contexts[0]!.state).toBe("closed");
  expect(engine.inputNode()?.context).toBe(contexts.at(-1));
  engine.prepare();
  engine.handleMessages([drumHit(CRASH)], engine.currentTime() + 0.05);
  await expect.poll(() => engine.currentLevel()).toBeGreaterThan(0.01);
});

test("the latency counts every compressor that is on, and the limiter", async () => {
  const { engine } = await createLiveEngine();
  const compressor = () => createPedalDefinition("compressor");
  engine.setChain([compressor(), compressor(), { ...compressor(), bypass: true }]);
  expect(engine.latencyInfo()).toBeNull();
  await engine.enable();
  expect(engine.latencyInfo()?.engineLatency).toBeCloseTo(0.018);
});

test("a live input is heard by the channel that was chosen", async () => {
  const heard = async (channel: AudioInputChannel) => {
    const context = new OfflineAudioContext(2, 48_000, 48_000);
    const engine = new PedalboardEngine({ createContext: () => context, autoResume: false });
    await engine.enable();
    const left = new ConstantSourceNode(context, { offset: 0.1 });
    const stereo = new ChannelMergerNode(context, { numberOfInputs: 2 });
    left.connect(stereo);
    left.start();
    engine.attachInputNode(stereo, 2, "mono");
    engine.setInputChannel(channel);
    engine.setLiveInput(0);
    const sound = await context.startRendering();
    return sound.getChannelData(0).at(-1)!;
  };
  const whole = await heard("left");
  expect(whole).toBeGreaterThan(0.03);
  expect(await heard("mono")).toBeCloseTo(whole / 2);
  expect(await heard("right")).toBe(0);
});
