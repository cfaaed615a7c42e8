import {
  BAR_NUMBER_DISPLAYS,
  CLEFS,
  DIRECTIONS,
  FERMATA_TYPES,
  KEY_MODES,
  OTTAVAS,
  SIMILE_MARKS,
  type SystemBreakScope,
  TRACK_PRESETS,
  type TrackPresetId,
} from "@quavrelle/model";
import * as fc from "fast-check";
import { deleteBar, insertBar } from "../bar-list.ts";
import {
  addSustainPedal,
  addTempoChange,
  cycleFermata,
  removeSustainPedal,
  removeTempoChange,
  setAlternateEndings,
  setFermata,
  setRepeatEnd,
  setSustainPedals,
  toggleDirection,
  toggleRepeatEnd,
  toggleRepeatStart,
  toggleTempoChangeLinear,
} from "../bar-marks.ts";
import {
  fillBarWithRests,
  setBarLine,
  setBarNumberDisplay,
  setClef,
  setClefOttava,
  setKeySignature,
  setSection,
  setStaffKey,
  setTimeSignature,
  toggleAnacrusis,
  toggleFreeTime,
  toggleSystemBreak,
  toggleTimeSignatureCommon,
} from "../bars.ts";
import { setSimileMark } from "../similes.ts";
import { setChordDiagramDisplay, setInitialTempo, setSongInfo } from "../song-info.ts";
import { inSelectedBar } from "../steps.ts";
import {
  addTrack,
  hideFocusedTrackOnMultiTrack,
  moveTrack,
  moveTrackTo,
  removeTrack,
  renameTrack,
  setCapo,
  setStaffDisplay,
  setTrackBalance,
  setTrackColor,
  setTrackProgram,
  setTrackVisibleOnMultiTrack,
  setTrackVolume,
  setTransposition,
  setTuning,
  showAllTracksOnMultiTrack,
  toggleAutoLetRing,
} from "../tracks.ts";
import type { CommandSamples } from "./samples.ts";

const track = fc.nat(5);
const bar = fc.nat(7);
const text = fc.string({ maxLength: 4 });
const flag = fc.boolean();
const mixerValue = fc.integer({ min: -1, max: 17 });
const barPosition = fc.integer({ min: 0, max: 9 }).map((eighths) => eighths / 8);
const orNull = <Value>(values: readonly Value[]) => fc.constantFrom(null, ...values);

const scope: fc.Arbitrary<SystemBreakScope> = fc.oneof(
  fc.constant({ kind: "song" } as const),
  track.map((trackIndex) => ({ kind: "track", trackIndex }) as const),
);

const tuning = fc.oneof(
  fc.constantFrom([40, 45, 50, 55, 59, 64], [28, 33, 38, 43]),
  fc.array(fc.integer({ min: 0, max: 128 }), { maxLength: 11 }),
);

const pedals = fc.array(fc.record({ position: barPosition, type: fc.constantFrom("down", "up") }), {
  maxLength: 3,
});

