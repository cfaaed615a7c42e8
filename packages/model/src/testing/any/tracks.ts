import fc from "fast-check";
import { createPresetTracks, TRACK_PRESETS } from "../../edit/create.ts";
import {
  type BarModel,
  CLEFS,
  SIMILE_MARKS,
  type SoundChange,
  type SustainPedal,
  type VoiceModel,
} from "../../records/bar.ts";
import { OTTAVAS } from "../../records/beat.ts";
import { BAR_NUMBER_DISPLAYS } from "../../records/master-bar.ts";
import type { PedalboardModel, PedalSlotModel, TrackKind, TrackModel } from "../../records/track.ts";
import { trackKind } from "../../tracks.ts";
import { compact } from "../../values.ts";
import { beatsFor, chord } from "./beats.ts";
import { displayScale, keySignature } from "./master-bars.ts";
import { ascending, count, no, oneOf, position, record, some, someOf, text, unusual, yes } from "./record.ts";

const barsFor = (track: TrackModel): fc.Arbitrary<BarModel> => {
  const beat = beatsFor(track);
  const voice = record<VoiceModel>({ beats: fc.array(beat, { minLength: 1, maxLength: 5 }) }, {});
  return record<BarModel>(
    { voices: some(voice, 2) },
    {
      simileMark: oneOf(SIMILE_MARKS),
      displayScale,
      clef: unusual(CLEFS, "g2"),
      clefOttava: oneOf(OTTAVAS),
      sustainPedals: ascending(record<SustainPedal>({ position, type: fc.constant("down") }, {}), "position"),
      keySignature,
      soundChanges: ascending(
        record<SoundChange>(
          { position, midiProgram: count(0, 127) },
          { midiBank: count(1, 300), label: text },
        ),
        "position",
      ),
      barNumberDisplay: oneOf(BAR_NUMBER_DISPLAYS),
    },
  );
};

/** The pedal goes down, up, down, up. */
function withPedalInTurns(bars: readonly BarModel[]): readonly BarModel[] {
  let isDown = false;
  return bars.map((bar) => {
    if (!bar.sustainPedals) return bar;
    const sustainPedals = bar.sustainPedals.map((mark): SustainPedal => {
      isDown = !isDown;
      return { ...mark, type: isDown ? "down" : "up" };
    });
    return { ...bar, sustainPedals };
  });
}

export const pedalboard = record<PedalboardModel>(
  {
    chain: fc.uniqueArray(
      record<PedalSlotModel>(
        {
          id: text,
          type: oneOf(["drive", "delay"]),
          model: text,
          bypass: fc.boolean(),
          params: fc.record({ gain: oneOf([0, 0.5]) }, { noNullPrototype: true }),
        },
        {},
      ),
      { selector: ({ id }) => id, maxLength: 2 },
    ),
  },
  {},
);

/** How bars are spread over systems, by the song or a track. */
export const layoutOf = (barCount: number) => ({
  defaultSystemsLayout: oneOf([1, 2, 5]),
  systemsLayout: some(count(1, 4)),
  systemBreaks:
    barCount > 1
      ? someOf(Array.from({ length: barCount - 1 }, (_, index) => index + 1))
      : fc.constant(undefined),
});

type Settings = Omit<TrackModel, "bars" | "name" | "midiProgram" | "staffOfPrevious" | PresetField>;
type PresetField = "tuning" | "isPercussion" | "percussionArticulations";

const settingsOf = (barCount: number): fc.Arbitrary<Settings> =>
  record<Settings>(
    {},
    {
      ...layoutOf(barCount),
      shortName: text,
      midiBank: count(1, 300),
      tuningName: text,
      color: oneOf(["#3a5a8c", "#ff0000"]),
      capo: count(1, 12),
      autoLetRing: yes,
      displayTransposition: oneOf([-12, -3, 2, 12]),
      transposition: oneOf([-12, 5, 12]),
      showTablature: no,
      showStandardNotation: no,
      showSlash: yes,
      showNumbered: yes,
      standardNotationLineCount: oneOf([1, 4, 6]),
      volume: count(0, 14),
      balance: oneOf([0, 4, 16]),
      isMute: yes,
      isSolo: yes,
      isVisibleOnMultiTrack: no,
      chords: some(chord),
      pedalboard,
    },
  );

const STRINGS_ONLY = {
  tuningName: undefined,
  capo: undefined,
  autoLetRing: undefined,
  showTablature: undefined,
};
/** What a kind of track can't have, or would not be seen without. */
const REFUSED: Readonly<Record<TrackKind, object>> = {
  strings: {},
  pitched: { ...STRINGS_ONLY, showStandardNotation: undefined },
  percussion: {
    ...STRINGS_ONLY,
    showStandardNotation: undefined,
    displayTransposition: undefined,
    transposition: undefined,
  },
};

/** An instrument with its staves: one, or two of a piano. */
export const instruments = (barCount: number): fc.Arbitrary<readonly TrackModel[]> =>
  fc.oneof(
    ...Object.values(TRACK_PRESETS).map((preset) => {
      const staves = createPresetTracks(preset, []);
      const bars = fc.tuple(
        ...staves.map((staff) => fc.array(barsFor(staff), { minLength: barCount, maxLength: barCount })),
      );
      return fc.tuple(settingsOf(barCount), bars).map(([settings, barsOfStaves]) =>
        staves.map((staff, index) =>
          compact<TrackModel>({
            ...structuredClone({ ...staff, ...settings }),
            ...REFUSED[trackKind(staff)],
            ...(settings.showStandardNotation === false && { showTablature: undefined }),
            bars: withPedalInTurns(barsOfStaves[index]!),
          }),
        ),
      );
    }),
  );
