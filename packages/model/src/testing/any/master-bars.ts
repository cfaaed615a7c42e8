import fc from "fast-check";
import {
  BAR_LINE_STYLES,
  type BeamingRule,
  DIRECTIONS,
  FERMATA_TYPES,
  type Fermata,
  KEY_MODES,
  type KeySignature,
  type MasterBarModel,
  type RepeatEnd,
  type Section,
  type TempoChange,
  type TimeSignature,
  TRIPLET_FEELS,
} from "../../records/master-bar.ts";
import { compact } from "../../values.ts";
import { ascending, count, oneOf, position, record, some, someOf, text, yes } from "./record.ts";

export const keySignature = record<KeySignature>({ accidentals: count(-7, 7), mode: oneOf(KEY_MODES) }, {});
export const displayScale = oneOf([0.5, 1.5, 3]);

export const masterBar: fc.Arbitrary<MasterBarModel> = record<MasterBarModel>(
  {},
  {
    timeSignature: record<TimeSignature>(
      { numerator: count(1, 12), denominator: oneOf([1, 2, 4, 8, 16, 32]) },
      {},
    ),
    timeSignatureCommon: yes,
    keySignature,
    repeatStart: yes,
    repeatEnd: record<RepeatEnd>({ count: count(1, 4) }, {}),
    alternateEndings: someOf([1, 2, 3, 4]),
    section: record<Section>({ text }, { marker: text }),
    tempoChanges: ascending(
      record<TempoChange>({ position, bpm: count(10, 400) }, { isLinear: yes, label: text }),
      "position",
    ),
    tripletFeel: oneOf(TRIPLET_FEELS),
    isDoubleBar: yes,
    isFreeTime: yes,
    isAnacrusis: yes,
    directions: someOf(DIRECTIONS),
    barLineLeft: oneOf(BAR_LINE_STYLES),
    barLineRight: oneOf(BAR_LINE_STYLES.filter((style) => style !== "lightLight")),
    fermata: someOf([0, 480, 960, 1440]).chain((offsets) =>
      fc.tuple(
        ...offsets.map((offset) =>
          record<Fermata>(
            { offset: fc.constant(offset), type: oneOf(FERMATA_TYPES) },
            { length: oneOf([0.5, 2]) },
          ),
        ),
      ),
    ),
    beamingRule: record<BeamingRule>(
      { duration: oneOf(["eighth", "sixteenth"]), groups: some(count(1, 4)) },
      {},
    ),
    displayScale,
  },
).map((bar) => (bar.barLineRight ? compact<MasterBarModel>({ ...bar, isDoubleBar: undefined }) : bar));
