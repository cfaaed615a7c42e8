import { expect, test } from "vitest";
import { createPedalDefinition, type PedalDefinition } from "../pedals/pedal-modules.ts";
import type { TrackRoute } from "../rack/routes.ts";
import { hannMagnitudeSpectrum } from "../spectrum.ts";
import {
  bend,
  centsOff,
  drumHit,
  levelOf,
  noteOff,
  noteOn,
  onsetOf,
  play,
  SAMPLE_RATE,
} from "../testing/engine-testing.ts";
import type { VoiceType } from "../voices/voice-source.ts";
import type { PedalboardEngine } from "./pedalboard-engine.ts";

/** Each way in which a note may sound. */
const VOICES: readonly (readonly [name: string, prepare: (engine: PedalboardEngine) => void])[] = [
  ["Live String", (engine) => engine.setVoiceType("workletKarplus")],
  ["Studio String", (engine) => engine.setVoiceType("karplus")],
  ["Analog Synth", (engine) => engine.setVoiceType("subtractive")],
  ["an organ", (engine) => engine.setChannelProgram(0, 16)],
];

test.each(VOICES)("%s plays in tune, bends, and is silent after the note", async (_, prepare) => {
  const [sound] = await play(
    [
      [0, noteOn("0:a", 52)],
      [0.5, bend("0:a", 2)],
      [1, noteOff("0:a")],
      [1.5, noteOn("0:b", 52)],
      [1.5, bend("0:b", 2)],
    ],
    { seconds: 2, prepare },
  );
  expect(Math.abs(centsOff(sound, 52, 0.1, 0.5))).toBeLessThan(3);
  expect(Math.abs(centsOff(sound, 54, 0.7, 1))).toBeLessThan(3);
  expect(levelOf(sound, 1.45, 1.5)).toBeLessThan(-60);
  // Bent before it starts, the note doesn't scoop.
  expect(Math.abs(centsOff(sound, 54, 1.53, 1.7))).toBeLessThan(10);
});

test.each(VOICES)(
  "no note of %s sounds after the stop, though it was handed over before",
  async (_, prepare) => {
    const steps = Array.from({ length: 9 }, (_, index) => index * 0.06);
    const [sound] = await play(
      [
        ...steps.flatMap((at) => [
          [at, noteOn(`0:${at}`, 52)] as const,
          [at + 0.05, noteOff(`0:${at}`)] as const,
          [at, drumHit(46, 1, 1)] as const,
        ]),
        [0.45, (engine) => engine.allNotesOff()],
      ],
      { seconds: 1.5, prepare },
    );
    expect(levelOf(sound, 0.2, 0.45)).toBeGreaterThan(-30);
    expect(levelOf(sound, 0.95, 1.2)).toBeLessThan(-60);
  },
);

const ORGAN = 16;

test.each<[string, number | null, VoiceType, boolean, object?]>([
  ["an organ holds", ORGAN, "workletKarplus", true],
  ["a piano has let fade", 0, "workletKarplus", false],
  ["a string has let fade", null, "workletKarplus", false],
  ["the Analog Synth holds", null, "subtractive", true],
  ["the Analog Synth only lets ring", null, "subtractive", false, { letRing: true }],
  ["a piano beside it has let fade", 0, "subtractive", false],
])("playing begins inside a note that %s", async (_, program, voiceType, isHeard, articulation = {}) => {
  const held = { ...noteOn("0:a", 57, { articulation }), kind: "noteHeld" } as const;
  const [sound] = await play([[0, held]], {
    prepare(engine) {
      engine.setVoiceType(voiceType);
      engine.setChannelProgram(0, program);
    },
  });
  expect(levelOf(sound, 0.1, 1) > -40).toBe(isHeard);
});

test("repeated notes of an organ stand out from each other", async () => {
  const [sound] = await play(
    [
      [0, noteOn("0:a", 57)],
      [0.5, { ...noteOff("0:a"), isStruckAgain: true }],
      [0.5, noteOn("0:b", 57)],
    ],
    { prepare: (engine) => engine.setChannelProgram(0, ORGAN) },
  );
  const between = [0.49, 0.5, 0.51].map((at) => levelOf(sound, at - 0.01, at + 0.01));
  expect(levelOf(sound, 0.6, 0.9) - Math.min(...between)).toBeGreaterThan(4);
});

test("the tone knob is moved for the first time during a held chord: nothing clicks", async () => {
  const sharpest = async (cutoffHz: number | null) => {
    const [sound] = await play(
      [
        [0, noteOn("0:a", 57)],
        [0.5, (engine) => engine.setChannelTone(0, cutoffHz)],
      ],
      { prepare: (engine) => engine.setChannelProgram(0, ORGAN) },
    );
    const part = sound.subarray(0.45 * SAMPLE_RATE, 0.6 * SAMPLE_RATE);
    return part.reduce(
      (most, sample, index) =>
        index < 2 ? most : Math.max(most, Math.abs(sample - 2 * part[index - 1]! + part[index - 2]!)),
      0,
    );
  };
  expect(await sharpest(5000)).toBeLessThan(1.5 * (await sharpest(null)));
});

