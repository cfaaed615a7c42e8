import { createPresetSong, type SongModel } from "@quavrelle/model";
import { anySong, richSong, song } from "@quavrelle/model/testing";
import { isGlyphName } from "@quavrelle/paint";
import fc from "fast-check";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions } from "./options.ts";
import { primitivesOf } from "./testing.ts";
import type { EngravedAddress, EngravedDocument } from "./types/document.ts";

const OPTIONS = defaultEngraveOptions({ width: 800 });

test("a new guitar song has its well-known measures", () => {
  const preset = createPresetSong("standard", { title: "Song", trackName: "Guitar" });
  const { document, session } = engrave(preset, OPTIONS);
  const [system] = document.systems;
  const [aligned] = [...session.systems.values()].map((entry) => entry.aligned);
  const [bar] = aligned!.bars;
  const measures = {
    originY: system!.originY,
    y: system!.y,
    height: system!.height,
    documentHeight: document.documentSize.height,
    barX: bar!.x,
    barEnd: bar!.x + bar!.width,
    contentX: bar!.contentX,
    standardTop: aligned!.staves[0]!.top,
    tabTop: aligned!.staves[1]!.top,
  };
  // The hook of the bracket reaches below the tablature.
  const hook = (0.25 + 1.18) * 6;
  const expected = {
    originY: 58.8,
    y: 12,
    height: 160.327 + hook,
    documentHeight: 184.327 + hook,
    barX: 17,
    barEnd: 788,
    contentX: 64.808,
    standardTop: 26.527,
    tabTop: 68.527,
  };
  for (const [name, value] of Object.entries(expected)) {
    expect(measures[name as keyof typeof measures], name).toBeCloseTo(value, 3);
  }
});

/** Whether it holds a number that no painter can draw, or a glyph that no font has. */
const isUnpaintable = (value: unknown): boolean => {
  if (typeof value === "number") return !Number.isFinite(value);
  if (typeof value !== "object" || value === null) return false;
  const { glyph } = value as { glyph?: string };
  return (glyph !== undefined && !isGlyphName(glyph)) || Object.values(value).some(isUnpaintable);
};

/** The address of the beat under a point, among the beats of one voice on one staff. */
function beatUnder(
  { hitIndex }: EngravedDocument,
  kind: string,
  { trackIndex, voiceIndex }: EngravedAddress,
  x: number,
  y: number,
): EngravedAddress | undefined {
  const system = hitIndex.systems.find(({ top, bottom }) => top <= y && y < bottom);
  const staff = system?.staves.findIndex(({ top, bottom }) => top <= y && y < bottom) ?? -1;
  const bar = system?.bars.find((span) => span.x <= x && x < span.end);
  const beats = bar?.staves[staff]?.voices.find((voice) => voice.voiceIndex === voiceIndex)?.beats;
  const beat = beats?.find((span) => span.x <= x && x < span.end);
  if (!bar || !beat || system?.staves[staff]?.kind !== kind) return undefined;
  const { x: _, end, ...place } = beat;
  return { trackIndex, barIndex: bar.barIndex, voiceIndex, ...place };
}

test("whatever a song holds, it can be painted, and every beat is found where it stands", () => {
  fc.assert(
    fc.property(anySong, (model) => {
      const { document } = engrave(model, OPTIONS);
      expect(primitivesOf(document).filter(isUnpaintable)).toEqual([]);
      for (const [trackIndex, { bars }] of model.tracks.entries()) {
        for (const staff of document.addressIndex.tracks[trackIndex]!.staves) {
          for (const [barIndex, { voices }] of bars.entries()) {
            for (const [voiceIndex, { beats }] of voices.entries()) {
              for (const beatIndex of beats.keys()) {
                const geometry = staff.voicesIn(barIndex)[voiceIndex]?.beats[beatIndex];
                const address = { trackIndex, barIndex, voiceIndex, beatIndex };
                expect(geometry?.address).toEqual(address);
                const { x, y, width, height } = geometry!.rect;
                expect(beatUnder(document, staff.kind, address, x + width / 2, y + height / 2)).toEqual(
                  address,
                );
              }
            }
          }
        }
      }
      for (const system of document.hitIndex.systems) {
        const edges = system.staves.flatMap(({ top, bottom }) => [top, bottom]);
        // All its tracks may be hidden.
        if (edges.length === 0) continue;
        expect(edges).toEqual([system.top, ...edges.slice(1, -1), system.bottom]);
        for (let index = 1; index < edges.length - 1; index += 2) expect(edges[index]).toBe(edges[index + 1]);
      }
    }),
    { numRuns: 40 },
  );
});

test("the song with everything in it can be painted", () => {
  expect(primitivesOf(engrave(richSong, OPTIONS).document).filter(isUnpaintable)).toEqual([]);
});

test("a track without any staff is reported, not drawn", () => {
  const drums = song("drums: w");
  const hidden: SongModel = {
    ...drums,
    tracks: drums.tracks.map((track) => ({ ...track, showStandardNotation: false })),
  };
  const { document, unsupported } = engrave(hidden, OPTIONS);
  expect(unsupported.map((item) => item.code)).toEqual(["percussion-hidden"]);
  expect(document.hitIndex.systems.flatMap((system) => system.staves)).toEqual([]);
});

/** What passes the checks of a file, or slips by them, and no score holds. */
const HOSTILE: readonly [string, SongModel][] = [
  [
    "a drum far below the staff",
    {
      ...song("drums: q@1 q@2 h@1"),
      tracks: song("drums: q@1 q@2 h@1").tracks.map((track) => ({
        ...track,
        percussionArticulations: track.percussionArticulations!.map((drum) => ({ ...drum, staffLine: 1e9 })),
      })),
    },
  ],
  [
    "a metre without a beat",
    { ...song("q q q q"), masterBars: [{ timeSignature: { numerator: 4, denominator: 0 } }] },
  ],
  [
    "a transposition by octaves of octaves",
    {
      ...song("q q q q"),
      tracks: song("q q q q").tracks.map((track) => ({ ...track, displayTransposition: 1e9 })),
    },
  ],
  [
    "unknown words",
    JSON.parse(
      JSON.stringify(song("q+dynamics=p q q q"))
        .replace('"dynamics":"p"', '"dynamics":"constructor"')
        .replace('"bars":[{', '"bars":[{"clef":"toString","clefOttava":"x","simileMark":"y",'),
    ) as SongModel,
  ],
];

test.each(HOSTILE)("%s neither stops nor breaks the engraver", (_, model) => {
  expect(primitivesOf(engrave(model, OPTIONS).document).filter(isUnpaintable)).toEqual([]);
});
