/*
 * Lays out the road map of the song: where sections start, which bars repeat, and where playing
 * jumps. The instrument parts that import the indexes use them to pick chords by bar, so moving
 * one also means changing the chord plan and the lengths of the parts.
 */
import { masterBarList, ritardando } from "../writing/index.ts";

/** Where everything begins: indexes of bars, from 0. */
export const BAR = {
  intro: 0,
  verse: 8,
  firstEnding: 15,
  secondEnding: 16,
  pre: 17,
  /** Half as long as the others. */
  short: 20,
  chorus: 21,
  toCoda: 28,
  bridge: 29,
  solo: 37,
  dalSegno: 48,
  coda: 49,
  ritardando: 55,
  last: 56,
} as const;

const BAR_COUNT = BAR.last + 1;

/**
 * The list of master bars is keyed by numbers from 1, so index 8, the verse, becomes key 9.
 */
const numberOf = (index: number) => index + 1;

/**
 * Bars 8 to 15 repeat, with 16 as the second ending. From index 48 the player returns to the segno
 * at 17, leaves after 28 and goes on at the coda, 49. The 2/4 at index 20 needs the explicit 4/4
 * at 21 to end it.
 */
export const buildMasterBars = () =>
  masterBarList(BAR_COUNT, {
    [numberOf(BAR.intro)]: {
      keySignature: { accidentals: 0, mode: "minor" },
      section: { text: "Intro" },
    },
    [numberOf(BAR.verse)]: { repeatStart: true, section: { text: "Verse" } },
    [numberOf(BAR.firstEnding)]: { repeatEnd: { count: 2 }, alternateEndings: [1] },
    [numberOf(BAR.secondEnding)]: { alternateEndings: [2] },
    [numberOf(BAR.pre)]: { directions: ["segno"], section: { text: "Pre" } },
    [numberOf(BAR.short)]: { timeSignature: { numerator: 2, denominator: 4 } },
    [numberOf(BAR.chorus)]: { timeSignature: { numerator: 4, denominator: 4 }, section: { text: "Chorus" } },
    [numberOf(BAR.toCoda)]: { directions: ["daCoda"], isDoubleBar: true },
    [numberOf(BAR.bridge)]: { section: { text: "Bridge" } },
    [numberOf(BAR.solo)]: { section: { text: "Solo" } },
    [numberOf(BAR.dalSegno)]: { directions: ["dalSegnoAlCoda"], isDoubleBar: true },
    [numberOf(BAR.coda)]: { directions: ["coda"], section: { text: "Coda" } },
    [numberOf(BAR.ritardando)]: { tempoChanges: [ritardando(112)] },
    [numberOf(BAR.last)]: { fermata: [{ offset: 0, type: "long" }] },
  });