test.each(VOICES)("%s is 3 dB louder on one side alone than in the middle", async (_, prepare) => {
  const levelsAt = async (pan: number) => {
    const channels = await play([[0, noteOn("0:a", 57, { velocity: 0.3 })]], {
      prepare(engine) {
        prepare(engine);
        engine.setChannelPan(0, pan);
      },
    });
    return channels.map((channel) => levelOf(channel, 0, 1));
  };
  const [middle, left] = [await levelsAt(0), await levelsAt(-1)];
  expect(middle[0]).toBeCloseTo(middle[1]!, 2);
  expect(left[0]! - middle[0]!).toBeCloseTo(3.01, 1);
  expect(left[1]).toBeLessThan(-100);
});

test("a hammer makes low strings of the piano bright, and high ones fall silent first, but not at once", async () => {
  const struck = async (midiKey: number) => {
    const prepare = (engine: PedalboardEngine) => engine.setChannelProgram(0, 0);
    const [sound] = await play([[0, noteOn("0:a", midiKey)]], { seconds: 1.5, prepare });
    const spectrum = hannMagnitudeSpectrum(sound.subarray(0, 8192), 8192);
    const energy = (bins: Float64Array) => bins.reduce((sum, bin) => sum + bin ** 2, 0);
    const shareFrom = (hz: number, to = Number.POSITIVE_INFINITY) => {
      const [first, end] = [hz, to].map((limit) => (limit * 8192) / SAMPLE_RATE);
      return (
        10 * Math.log10(energy(spectrum.filter((_, bin) => bin >= first! && bin < end!)) / energy(spectrum))
      );
    };
    return {
      rumble: shareFrom(0, 45),
      buzz: shareFrom(1000),
      highs: shareFrom(500),
      fall: levelOf(sound, 0.1, 0.2) - levelOf(sound, 1.1, 1.2),
    };
  };
  const [lowest, low, high] = [await struck(21), await struck(36), await struck(84)];
  // No soundboard is large enough for the first partial of the lowest strings.
  expect(lowest.rumble).toBeLessThan(-10);
  expect(lowest.buzz).toBeLessThan((await struck(33)).buzz);
  expect(low.highs).toBeGreaterThan(-15);
  expect(high.fall).toBeGreaterThan(2 * low.fall);
  expect(high.fall).toBeLessThan(26);
});

const pedal = (type: PedalDefinition["type"]) => createPedalDefinition(type);

test("the first note is as loud as any other, also through a compressor", async () => {
  const [sound] = await play(
    [
      [0, noteOn("0:a", 45)],
      [1, noteOff("0:a")],
      [3, noteOn("0:b", 45)],
    ],
    { seconds: 3.5, prepare: (engine) => engine.setChain([pedal("compressor")]) },
  );
  for (const at of [0.01, 0.05, 0.1])
    expect(levelOf(sound, at, at + 0.05) - levelOf(sound, 3 + at, 3.05 + at)).toBeCloseTo(0, 0);
});

test("a ghost note is a little softer, and ppp a whisper, on strings and drums alike", async () => {
  const [forte, mezzoforte, pianissimo] = [0.7, 0.6, 0.2];
  for (const sound of [
    (velocity: number) => noteOn("0:a", 52, { velocity }),
    (velocity: number) => drumHit(38, velocity),
  ]) {
    const levelAt = async (velocity: number) => levelOf((await play([[0, sound(velocity)]]))[0], 0, 0.5);
    const loud = await levelAt(forte);
    expect(loud - (await levelAt(mezzoforte))).toBeCloseTo(2.7, 0);
    expect(Math.abs(loud - (await levelAt(pianissimo)) - 22)).toBeLessThan(2);
  }
});

test("a hit is heard when the limiter has looked ahead, however late its own pedals are", async () => {
  const onset = async (chain: readonly PedalDefinition[]) => {
    const [sound] = await play([[0, drumHit(37)]], {
      prepare: (engine) => engine.setTrackRoutes(new Map([[0, { chain, instrument: "percussion" }]])),
    });
    return onsetOf(sound);
  };
  const chains = [
    [],
    [pedal("compressor"), pedal("overdrive"), pedal("ampsim")],
    [{ ...pedal("distortion"), bypass: true }, pedal("distortion")],
  ];
  for (const chain of chains) expect(Math.abs((await onset(chain)) - 0.006)).toBeLessThan(0.0002);
});

