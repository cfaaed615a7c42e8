import fc from "fast-check";
import {
  ACCENTS,
  type BarModel,
  BEND_TYPES,
  type BeatModel,
  type BendPoint,
  CLEFS,
  createPresetTracks,
  DYNAMICS,
  type GraceModel,
  graceDurationFor,
  HARMONIC_TYPES,
  type MasterBarModel,
  NOTE_VALUES,
  type NoteModel,
  SLIDE_OUTS,
  type SongModel,
  type StringNoteModel,
  TRACK_PRESETS,
  type TrackKind,
  type TrackModel,
  trackKind,
  WHAMMY_TYPES,
} from "../index.ts";

/** A record of which every field but the required ones may be absent. */
const records = <Fields, Key extends keyof Fields>(
  fields: { [Name in keyof Fields]-?: fc.Arbitrary<NonNullable<Fields[Name]>> },
  requiredKeys: Key[],
): fc.Arbitrary<Fields> =>
  fc.record(fields, { requiredKeys, noNullPrototype: true }) as unknown as fc.Arbitrary<Fields>;

const yes = fc.constant(true as const);
const text = fc.string({ minLength: 1, maxLength: 5, unit: "grapheme" });
const oneOf = <Item>(items: readonly Item[]): fc.Arbitrary<Item> => fc.constantFrom(...items);
const count = (min: number, max: number): fc.Arbitrary<number> => fc.integer({ min, max });

/** Offsets of a bend or whammy: never falling. */
const offsets = fc
  .array(count(0, 60), { minLength: 1, maxLength: 4 })
  .map((list) => list.toSorted((a, b) => a - b));

const bendPoints = offsets.chain((list) =>
  fc.tuple(
    ...list.map((offset) => count(0, 12).map((quarterTones): BendPoint => ({ offset, quarterTones }))),
  ),
);

const stringNote: fc.Arbitrary<NoteModel> = records<StringNoteModel, "string" | "fret">(
  {
    string: count(1, 4),
    fret: count(0, 12),
    tiedToPrevious: yes,
    hammerPullToNext: yes,
    slide: fc.record({ out: oneOf(SLIDE_OUTS) }, { noNullPrototype: true }),
    harmonic: fc.record({ type: oneOf(HARMONIC_TYPES) }, { noNullPrototype: true }),
    trill: fc.record(
      { fret: count(0, 12), speed: fc.constant("sixteenth" as const) },
      { noNullPrototype: true },
    ),
    isTapping: yes,
    showStringNumber: yes,
    bend: fc.record({ type: oneOf(BEND_TYPES), points: bendPoints }, { noNullPrototype: true }),
    vibrato: oneOf(["slight", "wide"]),
    fingering: fc.record({ left: oneOf(["index", "little"] as const) }, { noNullPrototype: true }),
    accidental: oneOf(["sharp", "flat"]),
    isDead: yes,
    isGhost: yes,
    isPalmMute: yes,
    isLetRing: yes,
    isStaccato: yes,
    accent: oneOf(ACCENTS),
    ornament: oneOf(["turn"]),
  } as never,
  ["string", "fret"],
);

const NOTES: Readonly<Record<TrackKind, fc.Arbitrary<NoteModel>>> = {
  strings: stringNote,
  pitched: fc.record({ octave: count(0, 9), tone: count(0, 11) }, { noNullPrototype: true }),
  percussion: fc.record({ articulation: count(0, 20) }, { noNullPrototype: true }),
};

const placeOf = (note: NoteModel): number =>
  note.string ?? note.articulation ?? note.octave! * 12 + note.tone!;

/** Grace notes carry no techniques here. */
const bare = ({ string, fret, octave, tone, articulation }: NoteModel): GraceModel["notes"][number] => {
  if (string !== undefined) return { string, fret: fret! };
  return octave !== undefined ? { octave, tone: tone! } : { articulation: articulation! };
};

