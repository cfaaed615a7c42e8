/*
 * Builds the lists of choices for the playing marks of a beat, each from a translate function, so
 * that labels follow the language at the time of the call. The value of an entry is what the
 * matching command receives, and its label or icon is what the user sees. Lists with a none entry
 * carry null for it; those without one describe something that cannot be taken away through that
 * list.
 */
import {
  type Crescendo,
  DYNAMICS,
  type Dynamics,
  type Fade,
  type Golpe,
  type NoteValue,
  type Ottava,
  type PickStroke,
  RASGUEADOS,
  type Rasgueado,
  type StrumDirection,
  type StrumSpeed,
  type Wah,
} from "@quavrelle/model";
import {
  IconArpeggioDown,
  IconArpeggioUp,
  IconCrescendo,
  IconDecrescendo,
  IconFadeIn,
  IconFadeOut,
  IconPickDown,
  IconPickUp,
  IconStrumDown,
  IconStrumUp,
  IconVolumeSwell,
  IconWahClosed,
  IconWahOpen,
  type SegmentedOption,
  type SelectOption,
} from "../../controls/index.ts";
import { iconOption, noneOption, type Translate } from "./rows.tsx";

/*
 * What a beat can be given, in the order in which it is offered. Null takes it away.
 */

type Choices<Value> = (t: Translate) => readonly SegmentedOption<Value>[];
/**
 * Entries for a drop-down, where `Choices` is for a row of segments. The two longest sets of plain
 * names use this one.
 */
type List<Value> = (t: Translate) => readonly SelectOption<Value>[];

/**
 * There is no none entry, so a choice here always replaces one dynamic with another. The translate
 * function is not needed because the values are their own labels.
 */
export const dynamicsOptions: Choices<Dynamics> = () =>
  DYNAMICS.map((value) => ({ value, label: <em>{value}</em> }));

export const crescendoOptions: Choices<Crescendo | null> = (t) => [
  noneOption(t, null),
  iconOption("crescendo", <IconCrescendo />, "Crescendo"),
  iconOption("decrescendo", <IconDecrescendo />, "Decrescendo"),
];

export const fadeOptions: Choices<Fade | null> = (t) => [
  noneOption(t, null),
  iconOption("fadeIn", <IconFadeIn />, "Fade in"),
  iconOption("fadeOut", <IconFadeOut />, "Fade out"),
  iconOption("volumeSwell", <IconVolumeSwell />, "Volume swell"),
];

export const strumOptions: Choices<StrumDirection | null> = (t) => [
  noneOption(t, null),
  iconOption("down", <IconStrumDown />, t("inspector.strum.down")),
  iconOption("up", <IconStrumUp />, t("inspector.strum.up")),
  iconOption("arpeggioDown", <IconArpeggioDown />, t("inspector.strum.arpeggioDown")),
  iconOption("arpeggioUp", <IconArpeggioUp />, t("inspector.strum.arpeggioUp")),
];

/**
 * Has no none entry because a speed is part of a strum: it goes away with the direction, which
 * `strumOptions` can clear.
 */
export const strumSpeedOptions: Choices<StrumSpeed> = (t) => [
  { value: "fast", label: t("inspector.strumSpeed.fast"), title: t("inspector.strumSpeed.fastTitle") },
  { value: "slow", label: t("inspector.strumSpeed.slow"), title: t("inspector.strumSpeed.slowTitle") },
];

export const pickStrokeOptions: Choices<PickStroke | null> = (t) => [
  noneOption(t, null),
  iconOption("down", <IconPickDown />, t("inspector.beat.pickDown")),
  iconOption("up", <IconPickUp />, t("inspector.beat.pickUp")),
];

/**
 * Offers three of the note values. The type admits others, so a beat may hold one that has no
 * entry here.
 */
export const tremoloOptions: Choices<NoteValue | null> = (t) => [
  noneOption(t, null),
  { value: "eighth", label: t("inspector.tremolo.eighth") },
  { value: "sixteenth", label: t("inspector.tremolo.sixteenth") },
  { value: "thirtySecond", label: t("inspector.tremolo.thirtySecond") },
];

export const golpeOptions: Choices<Golpe | null> = (t) => [
  noneOption(t, null),
  { value: "thumb", label: t("inspector.golpe.thumb") },
  { value: "finger", label: t("inspector.golpe.finger") },
];

export const wahOptions: Choices<Wah | null> = (t) => [
  noneOption(t, null),
  iconOption("open", <IconWahOpen />, t("inspector.wah.open")),
  iconOption("closed", <IconWahClosed />, t("inspector.wah.closed")),
];

/**
 * The shape is one half of a barre, so there is no null here; the barre itself is switched on and
 * off elsewhere.
 */
export const barreShapeOptions: Choices<"full" | "half"> = (t) => [
  { value: "full", label: t("inspector.barreShape.full") },
  { value: "half", label: t("inspector.barreShape.half") },
];

/** The names are the players' own: p, i, m, a and e are the fingers in their order. */
export const rasgueadoOptions: List<Rasgueado | null> = (t) => [
  { value: null, label: t("common.none") },
  ...RASGUEADOS.map((value) => ({ value, label: value })),
];

/** For beats and for clefs. */
export const ottavaOptions: List<Ottava | null> = (t) => [
  { value: null, label: t("common.none") },
  ...(["15ma", "8va", "8vb", "15mb"] as const).map((value) => ({ value, label: value })),
];
