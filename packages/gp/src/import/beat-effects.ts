/*
 * Reads the element of one beat into a flat record of its effects. parseBeatEffects looks at the
 * element in three ways, as named children, as properties and as numeric extra properties, and
 * passes these views to small helpers for strums, strokes, barres and beaming. Words go through
 * lookup tables; one that isn't known ends as undefined or as a default, and no warning is raised
 * here. Nothing is shared between calls, so beats can be parsed in any order.
 */
import {
  type Barre,
  type BeamingMode,
  type Crescendo,
  type Dynamics,
  type Fade,
  type Golpe,
  type GraceType,
  MAX_FRET,
  type Ottava,
  type PickStroke,
  type Rasgueado,
  type StemDirection,
  type Strum,
  type Vibrato,
  type Wah,
} from "@quavrelle/model";
import {
  childrenByName,
  type ElementsByName,
  innerText,
  parseIntSafe,
  propertiesOf,
  xPropertiesOf,
} from "../gpif/index.ts";
import {
  BEAMING_PROPERTIES,
  CRESCENDO_WORDS,
  DYNAMICS_WORDS,
  FADE_WORDS,
  GOLPE_WORDS,
  GRACE_WORDS,
  OTTAVA_WORDS,
  RASGUEADO_WORDS,
  SLOW_BRUSH,
  STEM_WORDS,
  STROKE_WORDS,
  VIBRATO_WORDS,
  WAH_WORDS,
  X_PROPERTIES,
} from "../tables/index.ts";
import { childElements, type XmlElement } from "../xml/index.ts";
import { type CurvePoint, pointsOfAttributes, pointsOfProperties } from "./curves.ts";

/** What a beat carries beside its rhythm and its notes. */
export interface ParsedBeatEffects {
  readonly dynamics: Dynamics | undefined;
  /** The beat is a grace note of the next one. */
  readonly graceKind: GraceType | undefined;
  /**
   * Empty, not undefined, when the beat has none; the same holds for the chord id.
   */
  readonly text: string;
  readonly chordId: string;
  /** One text for each line. */
  readonly lyrics: readonly string[] | undefined;
  /**
   * Holds a brush or an arpeggio; a beat marked with both counts as brushed.
   */
  readonly strum: Strum | undefined;
  readonly pickStroke: PickStroke | undefined;
  /** How many times the tremolo halves the beat's note value. */
  readonly tremoloMarks: number | undefined;
  readonly slap: boolean;
  readonly pop: boolean;
  readonly fade: Fade | undefined;
  readonly crescendo: Crescendo | undefined;
  readonly wah: Wah | undefined;
  readonly golpe: Golpe | undefined;
  readonly rasgueado: Rasgueado | undefined;
  readonly barre: Barre | undefined;
  readonly slashed: boolean;
  readonly deadSlapped: boolean;
  /** For notes that have none of their own. */
  readonly vibrato: Vibrato | undefined;
  /**
   * Empty when the beat has no whammy in either form that is read.
   */
  readonly whammyPoints: readonly CurvePoint[];
  readonly ottava: Ottava | undefined;
  /**
   * True as soon as the element is there, even if its number can't be used and the timer itself is
   * undefined.
   */
  readonly showTimer: boolean;
  readonly timer: number | undefined;
  /** The direction that the user chose, and that which the file was last drawn with. */
  readonly userStem: StemDirection | undefined;
  readonly drawnStem: StemDirection | undefined;
  readonly beamingMode: BeamingMode | undefined;
  readonly invertBeamDirection: boolean;
}

