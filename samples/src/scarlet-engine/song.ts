/*
 * Puts the sample song together as one constant, built once when the module loads. Each
 * instrument's bars come from a builder of their own, and the master bars, which belong to no
 * track, from another. The lists are set side by side just as they come, so their lengths have to
 * agree in the builders already.
 */
import { DEFAULT_PERCUSSION_ARTICULATIONS, type SongModel, type TrackModel } from "@quavrelle/model";
import { buildBassBars } from "./bass.ts";
import { buildDrumBars } from "./drums.ts";
import { buildMasterBars } from "./form.ts";
import { buildLeadBars } from "./lead-guitar.ts";
import { PEDALBOARDS, PIANO_PEDALBOARD } from "./pedalboards.ts";
import { buildPianoBars } from "./piano.ts";
import { buildRhythmBars } from "./rhythm-guitar.ts";

/**
 * Open strings as MIDI numbers, from the lowest, 40 or E2, up to the highest, 64 or E4.
 */
const GUITAR = { tuning: [40, 45, 50, 55, 59, 64], displayTransposition: -12 };

/**
 * Spread into both piano tracks, so that the two staves can't drift apart in sound or volume.
 */
const PIANO = {
  name: "Piano",
  shortName: "Pno.",
  color: "#c9a6f2",
  midiProgram: 0,
  volume: 8,
  balance: 11,
  pedalboard: PIANO_PEDALBOARD,
};

/**
 * The order counts: the piano's lower staff refers to the track before it, so nothing may come
 * between the two.
 */
function buildTracks(): readonly TrackModel[] {
  // One call gives both staves, which are then split over two tracks.
  const piano = buildPianoBars();
  return [
    {
      ...GUITAR,
      name: "Lead Guitar",
      shortName: "Ld.",
      color: "#f0d264",
      midiProgram: 30,
      volume: 9,
      bars: buildLeadBars(),
    },
    {
      ...GUITAR,
      name: "Rhythm Guitar",
      shortName: "Rhy.",
      color: "#88aef2",
      midiProgram: 29,
      volume: 9,
      balance: 5,
      bars: buildRhythmBars(),
    },
    {
      name: "Bass",
      shortName: "Bs.",
      color: "#63d9c1",
      midiProgram: 34,
      tuning: [28, 33, 38, 43],
      displayTransposition: -12,
      volume: 11,
      bars: buildBassBars(),
    },
    { ...PIANO, bars: piano.upper },
    { ...PIANO, staffOfPrevious: true, bars: piano.lower },
    {
      name: "Drums",
      shortName: "Dr.",
      color: "#f4788c",
      midiProgram: 0,
      isPercussion: true,
      percussionArticulations: DEFAULT_PERCUSSION_ARTICULATIONS,
      volume: 9,
      bars: buildDrumBars(),
    },
  ];
}

/** A rock band with a piano: every track follows one plan of chords. */
export const scarletEngine: SongModel = {
  title: "Scarlet Engine",
  subtitle: "Quavrelle sample score",
  artist: "Quavrelle",
  music: "Quavrelle",
  copyright: "© Quavrelle",
  tempoBpm: 132,
  tempoLabel: "Driving",
  masterBars: buildMasterBars(),
  pedalboards: PEDALBOARDS,
  tracks: buildTracks(),
};
