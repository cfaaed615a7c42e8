/*
 * Turns the resolved beats of a staff into records that can still be changed before they become
 * beats of the song. voiceLinesOf swaps the nesting from voices within bars to bars within voices,
 * so that a later pass can follow one voice over bar lines. toEntry parses each beat and its notes
 * once and sets the writable fields to their starting values. Effects that fit the song's beat as
 * they are go into one partial beat, to be spread into the result; the others are kept apart
 * because they need more work.
 */
import {
  type Barre,
  type BeamingMode,
  type BeatModel,
  compact,
  type GraceType,
  MAX_FRET,
  type PickStroke,
  type Strum,
  type Vibrato,
  type Whammy,
} from "@quavrelle/model";
import type { ResolvedBeat, ResolvedStaff } from "../gpif/structure.ts";
import {
  childrenByName,
  type ElementsByName,
  flag,
  innerText,
  parseIntSafe,
  propertiesOf,
  unless,
  xPropertiesOf,
} from "../gpif/values.ts";
import { SLOW_BRUSH, X_PROPERTIES } from "../tables/properties.ts";
import {
  BEAMING_PROPERTIES,
  CRESCENDO_WORDS,
  DYNAMICS_WORDS,
  FADE_WORDS,
  GOLPE_WORDS,
  GRACE_WORDS,
  OTTAVA_WORDS,
  RASGUEADO_WORDS,
  STEM_WORDS,
  STROKE_WORDS,
  TREMOLO_WORDS,
  VIBRATO_WORDS,
  WAH_WORDS,
} from "../tables/words.ts";
import { childElements } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { type CurvePoint, pointsOfAttributes, pointsOfProperties } from "./curves.ts";
import { type ParsedNote, parseNote } from "./note-record.ts";

/** The beats of one voice in every bar of a staff; none where the bar lacks the voice. */
export type VoiceLine = readonly (readonly BeatEntry[])[];

/** A beat on its way into the song. */
export interface BeatEntry {
  /**
   * Null when the beat has no rhythm; the conversion then takes a quarter.
   */
  readonly rhythm: XmlElement | null;
  readonly effects: ParsedBeatEffects;
  readonly notes: readonly NoteEntry[];
  /**
   * Starts undefined and waits for the pass over the whole voice. The conversion reads this field
   * and not the raw points in the effects.
   */
  whammy: Whammy | undefined;
  /**
   * Starts with the beat's own lines and stays writable for lyrics of the track. The conversion
   * reads it in place of the list in the effects.
   */
  lyrics: readonly string[] | undefined;
}

/** A note on its way into the song, with what it has to do with other notes. */
export interface NoteEntry {
  parsed: ParsedNote;
  /**
   * Starts with the mark in the file, which the pass for ties can still overrule.
   */
  isTied: boolean;
  /** The note that it is tied to was bent. */
  continuesBend: boolean;
  /**
   * False until the legato pass, which runs for string staves alone.
   */
  isHammered: boolean;
}

/** The lines of all voices that the staff has anywhere. */
export function voiceLinesOf({ bars }: ResolvedStaff): readonly VoiceLine[] {
  // Taken over all bars, so each line has a list for every bar and its indexes match those of the
  // staff. Bars with one, two and one voices give two lines of three lists, the second line's
  // outer two being empty. Without bars the maximum is -Infinity, which Array.from takes as length
  // 0.
  const voiceCount = Math.max(...bars.map(({ voices }) => voices.length));
  return Array.from({ length: voiceCount }, (_, voiceIndex) =>
    bars.map(({ voices }) => (voices[voiceIndex]?.beats ?? []).map(toEntry)),
  );
}

/**
 * Makes new records at each call, so a pass that writes to one entry leaves the others alone.
 */
function toEntry({ element, notes, rhythm }: ResolvedBeat): BeatEntry {
  const effects = parseBeatEffects(element);
  return {
    rhythm,
    effects,
    notes: notes.map((note) => {
      const parsed = parseNote(note);
      return { parsed, isTied: parsed.isTieDestination, continuesBend: false, isHammered: false };
    }),
    whammy: undefined,
    lyrics: effects.lyrics,
  };
}

/** What a beat carries beside its rhythm and its notes. */
interface ParsedBeatEffects {
  /** All that the song says of a beat just like that. */
  readonly techniques: Partial<BeatModel>;
  /** The beat is a grace note of the next one. */
  readonly graceKind: GraceType | undefined;
  /**
   * Empty when the beat names no chord.
   */
  readonly chordId: string;
  /** One text for each line. */
  readonly lyrics: readonly string[] | undefined;
  /** For notes that have none of their own. */
  readonly vibrato: Vibrato | undefined;
  readonly whammyPoints: readonly CurvePoint[];
}

/**
 * Leaves out of the techniques what is absent or off, so that spreading them adds only what the
 * beat really has.
 */