export function parseBeatEffects(element: XmlElement): ParsedBeatEffects {
  const children = childrenByName(element);
  const properties = propertiesOf(element);
  const xProperties = xPropertiesOf(element);
  const whammy = children.get("Whammy");
  // The fallback of -1 marks a missing or unreadable number; any negative one becomes undefined
  // below, while 0 is a real value.
  const timer = parseIntSafe(children.text("Timer"), -1);
  // Undefined without the element, but an empty list when the element has no lines.
  const lyrics = children.get("Lyrics");
  const drawnStem = STEM_WORDS.read(children.text("TransposedPitchStemOrientation"));
  // The flag makes the drawn direction count as the user's choice. It is asked only when the
  // user's own element gives no direction.
  const isUserStem = children.has("TransposedPitchStemOrientationUserDefined");
  // A tremolo with an unknown text still counts as one mark. Whammy points can come from
  // properties or from attributes of a child; if a beat has both, those of the properties stand
  // first.
  return {
    dynamics: DYNAMICS_WORDS.read(children.text("Dynamic")),
    graceKind: GRACE_WORDS.read(children.text("GraceNotes")),
    text: children.text("FreeText") ?? "",
    chordId: children.text("Chord") ?? "",
    lyrics: lyrics && childElements(lyrics, "Line").map(innerText),
    strum: strumOf(children, properties, xProperties),
    pickStroke: strokeOf(properties, "PickStroke"),
    tremoloMarks: children.has("Tremolo") ? (TREMOLO_MARKS[children.text("Tremolo") ?? ""] ?? 1) : undefined,
    slap: properties.isEnabled("Slapped"),
    pop: properties.isEnabled("Popped"),
    fade: FADE_WORDS.read(children.text("Fadding")),
    crescendo: CRESCENDO_WORDS.read(children.text("Hairpin")),
    wah: WAH_WORDS.read(children.text("Wah")),
    golpe: GOLPE_WORDS.read(children.text("Golpe")),
    rasgueado: RASGUEADO_WORDS.read(properties.childText("Rasgueado", "Rasgueado")),
    barre: barreOf(properties),
    slashed: children.has("Slashed"),
    deadSlapped: children.has("DeadSlapped"),
    vibrato: VIBRATO_WORDS.read(properties.childText("VibratoWTremBar", "Strength")),
    whammyPoints: [
      ...(properties.has("WhammyBar") ? pointsOfProperties(properties, "WhammyBar") : []),
      ...(whammy ? pointsOfAttributes(whammy) : []),
    ],
    ottava: OTTAVA_WORDS.read(children.text("Ottavia")),
    showTimer: children.has("Timer"),
    timer: timer < 0 ? undefined : timer,
    userStem:
      STEM_WORDS.read(children.text("UserTransposedPitchStemOrientation")) ??
      (isUserStem ? drawnStem : undefined),
    drawnStem,
    beamingMode: beamingModeOf(xProperties),
    invertBeamDirection: xProperties.get(X_PROPERTIES.invertBeam) === 1,
  };
}

/**
 * The value is the number of halvings: on a quarter, one mark gives eighths and three give
 * thirty-seconds.
 */
const TREMOLO_MARKS: Readonly<Record<string, number>> = { "1/2": 1, "1/4": 2, "1/8": 3 };

/** Whatever isn't up is down. */
const strokeOf = (properties: ElementsByName, name: string): PickStroke | undefined =>
  properties.has(name) ? (STROKE_WORDS.read(properties.childText(name, "Direction")) ?? "down") : undefined;

function strumOf(
  children: ElementsByName,
  properties: ElementsByName,
  xProperties: ReadonlyMap<string, number>,
): Strum | undefined {
  // A missing duration counts as 0, and one exactly at the limit is still fast.
  const speedOf = (duration: number | undefined): Strum["speed"] =>
    (duration ?? 0) > SLOW_BRUSH ? "slow" : "fast";
  const brush = strokeOf(properties, "Brush");
  const brushDuration = xProperties.get(X_PROPERTIES.brushDuration);
  // Returning here is what puts the brush before the arpeggio.
  if (brush) return { direction: brush, speed: speedOf(brushDuration) };
  if (!children.has("Arpeggio")) return undefined;
  // Any text but "Up" is read as down. Without a duration of its own, the arpeggio takes that of
  // the brush.
  return {
    direction: children.text("Arpeggio") === "Up" ? "arpeggioUp" : "arpeggioDown",
    speed: speedOf(xProperties.get(X_PROPERTIES.arpeggioDuration) ?? brushDuration),
  };
}

function barreOf(properties: ElementsByName): Barre | undefined {
  // -1 means no barre at all, whereas a barre whose fret can't be read is put at 0 and passes the
  // check below.
  const named = properties.has("BarreFret") ? parseIntSafe(properties.childText("BarreFret", "Fret"), 0) : -1;
  const shape = properties.childText("BarreString", "String");
  // Both properties are needed: a fret without a known shape gives no barre.
  if (named < 0 || (shape !== "0" && shape !== "1")) return undefined;
  const fret = Math.min(named, MAX_FRET);
  // The plain barre, "0", leaves the shape out; only "1" names one.
  return shape === "1" ? { fret, shape: "half" } : { fret };
}

/**
 * If several modes match, the first in the table's key order wins, so that order matters.
 */
const beamingModeOf = (xProperties: ReadonlyMap<string, number>): BeamingMode | undefined =>
  (Object.keys(BEAMING_PROPERTIES) as BeamingMode[]).find((mode) => {
    const [id, value] = BEAMING_PROPERTIES[mode];
    return xProperties.get(id) === value;
  });