test("volume and balance act behind a distortion, and the track can sound again after a long rest", async () => {
  const heard = async (gain: number, pan: number) => {
    const [left, right] = await play([[6, noteOn("0:a", 45)]], {
      seconds: 6.5,
      prepare(engine) {
        engine.setTrackRoutes(new Map([[0, { chain: [pedal("distortion")], instrument: "electricGuitar" }]]));
        engine.setChannelGain(0, gain);
        engine.setChannelPan(0, pan);
        engine.setMasterGain(0.3);
      },
    });
    return [left, right].map((side) => levelOf(side, 6.1, 6.5));
  };
  const [full = 0] = await heard(0.5, 0);
  const [left = 0, right = 0] = await heard(0.25, 0.5);
  expect(left - full).toBeCloseTo(-6 - 5.3, 0);
  expect(right - full).toBeCloseTo(-6 + 2.3, 0);
});

const levelThrough = async (...chain: readonly PedalDefinition[]) => {
  const [sound] = await play([[0, noteOn("0:a", 45)]], {
    prepare: (engine) => engine.setTrackRoutes(new Map([[0, { chain, instrument: "electricGuitar" }]])),
  });
  return levelOf(sound, 0, 1);
};

test.each([
  ["distortion", {}, 6],
  ["overdrive", {}, 4],
  ["overdrive", { drive: 1 }, 4],
  ["distortion", { drive: 1 }, 4],
] as const)("a %s with %o changes the tone more than the loudness", async (type, params, difference) => {
  const heard = (bypass: boolean) =>
    levelThrough(pedal("compressor"), { ...pedal(type), params, bypass }, pedal("ampsim"), pedal("cabinet"));
  expect(Math.abs((await heard(false)) - (await heard(true)))).toBeLessThan(difference);
});

test.each(["standard", "us", "higain"])(
  "the gain of a %s amplifier changes the tone more than the loudness, also of what is distorted already",
  async (model) => {
    const heard = (gain: number, ...before: readonly PedalDefinition[]) =>
      levelThrough(
        ...before,
        { ...createPedalDefinition("ampsim", { model }), params: { gain } },
        pedal("cabinet"),
      );
    expect(Math.abs((await heard(25)) - (await heard(3)))).toBeLessThan(4);
    const distorted = [await heard(12, pedal("overdrive")), await heard(25, pedal("overdrive"))] as const;
    expect(distorted[1]).toBeGreaterThan(distorted[0] - 0.5);
  },
);

test.each(["hall", "plate", "spring", "ambient"])(
  "a dark %s reverb is as loud as a bright one",
  async (model) => {
    const echo = async (damp: number) => {
      const chain = [{ ...createPedalDefinition("reverb", { model }), params: { size: 1.5, damp, mix: 1 } }];
      const [sound] = await play(
        [
          [0, noteOn("0:a", 45)],
          [0, noteOn("0:b", 52)],
          [0.5, noteOff("0:a")],
          [0.5, noteOff("0:b")],
        ],
        { prepare: (engine) => engine.setChain(chain) },
      );
      return levelOf(sound, 0.8, 1);
    };
    expect(Math.abs((await echo(1)) - (await echo(0)))).toBeLessThan(5);
  },
);

test.each(VOICES)("unmuted after a while, %s goes on with the note that is due", async (_, prepare) => {
  const notes = Array.from({ length: 14 }, (_, index) => index * 0.4).flatMap((at) => [
    [at, noteOn(`0:${at}`, 52)] as const,
    [at + 0.3, noteOff(`0:${at}`)] as const,
    [at, drumHit(49, 1, 0)] as const,
  ]);
  const heard = async (isMuted: boolean) => {
    const [sound] = await play([...notes, [5.1, (engine) => engine.setChannelMuted(0, false)]], {
      seconds: 5.6,
      prepare(engine) {
        prepare(engine);
        engine.setTrackRoutes(new Map([[0, { chain: [pedal("eq3")], instrument: "electricGuitar" }]]));
        engine.setChannelMuted(0, isMuted);
      },
    });
    return [levelOf(sound, 4, 5), levelOf(sound, 5.25, 5.6)] as const;
  };
  const [plain, muted] = [await heard(false), await heard(true)];
  expect(muted[0]).toBeLessThan(-100);
  expect(muted[1]).toBeCloseTo(plain[1], 0);
});

