/*
 * Renders short songs to WAV bytes and judges them by their length and by the peak of each quarter
 * second. One helper builds a request from a line of notation, the other turns the bytes into
 * seconds and peaks. A bar of these songs lasts two seconds, so peaks[0] is the start of the first
 * bar and peaks[8] that of the second. Pedals, volumes and tone knobs are checked by comparing
 * such levels between renders.
 */
import type { SoundId } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { gainFromVolume } from "@quavrelle/sequence";
import { expect, onTestFinished, test, vi } from "vitest";
import { createPedalDefinition, type PedalChain } from "../pedals/pedal-modules.ts";
import type { OfflineRenderRequest } from "../song-sound.ts";
import { isRenderingAudio, renderAudioWav } from "./render-song.ts";

const request = (text: string, more: Partial<OfflineRenderRequest> = {}): OfflineRenderRequest => ({
  song: song(text),
  voiceType: "workletKarplus",
  masterGain: 0.8,
  defaultChainFor: () => [],
  livePedalboards: { song: new Map(), tracks: new Map() },
  mutedTracks: [],
  soloTracks: [],
  toneKnobs: {},
  ...more,
});

/** Seconds of the file, and the loudness of each of its quarter seconds at full scale 1. */
function heard(bytes: Uint8Array<ArrayBuffer> | null) {
  // Skips the 44 bytes of the WAV header. Left and right samples alternate, so a second holds
  // 88,200 values and a quarter of it 22,050: peakAt(4) begins at value 88,200, one second into
  // the song.
  const samples = new Int16Array(bytes!.buffer, 44, (bytes!.length - 44) / 2);
  const quarter = 44_100 / 2;
  const peakAt = (index: number) =>
    samples
      .subarray(index * quarter, (index + 1) * quarter)
      .reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
  return {
    seconds: samples.length / 88_200,
    peaks: Array.from({ length: Math.floor(samples.length / quarter) }, (_, index) => peakAt(index) / 32_767),
  };
}

test("a song is as long as it is written, and rings on; the same song gives the same file", async () => {
  const bytes = await renderAudioWav(request("q@5:0 rq q@5:0 rq"));
  const { seconds, peaks } = heard(bytes);
  expect(seconds).toBeGreaterThanOrEqual(2);
  // The render leaves room for four seconds of ringing after the two that are written. A file
  // shorter than six shows that it is cut before that room is used up.
  expect(seconds).toBeLessThan(6);
  expect(peaks[0]).toBeGreaterThan(0.05);
  // With 0 digits the ratio may be off by almost 0.5: the two strokes have to be about equally
  // loud. The next line looks at the second half of the rest between them.
  expect(peaks[0]! / peaks[4]!).toBeCloseTo(1, 0);
  expect(peaks[3]).toBeLessThan(0.01);
  expect(await renderAudioWav(request("q@5:0 rq q@5:0 rq"))).toEqual(bytes);
});

test("a slap on the strings is as loud as a plucked note", async () => {
  const slapped = { "tracks[0].bars[0].voices[0].beats[2].deadSlapped": true };
  // The song given here replaces the one parsed from "w". Its slap is the third beat, one second
  // in, hence peaks[4].
  const { peaks } = heard(
    await renderAudioWav(request("w", { song: withFields(song("q@3:2 rq q"), slapped) })),
  );
  expect(peaks[4]).toBeGreaterThan(peaks[0]!);
});

test("a muted song gives a silent file of its length", async () => {
  // No track is left to play, yet the file keeps its two bars of two seconds, with no ringing
  // added.
  const { seconds, peaks } = heard(await renderAudioWav(request("w | w", { mutedTracks: [0] })));
  expect([seconds, Math.max(...peaks)]).toEqual([4, 0]);
});

test("a track that changes its sound goes on through the pedals of the new one, and its tone knob is heard", async () => {
  const model = withFields(song("h@1:0 h | h@1:0 h"), { "tracks[0].midiProgram": 25 });
  const soundChanges = [{ position: 0, midiProgram: 24 }];
  // Twelve decibels less in all three bands leaves about a quarter of the amplitude, so less than
  // half is a bound with room to spare.
  const soft = { ...createPedalDefinition("eq3"), params: { low: -12, mid: -12, high: -12 } };
  const levels = async (more: Partial<OfflineRenderRequest>) => {
    const defaultChainFor = (sound: SoundId) => (sound === "steelGuitar" ? [soft] : []);
    const { peaks } = heard(await renderAudioWav(request("w", { song: model, defaultChainFor, ...more })));
    return [peaks[0]!, peaks[8]!] as const;
  };
  const plain = await levels({});
  const changed = await levels({
    song: withFields(model, { "tracks[0].bars[1].soundChanges": soundChanges }),
  });
  const nylon = await levels({ song: withFields(model, { "tracks[0].midiProgram": 24 }) });
  // The pedal belongs to the steel guitar alone. The first bar must therefore match the unchanged
  // song, and the second, after the change to program 24, the song that is nylon throughout.
  expect(changed[0]).toBeCloseTo(plain[0], 2);
  expect(changed[1]).toBeCloseTo(nylon[1], 2);
  expect(plain[1]).toBeLessThan(nylon[1] / 2);
  expect((await levels({ toneKnobs: { 0: 0 } }))[0]).toBeLessThan(plain[0] * 0.9);
});