function parseBeatEffects(element: XmlElement): ParsedBeatEffects {
  const children = childrenByName(element);
  const properties = propertiesOf(element);
  const xProperties = xPropertiesOf(element);
  const whammy = children.get("Whammy");
  // -1 can't be a written duration and so stands for none; a 0 is kept.
  const timer = parseIntSafe(children.text("Timer"), -1);
  const lyrics = children.get("Lyrics");
  const drawnStem = STEM_WORDS.read(children.text("TransposedPitchStemOrientation"));
  // With this flag the drawn stem is the user's choice as well, unless the user's own element
  // already names a direction. The drawn one is kept beside it as the computed direction in either
  // case.
  const isUserStem = children.has("TransposedPitchStemOrientationUserDefined");
  // Dynamics of "f" are left out, and so is an empty text. A tremolo with an unknown word becomes
  // eighths instead of being lost.
  return {
    techniques: compact<Partial<BeatModel>>({
      dynamics: unless("f", DYNAMICS_WORDS.read(children.text("Dynamic"))),
      text: children.text("FreeText") || undefined,
      strum: strumOf(children, properties, xProperties),
      pickStroke: strokeOf(properties, "PickStroke"),
      tremoloPicking: children.has("Tremolo")
        ? (TREMOLO_WORDS.read(children.text("Tremolo")) ?? "eighth")
        : undefined,
      slap: flag(properties.isEnabled("Slapped")),
      pop: flag(properties.isEnabled("Popped")),
      fade: FADE_WORDS.read(children.text("Fadding")),
      crescendo: CRESCENDO_WORDS.read(children.text("Hairpin")),
      wah: WAH_WORDS.read(children.text("Wah")),
      golpe: GOLPE_WORDS.read(children.text("Golpe")),
      rasgueado: RASGUEADO_WORDS.read(properties.childText("Rasgueado", "Rasgueado")),
      barre: barreOf(properties),
      slashed: flag(children.has("Slashed")),
      ottava: OTTAVA_WORDS.read(children.text("Ottavia")),
      deadSlapped: flag(children.has("DeadSlapped")),
      showTimer: flag(children.has("Timer")),
      timer: timer < 0 ? undefined : timer,
      beamDirection:
        STEM_WORDS.read(children.text("UserTransposedPitchStemOrientation")) ??
        (isUserStem ? drawnStem : undefined),
      computedBeamDirection: drawnStem,
      beamingMode: beamingModeOf(xProperties),
      invertBeamDirection: flag(xProperties.get(X_PROPERTIES.invertBeam) === 1),
    }),
    graceKind: GRACE_WORDS.read(children.text("GraceNotes")),
    chordId: children.text("Chord") ?? "",
    lyrics: lyrics && childElements(lyrics, "Line").map(innerText),
    vibrato: VIBRATO_WORDS.read(properties.childText("VibratoWTremBar", "Strength")),
    whammyPoints: [
      ...(properties.has("WhammyBar") ? pointsOfProperties(properties, "WhammyBar") : []),
      ...(whammy ? pointsOfAttributes(whammy) : []),
    ],
  };
}

/** Whatever isn't up is down. */
const strokeOf = (properties: ElementsByName, name: string): PickStroke | undefined =>
  properties.has(name) ? (STROKE_WORDS.read(properties.childText(name, "Direction")) ?? "down") : undefined;

/**
 * Tries the brush first and looks at the arpeggio only when there is none.
 */
function strumOf(
  children: ElementsByName,
  properties: ElementsByName,
  xProperties: ReadonlyMap<string, number>,
): Strum | undefined {
  // The limit itself still counts as fast, and so does a missing duration, which is taken as 0.
  const speedOf = (duration: number | undefined): Strum["speed"] =>
    (duration ?? 0) > SLOW_BRUSH ? "slow" : "fast";
  const brush = strokeOf(properties, "Brush");
  const brushDuration = xProperties.get(X_PROPERTIES.brushDuration);
  if (brush) return { direction: brush, speed: speedOf(brushDuration) };
  if (!children.has("Arpeggio")) return undefined;
  // The arpeggio's own duration comes first, then that of the brush. Whatever isn't exactly "Up"
  // runs down.
  return {
    direction: children.text("Arpeggio") === "Up" ? "arpeggioUp" : "arpeggioDown",
    speed: speedOf(xProperties.get(X_PROPERTIES.arpeggioDuration) ?? brushDuration),
  };
}

function barreOf(properties: ElementsByName): Barre | undefined {
  // Tells a missing property, -1, from one with an unreadable fret, which becomes 0 and stays a
  // barre.
  const named = properties.has("BarreFret") ? parseIntSafe(properties.childText("BarreFret", "Fret"), 0) : -1;
  const shape = properties.childText("BarreString", "String");
  if (named < 0 || (shape !== "0" && shape !== "1")) return undefined;
  // Frets beyond the song's range are pulled back to the highest one, not dropped.
  const fret = Math.min(named, MAX_FRET);
  return shape === "1" ? { fret, shape: "half" } : { fret };
}

/**
 * Compares against an id and a value for each mode and takes the first match in key order;
 * undefined leaves the beat without a mode.
 */
const beamingModeOf = (xProperties: ReadonlyMap<string, number>): BeamingMode | undefined =>
  (Object.keys(BEAMING_PROPERTIES) as BeamingMode[]).find((mode) => {
    const [id, value] = BEAMING_PROPERTIES[mode];
    return xProperties.get(id) === value;
  });
