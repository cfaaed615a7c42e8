import type { SongModel } from "@quavrelle/model";
import { anySong, song, withFields } from "@quavrelle/model/testing";
import fc from "fast-check";
import { expect, test } from "vitest";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions, type EngraveOptions } from "../options.ts";
import { columnOnTimeX } from "../places.ts";
import { drawnGlyphs, expectSameDocument } from "../testing.ts";
import type { AlignedSystem } from "../types/aligned.ts";

const WIDTH = 1000;
const MARGIN = 12;
const PX = 6;

const systemsOf = (model: SongModel, options: Partial<EngraveOptions> = {}): readonly AlignedSystem[] =>
  [...engrave(model, defaultEngraveOptions({ width: WIDTH, ...options })).session.systems.values()].map(
    ({ aligned }) => aligned,
  );

/** By staff, the x at which each column of a bar sounds. */
function onTimes(system: AlignedSystem, bar = 0) {
  return system.staves.map(({ kind }, staff) =>
    system.bars[bar]!.staffAt(staff).columns.map((placed) => ({
      tick: placed.column.tick,
      x: columnOnTimeX(placed, kind, PX),
    })),
  );
}

test.each([
  ["of two instruments", "guitar: q@1:12 q@2:2 q q\nbass: h h", {}],
  ["beside accidentals and rests", "guitar: q@6:2,5:4,4:4 rq q@2:2 q\npiano: q q@C#4,D#4 q q", {}],
  ["against triplets", "guitar: 3(q q q) q q\ndrums: e e e e e e e e", {}],
  [
    "without room to spare",
    "guitar: q@6:2,5:4 q q q@2:2\npiano: q q@C#4 3(q q q)",
    { layoutMode: "horizontal", width: 1 },
  ],
] as const)("notes struck together stand under each other: %s", (_, text, options) => {
  const columns = onTimes(systemsOf(song(text), options)[0]!).flat();
  for (const { tick, x } of columns) {
    for (const other of columns) {
      if (other.tick === tick) expect(other.x).toBeCloseTo(x);
      else expect(Math.sign(other.x - x)).toBe(Math.sign(other.tick - tick));
    }
  }
});

test("a head on the other side of its stem leaves the others where the beat sounds", () => {
  const heads = drawnGlyphs(song("piano: w@C5,D5,A5\npiano: w@A5"), "noteheadWhole");
  const [main, ...others] = [...new Set(heads.map(({ x }) => x))].sort((a, b) => b - a);
  expect(others).toHaveLength(1);
  expect(heads.filter(({ x }) => x === main)).toHaveLength(3);
});

test("a triplet elsewhere does not push eighths apart", () => {
  const [eighths] = onTimes(systemsOf(song("piano: e e e e e e e e\npiano: 3(q q q) h"))[0]!);
  const gaps = eighths!.slice(1).map(({ x }, index) => x - eighths![index]!.x);
  for (const gap of gaps) expect(gap).toBeCloseTo(gaps[0]!);
});

test("voices that last unequally long don't push each other apart for ever", () => {
  const model = song("q t rs q e\ndrums: q w x / e..\npiano: t w / rs s re rw\npiano: x h x");
  const { document } = engrave(model, defaultEngraveOptions({ width: WIDTH, layoutMode: "horizontal" }));
  expect(document.documentSize.width).toBeLessThan(5 * WIDTH);
});

test("grace notes of two staves meet at their beat, not at their start", () => {
  const grace = (count: number) => ({
    duration: "sixteenth",
    type: "beforeBeat",
    notes: [{ octave: 5, tone: 2 }],
    ...(count > 1 && { run: [{ notes: [{ octave: 5, tone: 4 }] }] }),
  });
  const model = withFields(song("piano: h h\npiano: h h"), {
    "tracks[0].bars[0].voices[0].beats[1].grace": grace(1),
    "tracks[1].bars[0].voices[0].beats[1].grace": grace(2),
  });
  const [one, two] = [0, 1].map((staff) => systemsOf(model)[0]!.bars[0]!.staffAt(staff).columns);
  expect(one!.map(({ x }) => x)).toEqual([two![0]!.x, two![2]!.x, two![3]!.x].map((x) => expect.closeTo(x)));
});