test("a violin on tablature holds its notes, its dead ones are thuds, and its tone knob is heard", async () => {
  const violin = withFields(song("w | w+isDead"), { "tracks[0].midiProgram": 40 });
  const levels = async (more = {}) =>
    heard(await renderAudioWav(request("w", { song: violin, ...more }))).peaks;
  const plain = await levels();
  // The held note keeps more than half its level from 0.5 to 1.5 seconds. The dead one is heard at
  // 2 seconds and has lost nine tenths of its peak half a second later.
  expect(plain[6]).toBeGreaterThan(plain[2]! / 2);
  expect(plain[8]).toBeGreaterThan(0.05);
  expect(plain[10]).toBeLessThan(plain[8]! / 10);
  const dull = await levels({ toneKnobs: { 0: 0 } });
  expect(dull[2]).toBeLessThan(plain[2]! * 0.9);
});

test.each([
  ["alone", "w | w", undefined],
  ["whose pedals another track shares in playback", "w | w\nguitar: w | w", undefined],
  ["that becomes a piano", "w | w", [{ position: 0, midiProgram: 0 }]],
])("a guitar %s is turned down once", async (_, text, soundChanges) => {
  const chain: PedalChain = [];
  const levelAt = async (volume: number) => {
    const fields = { "tracks[0].volume": volume, "tracks[0].bars[1].soundChanges": soundChanges };
    // Muting track 1 silences the second guitar where there is one; elsewhere the index matches no
    // track.
    const more = { song: withFields(song(text), fields), defaultChainFor: () => chain, mutedTracks: [1] };
    return heard(await renderAudioWav(request("w", more))).peaks[9]!;
  };
  // A volume applied twice would square the ratio, so that 0.5 became 0.25. The level is taken
  // from peaks[9], in the second bar, where the change to a piano has already happened.
  const ratio = (await levelAt(8)) / (await levelAt(15));
  expect(ratio).toBeCloseTo(gainFromVolume(8) / gainFromVolume(15), 2);
});

test.each(["workletKarplus", "karplus"] as const)(
  "a harp on a piano staff is heard through the pedals that it has in playback (%s)",
  async (voiceType) => {
    const levelThrough = async (chain: PedalChain) => {
      const model = withFields(song("piano: w@C4"), { "tracks[0].midiProgram": 46 });
      const more = { song: model, voiceType, defaultChainFor: () => chain };
      return heard(await renderAudioWav(request("w", more))).peaks[0]!;
    };
    const soft = { ...createPedalDefinition("eq3"), params: { low: -12, mid: -12, high: -12 } };
    const plain = await levelThrough([]);
    expect(plain).toBeGreaterThan(0.05);
    expect(await levelThrough([soft])).toBeLessThan(plain / 2);
  },
);

test("one render at a time, until it is done or cancelled", async () => {
  const seen: number[] = [];
  const rendering = renderAudioWav(request("w"), {
    onProgress: (ratio) => seen.push(ratio),
    // Progress is reported only after asking for a cancellation, so the third report is the last:
    // the next step throws instead, and the count stays at 3.
    isCancelled: () => seen.length === 3,
  });
  // The flag is set before anything is awaited, so it holds as soon as the call returns. The
  // second render is refused before its try block, and so can't clear the flag of the first.
  expect(isRenderingAudio()).toBe(true);
  await expect(renderAudioWav(request("w"))).rejects.toThrow("Another audio export is running.");
  expect(await rendering).toBeNull();
  expect(seen).toHaveLength(3);
  // Cancelling also has to take away the hidden page of the render, with the pages of its pieces
  // inside it.
  expect([isRenderingAudio(), document.querySelector("iframe")]).toEqual([false, null]);
});

test.each([
  ["guitar: w", "workletKarplus", false],
  ["drums: w", "subtractive", false],
  ["guitar: w", "subtractive", true],
  ["piano: w", "workletKarplus", true],
] as const)(
  "without the string kernel, %s on %s can be exported: %s",
  async (text, voiceType, isPossible) => {
    const log = vi.spyOn(console, "error").mockReturnValue();
    onTestFinished(() => log.mockRestore());
    // Three bytes are no WebAssembly module, and bytes passed in are used instead of fetched ones,
    // so a render that needs the kernel rejects. Drums need it even with the subtractive voice, a
    // guitar does not.
    const rendering = renderAudioWav(request(text, { voiceType }), {
      stringKernelBytes: new ArrayBuffer(3),
    });
    if (isPossible) expect(heard(await rendering).peaks[0]).toBeGreaterThan(0.05);
    else await expect(rendering).rejects.toThrow("WebAssembly");
  },
);