export const samples = {
  setSongInfo: fc.record({ title: text, artist: text, tab: text }, { requiredKeys: [] }).map(setSongInfo),
  setInitialTempo: fc.integer({ min: 9, max: 401 }).map(setInitialTempo),
  setChordDiagramDisplay: fc
    .record({ chordDiagramsOnTop: flag, chordDiagramsInScore: flag }, { requiredKeys: [] })
    .map(setChordDiagramDisplay),

  addTrack: fc
    .tuple(fc.constantFrom(...(Object.keys(TRACK_PRESETS) as TrackPresetId[])), text)
    .map(([id, name]) => addTrack(id, name)),
  removeTrack: track.map(removeTrack),
  moveTrack: fc.tuple(track, fc.constantFrom(-1, 1)).map(([index, step]) => moveTrack(index, step)),
  moveTrackTo: fc.tuple(track, track).map(([from, to]) => moveTrackTo(from, to)),

  renameTrack: fc.tuple(track, text).map(([index, name]) => renameTrack(index, name)),
  setTrackProgram: fc
    .tuple(track, fc.integer({ min: -1, max: 128 }))
    .map(([index, program]) => setTrackProgram(index, program)),
  setTrackColor: fc
    .tuple(track, orNull(["#a0B1c2", "red"]))
    .map(([index, color]) => setTrackColor(index, color)),
  setTrackVolume: fc.tuple(track, mixerValue).map(([index, volume]) => setTrackVolume(index, volume)),
  setTrackBalance: fc.tuple(track, mixerValue).map(([index, balance]) => setTrackBalance(index, balance)),
  setCapo: fc.tuple(track, fc.integer({ min: -1, max: 13 })).map(([index, capo]) => setCapo(index, capo)),
  toggleAutoLetRing: track.map(toggleAutoLetRing),
  setTransposition: fc
    .tuple(track, fc.constantFrom("transposition", "displayTransposition"), fc.integer({ min: -37, max: 37 }))
    .map(([index, field, semitones]) => setTransposition(index, field, semitones)),
  setTuning: fc
    .tuple(track, tuning, fc.constantFrom("delete", "clamp"))
    .map(([index, strings, rule]) => setTuning(index, strings, rule)),

  setTrackVisibleOnMultiTrack: fc
    .tuple(track, flag)
    .map(([index, isVisible]) => setTrackVisibleOnMultiTrack(index, isVisible)),
  hideFocusedTrackOnMultiTrack: fc.constant(hideFocusedTrackOnMultiTrack()),
  showAllTracksOnMultiTrack: fc.constant(showAllTracksOnMultiTrack()),
  setStaffDisplay: fc
    .tuple(
      track,
      fc.record(
        {
          showTablature: flag,
          showStandardNotation: flag,
          showSlash: flag,
          showNumbered: flag,
          standardNotationLineCount: fc.integer({ min: 0, max: 21 }),
        },
        { requiredKeys: [] },
      ),
    )
    .map(([index, display]) => setStaffDisplay(index, display)),

  setTimeSignature: fc
    .record({ numerator: fc.nat(33), denominator: fc.constantFrom(2, 3, 4, 8, 16) })
    .map(setTimeSignature),
  setKeySignature: fc
    .record({ accidentals: fc.integer({ min: -8, max: 8 }), mode: fc.constantFrom(...KEY_MODES) })
    .map(setKeySignature),
  setStaffKey: fc
    .record({ accidentals: fc.integer({ min: -8, max: 8 }), mode: fc.constantFrom(...KEY_MODES) })
    .map(setStaffKey),
  toggleRepeatStart: fc.constant(toggleRepeatStart()),
  setRepeatEnd: orNull([0, 2, 3, 100, 101]).map(setRepeatEnd),
  toggleRepeatEnd: fc.constant(toggleRepeatEnd()),
  inSelectedBar: fc.constantFrom("first", "last").map((which) => inSelectedBar(which, toggleRepeatEnd())),
  setAlternateEndings: fc.array(fc.integer({ min: 1, max: 9 }), { maxLength: 3 }).map(setAlternateEndings),
  toggleDirection: fc.constantFrom(...DIRECTIONS).map(toggleDirection),
  setSection: fc.tuple(fc.option(text), text).map(([name, marker]) => setSection(name, marker)),
  addTempoChange: fc
    .tuple(fc.integer({ min: 0, max: 300 }), barPosition)
    .map(([bpm, position]) => addTempoChange(bpm, position)),
  toggleTempoChangeLinear: fc.nat(2).map(toggleTempoChangeLinear),
  removeTempoChange: fc.nat(2).map(removeTempoChange),
  toggleFreeTime: fc.constant(toggleFreeTime()),
  toggleAnacrusis: fc.constant(toggleAnacrusis()),
  fillBarWithRests: fc.constant(fillBarWithRests()),
  toggleTimeSignatureCommon: fc.constant(toggleTimeSignatureCommon()),
  setBarLine: fc
    .tuple(fc.constantFrom("left", "right"), orNull(["regular", "heavy", "none"] as const))
    .map(([side, style]) => setBarLine(side, style)),
  setFermata: orNull(FERMATA_TYPES).map(setFermata),
  cycleFermata: fc.constant(cycleFermata()),

  insertBar: fc.constant(insertBar()),
  deleteBar: fc.constant(deleteBar()),
  toggleSystemBreak: scope.map(toggleSystemBreak),

  setClef: fc.constantFrom(...CLEFS).map(setClef),
  setClefOttava: orNull(OTTAVAS).map(setClefOttava),
  setSimileMark: orNull(SIMILE_MARKS).map(setSimileMark),
  setBarNumberDisplay: orNull(BAR_NUMBER_DISPLAYS).map(setBarNumberDisplay),
  addSustainPedal: fc
    .tuple(track, bar)
    .map(([trackIndex, barIndex]) => addSustainPedal(trackIndex, barIndex)),
  removeSustainPedal: fc
    .tuple(track, bar, fc.nat(2))
    .map(([trackIndex, barIndex, index]) => removeSustainPedal(trackIndex, barIndex, index)),
  setSustainPedals: fc
    .tuple(track, bar, pedals)
    .map(([trackIndex, barIndex, marks]) => setSustainPedals(trackIndex, barIndex, marks)),
} satisfies CommandSamples;
