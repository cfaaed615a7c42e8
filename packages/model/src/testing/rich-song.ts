/*
 * Builds one song from two sources: the text notation gives the four tracks, and records written
 * by hand replace or extend what it can't say. The guitar gets all its bars from guitarBeats,
 * while piano and drums keep theirs and gain a grace note through withGrace, which finds the first
 * beat of the first voice by identity. Master bars, guitarBeats and the lines of band must agree
 * on four bars. The result is made once at import and shared by its importers; since it is frozen,
 * a variant has to start from a copy.
 */
import { mapBeats } from "../edit/update.ts";
import type { BarModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { GraceNoteModel, StringNoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import { song } from "./notation.ts";
import { deepFreeze } from "./places.ts";

/**
 * Each line needs four bars, even the guitar's, whose bars are replaced later, or song throws. The
 * staff has to follow the piano, from which it takes its name and program. In the piano, "q@D4~"
 * is continued by "~h" in the next bar, which repeats D4 because it writes no notes. The first bar
 * holds three quarters in the piano, staff and drums; the others hold a whole note's length. The
 * metre that they are measured by stands in the master bars of richSong: 3/4, then a bar marked
 * isFreeTime, then 4/4. A change there needs a change here.
 */
const band = song(`
  guitar: 3/4 rw | w | w | w
  piano: 3/4 q@C4,E4 q@G4 q@D4~ / rh. | ~h h@A4 | w | w
  staff: h.@C3 | w | w | w
  drums: q@1 q@2+isGhost q@3 | w | w | w
`);

/**
 * The string comes first, then the fret: note(6, 3) is fret 3 on string 6. Techniques are spread
 * last and so could replace either. The type admits only fields of string notes; piano and drum
 * notes come from the notation or are written out.
 */
const note = (string: number, fret: number, techniques: Partial<StringNoteModel> = {}): StringNoteModel => ({
  string,
  fret,
  ...techniques,
});

/**
 * A quarter unless the techniques, spread last, give another duration. The lengths in guitarBeats
 * have to fit the master bars: the first bar has a dotted quarter, an eighth and a quarter, 1.5 +
 * 0.5 + 1 = 3 quarters for 3/4, with the grace notes not counted. The second has three triplet
 * quarters and a rest, 3 × 2/3 + 1 = 3. The third has only 3 of the 4 quarters of 4/4 and is
 * marked isAnacrusis; the fourth is a full whole note.
 */
const beat = (techniques: Partial<BeatModel>, ...notes: readonly StringNoteModel[]): BeatModel => ({
  duration: "quarter",
  notes,
  ...techniques,
});

/** Three bars of guitar with every technique of beats, notes and grace notes. */
const guitarBeats: readonly (readonly BeatModel[])[] = [
  [
    beat(
      {
        dots: 1,
        dynamics: "mf",
        text: "let it go",
        chord: {
          name: "Am7",
          firstFret: 5,
          strings: [5, 5, 5, 5, 7, -1],
          barreFrets: [5],
          showName: false,
          showDiagram: false,
          showFingering: false,
        },
        lyrics: ["la", ""],
        strum: { direction: "arpeggioDown", speed: "slow" },
        pickStroke: "down",
        tremoloPicking: "sixteenth",
        slap: true,
        pop: true,
        tap: true,
        fade: "fadeIn",
        crescendo: "crescendo",
        wah: "open",
        golpe: "thumb",
        rasgueado: "miiTriplet",
        barre: { fret: 5, shape: "half" },
        slashed: true,
      },
      note(6, 3, { hammerPullToNext: true, isPalmMute: true, vibrato: "wide", accidental: "flat" }),
      note(5, 0, { slide: { out: "shift", in: "fromBelow" }, showStringNumber: true }),
      note(4, 12, { harmonic: { type: "artificial", artificialKey: 12 } }),
      note(3, 5, { trill: { fret: 7, speed: "sixteenth" }, fingering: { left: "index", right: "thumb" } }),
    ),
    beat(
      {
        duration: "eighth",
        whammy: {
          type: "dip",
          points: [
            { offset: 0, value: 0 },
            { offset: 30, value: -4 },
            { offset: 60, value: 0 },
          ],
        },
        ottava: "8va",
        deadSlapped: true,
        showTimer: true,
        timer: 1500,
        beamDirection: "up",
        beamingMode: "forceSplitOnSecondaryToNext",
        invertBeamDirection: true,
      },
      note(6, 5, { tiedToPrevious: true, isTapping: true, accent: "heavy", ornament: "turn" }),
      note(2, 7, {
        bend: {
          type: "bend",
          points: [
            { offset: 0, quarterTones: 0 },
            { offset: 60, quarterTones: 4 },
          ],
        },
      }),
    ),
    beat(
      {
        computedBeamDirection: "down",
        grace: {
          type: "beforeBeat",
          notes: [
            { string: 1, fret: 2, hammerPullToNext: true },
            {
              string: 2,
              fret: 3,
              isDead: true,
              bend: { type: "prebend", points: [{ offset: 0, quarterTones: 2 }] },
            },
          ],
          duration: "sixteenth",
          computedBeamDirection: "up",
          run: [{ notes: [{ string: 1, fret: 3, slide: { out: "legato" } }], computedBeamDirection: "up" }],
        },
      },
      note(1, 5, { isDead: true, isGhost: true, isLetRing: true, isStaccato: true }),
    ),
  ],
  [
    ...[3, 5, 7].map((fret) =>
      beat({ duration: "quarter", tuplet: { numerator: 3, denominator: 2 } }, note(1, fret)),
    ),
    { duration: "quarter", isRest: true, notes: [], chosenDynamics: "pp" },
  ],
  [beat({ duration: "half", dots: 1 }, note(1, 0))],
  [beat({ duration: "whole" }, note(1, 0))],
];

/**
 * Taken by position, so the order of names must be that of the lines in band; swapping two lines
 * would put string fields such as the capo on another instrument. The staff goes into the song as
 * it is. The other three each carry a grace note of their own kind: string and fret for the
 * guitar, octave and tone for the piano, articulation for the drums.
 */
const [guitar, piano, staff, drums] = band.tracks;
/** The bars with a grace note before their first beat. */
const withGrace = ([first, ...others]: readonly BarModel[], note: GraceNoteModel): readonly BarModel[] => [
  mapBeats(first!, (beat) =>
    beat === first!.voices[0]!.beats[0]
      ? { ...beat, grace: { type: "onBeat", duration: "eighth", notes: [note] } }
      : beat,
  ),
  ...others,
];
/**
 * Called once for the song's board and once for the guitar track's own. Each call makes new
 * records, so the two boards share none and differ only in the id of their single pedal.
 */
const chain = (id: string) => ({
  chain: [{ id, type: "drive", model: "overdrive", bypass: false, params: { gain: 0.5 } }],
});

/**
 * A song without fault in which every field that a record can have is set somewhere. For whatever must hold for
 * all of them: saving and opening, converting to other formats, surviving broken values.
 */
export const richSong: SongModel = deepFreeze<SongModel>({
  title: "Everything",
  subtitle: "at once",
  artist: "The Fixtures",
  album: "Records",
  words: "A. Writer",
  music: "B. Composer",
  copyright: "2024",
  notices: "Play it loud",
  instructions: "With feeling",
  tab: "C. Tabber",
  tempoBpm: 132,
  tempoLabel: "Allegro",
  defaultSystemsLayout: 2,
  systemsLayout: [1, 2],
  chordDiagramsOnTop: false,
  chordDiagramsInScore: true,
  displayTuning: false,
  hideDynamics: true,
  barNumberDisplay: "firstOfSystem",
  bracketExtendMode: "groupSimilarInstruments",
  useSystemSignSeparator: true,
  extendBarLines: true,
  hideUselessRests: true,
  hideTupletBracket: true,
  pageTexts: [
    { slot: "header", element: "title", template: "%TITLE%", align: "center", hidden: false },
    { slot: "footer", element: "copyright2", template: "All rights reserved" },
  ],
  singleTrackTrackNamePolicy: "allSystems",
  multiTrackTrackNamePolicy: "hidden",
  firstSystemTrackNameMode: "fullName",
  otherSystemsTrackNameMode: "fullName",
  firstSystemTrackNameOrientation: "horizontal",
  otherSystemsTrackNameOrientation: "horizontal",
  multiTrackMultiBarRest: true,
  perTrackMultiBarRest: [0, 3],
  systemBreaks: [1, 3],
  pedalboards: { steelGuitar: chain("song") },
  masterBars: [
    {
      timeSignature: { numerator: 3, denominator: 4 },
      keySignature: { accidentals: -2, mode: "minor" },
      repeatStart: true,
      section: { text: "Verse", marker: "A" },
      tempoChanges: [{ position: 0.5, bpm: 90, isLinear: true, label: "rit." }],
      tripletFeel: "triplet8th",
      directions: ["segno", "daCoda"],
      barLineLeft: "dashed",
      barLineRight: "heavy",
      fermata: [{ offset: 960, type: "long", length: 0.5 }],
      beamingRule: { duration: "eighth", groups: [2, 2, 2] },
      displayScale: 1.5,
    },
    { isFreeTime: true, alternateEndings: [1], repeatEnd: { count: 2 } },
    { timeSignature: { numerator: 4, denominator: 4 }, timeSignatureCommon: true, isAnacrusis: true },
    { isDoubleBar: true },
  ],
  tracks: [
    {
      ...guitar!,
      shortName: "Gtr",
      midiBank: 128,
      tuningName: "Standard",
      color: "#3a5a8c",
      capo: 2,
      autoLetRing: true,
      transposition: 12,
      showTablature: false,
      showSlash: true,
      showNumbered: true,
      standardNotationLineCount: 4,
      defaultSystemsLayout: 4,
      systemsLayout: [3],
      volume: 12,
      balance: 4,
      isMute: true,
      isSolo: true,
      isVisibleOnMultiTrack: false,
      chords: [{ name: "C", strings: [0, 1, 0, 2, 3, -1] }],
      systemBreaks: [2],
      pedalboard: chain("track"),
      bars: guitarBeats.map((beats) => ({ voices: [{ beats }] })),
    },
    {
      ...piano!,
      showStandardNotation: false,
      bars: withGrace(piano!.bars, { octave: 5, tone: 1 }).map((bar, index) =>
        index > 0
          ? bar
          : {
              ...bar,
              simileMark: "simple",
              displayScale: 2,
              clef: "c3",
              clefOttava: "8vb",
              sustainPedals: [
                { position: 0, type: "down" },
                { position: 0.75, type: "up" },
              ],
              keySignature: { accidentals: 3, mode: "major" },
              soundChanges: [{ position: 0.25, midiProgram: 4, midiBank: 1, label: "Electric" }],
              barNumberDisplay: "hide",
            },
      ),
    },
    staff!,
    { ...drums!, bars: withGrace(drums!.bars, { articulation: 1 }) },
  ],
});
