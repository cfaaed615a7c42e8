import { bendValueText } from "@quavrelle/engrave";
import {
  type Bend,
  drumLabel,
  type Harmonic,
  type KeySignature,
  keyTonicName,
  resolveDrumLabel,
  type Slide,
  type TimeSignature,
  TONE_NAMES,
  type TrackModel,
} from "@quavrelle/model";
import { getTranslator } from "../../i18n/index.ts";
import { knownKey } from "../english.ts";

/** The word's own message where it has one. */
const word = (family: string, value: string): string => {
  const key = knownKey(`music.${family}.${value}`);
  return key ? getTranslator().t(key) : value;
};

type Writer = (value: never, track?: TrackModel) => string | undefined;

const keySignature = ({ accidentals, mode }: KeySignature) =>
  getTranslator().t("music.key.name", { note: keyTonicName(accidentals, mode), mode: word("key", mode) });

/** By the record that has the value, and its field. */
const WRITERS: Readonly<Record<string, Writer>> = {
  "masterBars.timeSignature": ({ numerator, denominator }: TimeSignature) => `${numerator}/${denominator}`,
  "masterBars.keySignature": keySignature,
  "bars.keySignature": keySignature,
  "beats.duration": (value: string) => word("duration", value),
  "notes.articulation"(index: number, track) {
    const drum = track?.percussionArticulations?.[index];
    return drum && resolveDrumLabel(drumLabel(drum), drum.outputMidiNumber, getTranslator().t);
  },
  /** The height of each point as tablature writes it: "0 – full – 0". */
  "notes.bend": ({ points }: Bend) =>
    points.map(({ quarterTones }) => bendValueText(quarterTones) || "0").join(" – "),
  "notes.harmonic": ({ type }: Harmonic) => word("harmonic", type),
  "notes.slide": (slide: Slide) =>
    Object.values(slide)
      .map((way) => word("slide", way))
      .join(", "),
  "notes.tone": (tone: number) => TONE_NAMES[tone],
};

/**
 * How musicians write a value that the song keeps as a number, a code or a record: "3/4", "E Minor", "Snare".
 * Undefined where they have no other way.
 */
export const writerOf = (record = "", field = ""): Writer | undefined => WRITERS[`${record}.${field}`];