test("pedals that change while a track rests are heard from its next note on", async () => {
  const quiet = { ...pedal("eq3"), params: { low: -12, mid: -12, high: -12 } };
  const heard = async (before: readonly PedalDefinition[], after: readonly PedalDefinition[]) => {
    const playThrough = (chain: readonly PedalDefinition[]) => (engine: PedalboardEngine) =>
      engine.setTrackRoutes(new Map([[0, { chain, instrument: "electricGuitar" }]]));
    const [sound] = await play(
      [
        [4, playThrough(after)],
        [4.1, noteOn("0:a", 45)],
      ],
      { seconds: 4.6, prepare: playThrough(before) },
    );
    return levelOf(sound, 4.1, 4.6);
  };
  const changed = await heard([], [quiet]);
  expect(changed).toBeCloseTo(await heard([quiet], [quiet]), 1);
  expect(changed).toBeLessThan((await heard([], [])) - 3);
});

test("the first note of another sound comes through its pedals alone, while the note before still fades", async () => {
  const quiet = { ...pedal("eq3"), params: { low: -12, mid: -12, high: -12 } };
  const attackAfter = async (before: readonly PedalDefinition[]) => {
    const playThrough = (chain: readonly PedalDefinition[]) => (engine: PedalboardEngine) =>
      engine.setTrackRoutes(new Map([[0, { chain, instrument: "electricGuitar" }]]));
    const [sound] = await play(
      [
        [0, noteOn("0:a", 45)],
        [0.4, noteOff("0:a")],
        [0.4, playThrough([quiet])],
        [0.52, noteOn("0:b", 45)],
      ],
      { prepare: playThrough(before) },
    );
    return levelOf(sound, 0.52, 0.56);
  };
  expect(await attackAfter([])).toBeCloseTo(await attackAfter([quiet]), 0);
});

test("a note rings on while pedals and instrument are changed", async () => {
  const routes: readonly TrackRoute[] = [
    { chain: [pedal("compressor")], instrument: "electricGuitar" },
    { chain: [pedal("compressor"), pedal("eq3")], instrument: "electricGuitar" },
    { chain: [pedal("eq3")], instrument: "steelGuitar" },
    { chain: [], instrument: "steelGuitar" },
  ];
  const [sound] = await play(
    [
      [0, noteOn("0:a", 45)],
      ...routes.map(
        (route, index) =>
          [
            0.5 + index * 0.1,
            (engine: PedalboardEngine) => engine.setTrackRoutes(new Map([[0, route]])),
          ] as const,
      ),
    ],
    { seconds: 1.5, prepare: (engine) => engine.setTrackRoutes(new Map([[0, routes[3]!]])) },
  );
  for (let at = 0.5; at < 1.4; at += 0.02)
    expect(levelOf(sound, at, at + 0.02)).toBeGreaterThan(levelOf(sound, 1.4, 1.5) - 3);
});

test("the pieces of a kit stand where the audience sees them, and the bass drum in the middle", async () => {
  const balanceOf = async (drum: number) => {
    const [left, right] = await play([[0, drumHit(drum)]]);
    return levelOf(right, 0, 0.5) - levelOf(left, 0, 0.5);
  };
  expect(await balanceOf(36)).toBeCloseTo(0, 2);
  expect(await balanceOf(42)).toBeGreaterThan(3);
  expect(await balanceOf(51)).toBeLessThan(-3);
});

test.each([["chorus"], ["reverb", "hall"], ["reverb", "shimmer"]] as const)(
  "a guitar through a %s %s is heard wide, and equally loud on both sides",
  async (type, model?: string) => {
    const chain = [createPedalDefinition(type, model === undefined ? {} : { model })];
    const [left, right] = await play([[0, noteOn("0:a", 52)]], {
      prepare: (engine) => engine.setChain(chain),
    });
    const difference = left.map((sample, index) => sample - right[index]!);
    expect(levelOf(difference, 0.2, 1)).toBeGreaterThan(levelOf(left, 0.2, 1) - 25);
    expect(Math.abs(levelOf(left, 0.2, 1) - levelOf(right, 0.2, 1))).toBeLessThan(2);
  },
);

test("a closed hi-hat ends the open one of its track, and no other", async () => {
  const ringing = async (track: number) => {
    const [sound] = await play([
      [0, drumHit(46, 1, 0)],
      [0.3, drumHit(42, 0, track)],
    ]);
    return levelOf(sound, 0.4, 0.6);
  };
  expect(await ringing(0)).toBeLessThan((await ringing(1)) - 30);
});

test("two renders of one performance are equal to the sample", async () => {
  const chord = [40, 47, 52, 56, 59].flatMap((key) => [
    [0, noteOn(`0:${key}`, key)] as const,
    [0.01, noteOn(`1:${key}`, key)] as const,
  ]);
  const render = () =>
    play([...chord, ...[36, 42, 49, 51].map((drum) => [0.02, drumHit(drum, 1, 2)] as const)], {
      prepare: (engine) => engine.setChannelProgram(1, 16),
    });
  const first = await render();
  for (let again = 0; again < 3; again++) expect(await render()).toEqual(first);
});
