import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { audioInputStore } from "./audio-input-store.ts";
import { listen } from "./listen.ts";
import {
  acquireAudioInput,
  disableAudioInput,
  enableAudioInput,
  followAudioInputDevices,
  releaseAudioInput,
  reopenAudioInputIfActive,
} from "./session.ts";
import { plugInGuitar } from "./testing/fake-guitar.ts";

const state = () => {
  const { status, error } = audioInputStore.getState();
  return error ?? status;
};
const isLive = (stream: MediaStream | undefined) => stream?.getTracks()[0]?.readyState === "live";

test.each([
  ["NotAllowedError", "denied"],
  ["NotFoundError", "not-found"],
  ["NotReadableError", "in-use"],
  ["TypeError", "unknown"],
])("a device that can't be had says why: %s", async (name, error) => {
  const guitar = await plugInGuitar();
  guitar.open = () => Promise.reject(new DOMException("", name));
  expect(await enableAudioInput()).toBe(false);
  expect(state()).toBe(error);
  guitar.open = () => {};
  expect(await enableAudioInput()).toBe(true);
  expect([state(), isLive(guitar.streams[0])]).toEqual(["closed", false]);
});

test("a device that doesn't answer is given up, and closed if it answers yet", async () => {
  const guitar = await plugInGuitar();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answer = Promise.withResolvers<void>();
  guitar.open = () => answer.promise;
  const enabled = enableAudioInput();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await enabled, state()]).toEqual([false, "timeout"]);
  answer.resolve();
  await vi.waitFor(() => expect(guitar.streams).toHaveLength(1));
  expect(isLive(guitar.streams[0])).toBe(false);
});

test("all who listen share one stream, and the last one closes it", async () => {
  const guitar = await plugInGuitar();
  expect(await acquireAudioInput("tuner")).toBeNull();
  audioInputStore.setEnabled(true);
  const streams = await Promise.all([acquireAudioInput("tuner"), acquireAudioInput("capture")]);
  expect(streams).toEqual([guitar.streams[0], guitar.streams[0]]);
  releaseAudioInput("tuner");
  expect([state(), isLive(guitar.streams[0])]).toEqual(["open", true]);
  releaseAudioInput("capture");
  expect([state(), isLive(guitar.streams[0]), guitar.engine.inputNode()]).toEqual(["closed", false, null]);
});

test("switched off while it opens, it stays closed", async () => {
  const guitar = await plugInGuitar();
  const answer = Promise.withResolvers<void>();
  guitar.open = () => answer.promise;
  const enabled = enableAudioInput();
  disableAudioInput();
  answer.resolve();
  expect([await enabled, state(), isLive(guitar.streams[0])]).toEqual([false, "closed", false]);
});

test("what was wrong with one device isn't said of the next", async () => {
  const guitar = await plugInGuitar();
  guitar.open = (deviceId) => deviceId && Promise.reject(new DOMException("", "NotFoundError"));
  audioInputStore.setDeviceId("unplugged");
  await enableAudioInput();
  expect(state()).toBe("not-found");
  audioInputStore.setDeviceId("");
  reopenAudioInputIfActive();
  await vi.waitFor(() => expect(state()).toBe("closed"));
});

test("whoever listens goes on when the device is changed, or pulled out and plugged in again", async () => {
  const guitar = await plugInGuitar();
  const opened: string[] = [];
  guitar.open = (deviceId) => opened.push(deviceId);
  const inputs: unknown[] = [];
  const { end } = listen(
    "tuner",
    () => guitar.engine,
    ({ node }) => {
      inputs.push(node);
      return { hear: () => {}, dispose: () => {} };
    },
  );
  onTestFinished(end);
  onTestFinished(followAudioInputDevices());
  audioInputStore.setEnabled(true);
  await vi.waitFor(() => expect(inputs).toHaveLength(1));
  audioInputStore.setDeviceId("interface");
  reopenAudioInputIfActive();
  await vi.waitFor(() => expect(inputs).toHaveLength(2));

  guitar.streams[1]!.getTracks()[0]!.dispatchEvent(new Event("ended"));
  expect(state()).toBe("not-found");
  navigator.mediaDevices.dispatchEvent(new Event("devicechange"));
  await vi.waitFor(() => expect(inputs).toHaveLength(3));
  expect([state(), opened]).toEqual(["open", ["", "interface", "interface"]]);
  expect(guitar.streams.map(isLive)).toEqual([false, false, true]);
});

describe("live input", () => {
  const BUILT_IN = { deviceId: "built-in", label: "Built-in Audio" };
  const INTERFACE = { deviceId: "interface", label: "Scarlett Solo" };
  const OTHER = { deviceId: "other", label: "UR22C" };
  /** The system's default comes first. */
  const plugIn = (...devices: readonly (typeof BUILT_IN)[]) => {
    const listed = [{ deviceId: "default", label: devices[0]!.label }, ...devices];
    vi.spyOn(navigator.mediaDevices, "enumerateDevices").mockResolvedValue(
      listed.map((device) => ({ ...device, kind: "audioinput", groupId: "", toJSON: () => device })),
    );
  };
  afterEach(() => {
    disableAudioInput();
    vi.restoreAllMocks();
  });

  test.each<[string, string, () => void, boolean]>([
    ["the interface is pulled out, and the microphone follows", "", () => plugIn(BUILT_IN), false],
    ["another interface follows", "", () => plugIn(OTHER, BUILT_IN), true],
    ["the microphone is chosen", "interface", () => audioInputStore.setDeviceId("built-in"), false],
    ["the system chooses, and takes the interface", "interface", () => audioInputStore.setDeviceId(""), true],
  ])("goes on only where nothing would howl: %s", async (_, deviceId, change, isOn) => {
    const guitar = await plugInGuitar();
    plugIn(INTERFACE, BUILT_IN, OTHER);
    audioInputStore.setDeviceId(deviceId);
    await enableAudioInput();
    audioInputStore.requestLiveOn();
    await acquireAudioInput("live");
    onTestFinished(
      audioInputStore.subscribe(({ isLiveOn }) => {
        if (!isLiveOn) releaseAudioInput("live");
      }),
    );
    guitar.streams.at(-1)!.getTracks()[0]!.dispatchEvent(new Event("ended"));
    change();
    await acquireAudioInput("tuner");
    expect(audioInputStore.getState().isLiveOn).toBe(isOn);
    releaseAudioInput("tuner");
    expect(state()).toBe(isOn ? "open" : "closed");
  });

  test("goes on with a microphone that the user has allowed", async () => {
    await plugInGuitar();
    plugIn(BUILT_IN, OTHER);
    await enableAudioInput();
    audioInputStore.requestLiveOn();
    expect(audioInputStore.getState()).toMatchObject({ isLiveOn: false, isLiveConfirmPending: true });
    audioInputStore.confirmLive();
    await acquireAudioInput("live");
    expect(audioInputStore.getState().isLiveOn).toBe(true);
  });
});
