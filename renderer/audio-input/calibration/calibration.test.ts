/*
 * Checks calibration from the choice of targets to a profile that survives being read back from
 * settings. The tests feed synthetic notes through a helper that passes the session on from pluck
 * to pluck, then look at the last outcome and the string statuses. Later tests turn such a session
 * into a result and a profile.
 */
import { expect, test } from "vitest";
import { frequencyOfMidi } from "../analysis/pitch.ts";
import { sanitizeGuitarProfiles } from "../guitars.ts";
import {
  addCalibrationNote,
  buildGuitarProfile,
  type CalibrationSession,
  calibrationResultOf,
  startCalibration,
  statusOf,
} from "./calibration.ts";

const guitar = { openMidi: [40, 45, 50, 55, 59, 64], capo: 0 };
const identity = { id: "a", name: "Tele", measuredAt: "2026-01-02T03:04:05Z" };

/** Plucks notes of one pitch; gives what the last did, and the session then. */
function pluck(session: CalibrationSession, midi: number, samples: readonly number[], confidence = 0.2) {
  // Stays empty when no samples are given. The note's own cents are 0 throughout, so an out of
  // tune outcome can only come from f0.
  let outcome = "";
  for (const b of samples) {
    const inharmonicity = { b, f0: frequencyOfMidi(midi), confidence };
    const note = { midi: Math.round(midi), cents: 0, confidence: 1, at: 0, onsetAt: 0, inharmonicity };
    const next = addCalibrationNote(session, note, 440);
    // Sessions are immutable, so the next pluck has to start from the returned one or samples and
    // misses would not add up.
    session = next.session;
    outcome = next.outcome.kind;
  }
  return { session, outcome, statuses: session.strings.map(statusOf) };
}

// Targets are dealt from the highest string down, aiming at 62. String 59 takes it at fret 3;
// string 55 would want fret 7, finds 62 taken and moves to fret 6, which gives 61; string 50 ends
// at fret 10 with 60.
test("each string has a place that sounds like no other", () => {
  const { strings } = startCalibration(guitar);
  expect(strings.map(({ target }) => target!.fret)).toEqual([12, 12, 10, 6, 3, 0]);
  expect(strings.map(({ target }) => target!.midi)).toEqual([52, 57, 60, 61, 62, 64]);
});

test.each([
  ["three that agree finish a string", 52, [0.0004, 0.00041, 0.0004], 0.2, "finished", "ready"],
  ["one that is far off is left out", 52, [0.0001, 0.00011, 0.0002], 0.2, "finished", "ready"],
  ["none that agree", 52, [0.0001, 0.0002, 0.0004], 0.2, "unstable", "unstable"],
  [
    "a fourth takes the place of the first",
    52,
    [0.0009, 0.0002, 0.0004, 0.0009, 0.0009],
    0.2,
    "finished",
    "ready",
  ],
  ["a finished string takes no more", 52, [0.0004, 0.0004, 0.0004, 0.0009], 0.2, "complete", "ready"],
  ["out of tune", 51.79, [0.0004], 0.2, "outOfTune", "waiting"],
  ["a little flat", 51.81, [0.0004], 0.2, "accepted", "collecting"],
  ["another note", 53, [0.0004], 0.2, "notTarget", "waiting"],
  ["nothing to measure", 52, [0.0004, 0.0004, 0.0004], 0.01, "unmeasured", "unmeasurable"],
])("plucks of the lowest string: %s", (_, midi, samples, confidence, outcome, status) => {
  const played = pluck(startCalibration(guitar), midi, samples, confidence);
  expect([played.outcome, played.statuses[0]]).toEqual([outcome, status]);
});

// At fret 12 without a capo the measured value is divided by 2 ** (12 / 6), so 0.0004 becomes
// 0.0001. On reading back, the copy falls to its repeated id and the third entry to a date that
// doesn't parse.
test("a guitar is saved as its open strings sound, with factory values for those that were not measured", () => {
  const { session } = pluck(startCalibration(guitar), 52, [0.0004, 0.0004, 0.0004]);
  const profile = buildGuitarProfile(calibrationResultOf(session), identity);
  expect(profile?.stiffness.openB[0]).toBeCloseTo(0.0001, 8);
  expect(profile?.strings.map(({ source }) => source).join(" ")).toBe(
    "measured default default default default default",
  );
  expect(
    sanitizeGuitarProfiles([profile, { ...profile, name: "copy" }, { ...profile, id: "b", measuredAt: "?" }]),
  ).toEqual([profile]);
});

test("seven strings must all be measured: the factory knows six", () => {
  // The added low string leaves the highest one its open target of 64, so these plucks still
  // finish a string. One null among the other six is enough to void the stiffness.
  const { session } = pluck(
    startCalibration({ openMidi: [35, ...guitar.openMidi], capo: 0 }),
    64,
    [0.00001, 0.00001, 0.00001],
  );
  expect(calibrationResultOf(session).stiffness).toBeNull();
});