test("a grace note before the rest of a silent bar has a place of its own", () => {
  const grace = { duration: "eighth", type: "beforeBeat", notes: [{ octave: 5, tone: 2 }] };
  const model = withFields(song("piano: rw | rw"), { "tracks[0].bars[1].voices[0].beats[0].grace": grace });
  const [, bar] = systemsOf(model)[0]!.bars;
  const [note, rest] = bar!.staffAt(0).columns;
  expect(note!.width).toBeGreaterThan(PX);
  expect(note!.x + note!.width).toBeCloseTo(rest!.x);
});

/** From each column of the first staff's first bar to the next. */
function stepsOf(system: AlignedSystem) {
  const [own] = onTimes(system);
  return own!.slice(1).map(({ tick, x }, index) => ({
    ticks: tick - own![index]!.tick,
    width: x - own![index]!.x,
  }));
}

test("where there is room, notes stand apart by the root of their length", () => {
  const [system] = systemsOf(song("piano: h q q")) as [AlignedSystem];
  const [half, quarter] = stepsOf(system);
  expect(half!.width / quarter!.width).toBeCloseTo(Math.SQRT2);
  const [bar] = system.bars;
  expect(bar!.staffAt(0).columns[0]!.x).toBeCloseTo(bar!.contentX + 3 * PX);
});

test.each([
  ["an accidental", "piano: e@C5 e@D5 e@D#5,F#5 e@D5 e@C5 e@C5 q@C5"],
  ["hammer-ons", "guitar: s@1:0+hammerPullToNext s@1:3 s s s s s s h"],
  ["short notes elsewhere", "piano: e e e e q q\npiano: t t t t t t t t q h"],
  ["triplets elsewhere", "bass: e e e e q q\nguitar: 3(s@1:0+hammerPullToNext s@1:2 s) e q h"],
])("equal notes stay evenly spaced beside what needs more room, longer ones get no less: %s", (_, text) => {
  const [system] = systemsOf(song(text), { layoutMode: "horizontal", width: 1 }) as [AlignedSystem];
  const steps = stepsOf(system);
  for (const { ticks, width } of steps) {
    for (const other of steps) {
      if (other.ticks === ticks) expect(other.width / width).toBeLessThan(1.3);
      if (other.ticks > ticks) expect(other.width / width).toBeGreaterThan(0.99);
    }
  }
});

test("beats stay evenly spaced around a grace note, also where there is some room to spare", () => {
  const grace = { duration: "eighth", type: "beforeBeat", notes: [{ octave: 5, tone: 2 }] };
  const model = withFields(song("piano: q q q q"), { "tracks[0].bars[0].voices[0].beats[2].grace": grace });
  const [system] = systemsOf(model, { width: 250 }) as [AlignedSystem];
  const beats = system.bars[0]!.staffAt(0).columns.filter(({ column }) => !column.isGrace);
  const xs = beats.map((placed) => columnOnTimeX(placed, "standard", PX));
  const widths = xs.slice(1).map((x, index) => x - xs[index]!);
  expect(Math.max(...widths) / Math.min(...widths)).toBeLessThan(1.3);
});

test("in a narrow bar a lone note is as far from the end as from the start", () => {
  const [system] = systemsOf(song("piano: w | w | w | w"), { width: 270 }) as [AlignedSystem];
  const bar = system.bars[1]!;
  const [note] = bar.staffAt(0).columns;
  const x = columnOnTimeX(note!, "standard", PX);
  expect(bar.contentX + bar.contentWidth - x).toBeGreaterThanOrEqual(x - bar.contentX - 0.001);
});

test("stored widths hold when every bar of a system has one, and are reported otherwise", () => {
  const scaled = (...scales: (number | undefined)[]) => {
    const model = song("piano: w | w | w");
    const masterBars = model.masterBars.map((bar, index) =>
      scales[index] === undefined ? bar : { ...bar, displayScale: scales[index] },
    );
    return { ...model, masterBars };
  };
  const [system] = systemsOf(scaled(1, 2, 1)) as [AlignedSystem];
  const target = WIDTH - 2 * MARGIN;
  expect(system.bars.map(({ width }) => width / target)).toEqual(
    [0.25, 0.5, 0.25].map((x) => expect.closeTo(x)),
  );
  expect(system.unhonoredDisplayScaleBars).toEqual([]);
  expect(systemsOf(scaled(1, 2))[0]!.unhonoredDisplayScaleBars).toEqual([0, 1]);
});