const graces = (note: fc.Arbitrary<NoteModel>): fc.Arbitrary<GraceModel> =>
  fc
    .tuple(oneOf(["beforeBeat", "onBeat"] as const), fc.array(note.map(bare), { minLength: 1, maxLength: 3 }))
    .map(([type, [first, ...others]]) => ({
      type,
      notes: [first!],
      duration: graceDurationFor(1 + others.length),
      ...(others.length > 0 && { run: others.map((other) => ({ notes: [other] })) }),
    }));

const beats = (note: fc.Arbitrary<NoteModel>): fc.Arbitrary<BeatModel> =>
  fc
    .tuple(
      fc.uniqueArray(note, { selector: placeOf, maxLength: 4 }),
      fc.record(
        {
          duration: oneOf(NOTE_VALUES),
          dots: oneOf([1, 2] as const),
          tuplet: fc.record({ numerator: count(2, 9), denominator: count(2, 8) }, { noNullPrototype: true }),
          dynamics: oneOf(DYNAMICS.filter((level) => level !== "f")),
          text,
          lyrics: fc.array(text, { minLength: 1, maxLength: 2 }),
          whammy: fc.record(
            {
              type: oneOf(WHAMMY_TYPES),
              points: offsets.map((list) => list.map((offset) => ({ offset, value: offset / 2 }))),
            },
            { noNullPrototype: true },
          ),
          slap: yes,
          grace: graces(note),
        },
        { requiredKeys: ["duration"], noNullPrototype: true },
      ),
    )
    .map(([notes, beat]) => ({ ...beat, ...(notes.length === 0 && { isRest: true }), notes }) as BeatModel);

const bars = (kind: TrackKind): fc.Arbitrary<BarModel> =>
  fc.record(
    {
      voices: fc.array(
        fc.record(
          { beats: fc.array(beats(NOTES[kind]), { minLength: 1, maxLength: 5 }) },
          { noNullPrototype: true },
        ),
        { minLength: 1, maxLength: 2 },
      ),
      clef: oneOf(CLEFS.filter((clef) => clef !== "g2")),
    },
    { requiredKeys: ["voices"], noNullPrototype: true },
  );

const masterBars: fc.Arbitrary<MasterBarModel> = fc.record(
  {
    timeSignature: fc.record(
      { numerator: count(1, 12), denominator: oneOf([2, 4, 8]) },
      { noNullPrototype: true },
    ),
    keySignature: fc.record(
      { accidentals: count(-7, 7), mode: oneOf(["major", "minor"] as const) },
      { noNullPrototype: true },
    ),
    repeatStart: yes,
    repeatEnd: fc.record({ count: count(1, 4) }, { noNullPrototype: true }),
    section: fc.record({ text }, { noNullPrototype: true }),
    isFreeTime: yes,
  },
  { requiredKeys: [], noNullPrototype: true },
);

const tracks = (barCount: number): fc.Arbitrary<TrackModel> =>
  oneOf([TRACK_PRESETS.standard, TRACK_PRESETS.bass, TRACK_PRESETS.piano, TRACK_PRESETS.drums]).chain(
    (preset) => {
      const track = createPresetTracks(preset, [])[0]!;
      return fc
        .array(bars(trackKind(track)), { minLength: barCount, maxLength: barCount })
        .map((list) => ({ ...track, bars: list }));
    },
  );

/**
 * Any valid song of up to four bars and three tracks, for rules that must hold for every song:
 * `fc.assert(fc.property(anySong, (song) => …))`. Its bars need not be full.
 */
export const anySong: fc.Arbitrary<SongModel> = count(1, 4).chain((barCount) =>
  fc.record(
    {
      title: fc.string({ unit: "grapheme" }),
      artist: text,
      tempoBpm: count(10, 400),
      masterBars: fc.array(masterBars, { minLength: barCount, maxLength: barCount }),
      tracks: fc.array(tracks(barCount), { minLength: 1, maxLength: 3 }),
    },
    { requiredKeys: ["title", "tempoBpm", "masterBars", "tracks"], noNullPrototype: true },
  ),
);