const DENSE = Array.from({ length: 64 }, () => "x").join(" ");

test.each([
  ["a lone staff", `piano: ${DENSE}`],
  ["several staves", `guitar: ${DENSE}\npiano: q q h`],
])("a bar wider than the page is squeezed until it ends at the margin: %s", (_, text) => {
  const [system] = systemsOf(song(text), { width: 500 }) as [AlignedSystem];
  const [bar] = system.bars as [AlignedSystem["bars"][number]];
  expect(bar.x + bar.width).toBeCloseTo(500 - MARGIN);
  const last = bar.staffAt(0).columns.at(-1)!;
  expect(last.x + last.width).toBeLessThanOrEqual(bar.contentX + bar.contentWidth + 1e-6);
});

test("the marks of the whole score take room above the first staff only", () => {
  const model = song("piano: +section=Verse w\npiano: w");
  const gapOf = (system: AlignedSystem) => system.staves[1]!.top - system.staves[0]!.top;
  expect(gapOf(systemsOf(model)[0]!)).toBeCloseTo(gapOf(systemsOf(song("piano: w\npiano: w"))[0]!));
});

/** Where something does not begin at the end of what stands before it, or has no width. */
const breaksIn = (pieces: readonly { readonly x: number; readonly width: number }[], end: number) =>
  pieces.filter(({ x, width }, index) => {
    const next = pieces[index + 1]?.x ?? end;
    return !(width > 0 && Math.abs(x + width - next) < 1e-6);
  });

test("a last line of few bars ends with them, unless it is the only one", () => {
  const endOf = (lastLine: string, firstLine = "piano: w | w |") => {
    const model = withFields(song(`${firstLine} ${lastLine}`), { "tracks[0].systemBreaks": [2] });
    const last = systemsOf(model).at(-1)!.bars.at(-1)!;
    return last.x + last.width;
  };
  const bar = "q q q q";
  expect(endOf(bar)).toBeLessThan(0.5 * WIDTH);
  expect(endOf(`${bar} | ${bar}`)).toBeGreaterThan(1.3 * endOf(bar));
  for (const full of [endOf(Array(6).fill("e e e e e e e e").join(" | ")), endOf(bar, "piano:")]) {
    expect(full).toBeCloseTo(WIDTH - MARGIN);
  }
});

test("in any song the bars of a system touch, and end at the margin with all their notes", () => {
  fc.assert(
    fc.property(anySong, (model) => {
      const lines = systemsOf(model);
      const endOf = (line: AlignedSystem) => {
        const last = line.bars.at(-1);
        const end = last ? last.x + last.width : 0;
        const isShort = line === lines.at(-1) && line !== lines[0] && end < WIDTH - MARGIN;
        return isShort ? end : WIDTH - MARGIN;
      };
      const breaks = lines.flatMap((line) => [
        ...breaksIn(line.bars, endOf(line)),
        ...line.bars.flatMap((bar) =>
          line.staves.flatMap((_, staff) =>
            breaksIn(bar.staffAt(staff).columns, bar.contentX + bar.contentWidth),
          ),
        ),
      ]);
      return breaks.length === 0;
    }),
    { numRuns: 30 },
  );
});

const twoPianos: SongModel = {
  ...song("piano: w\npiano: w"),
  bracketExtendMode: "groupSimilarInstruments",
  firstSystemTrackNameMode: "fullName",
};

test.each<[string, Partial<SongModel["tracks"][number]>]>([
  ["name", { name: "Clavinet" }],
  ["sound, and with it the bracket", { midiProgram: 7 }],
])("a track's new %s is seen although no width changes", (_, fields) => {
  const options = defaultEngraveOptions({ width: WIDTH });
  const [first, second] = twoPianos.tracks;
  const changed = { ...twoPianos, tracks: [first!, { ...second!, ...fields }] };
  const { session, document } = engrave(twoPianos, options);
  const again = engrave(changed, options, session).document;
  expectSameDocument(again, engrave(changed, options).document);
  expect(again.systems).not.toEqual(document.systems);
});
