import { createTranslator, loadLanguage } from "@quavrelle/i18n";
import {
  type BeatAddress,
  type BeatModel,
  deserializeSong,
  type EditCommand,
  getBeat,
  placeAfter,
  type SongModel,
  serializeSong,
  validateSong,
  validationErrors,
} from "@quavrelle/model";
import { deepFreeze, richSong, song } from "@quavrelle/model/testing";
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { createScoreStore } from "./score-store.ts";
import { everyCommand, named } from "./testing/every-command.ts";

/*
 * Random sequences of every command, on every kind of song: whatever the user does, the song stays valid,
 * can be saved and read back, every step can be undone and redone, and whoever holds a place in the song hears where
 * it went.
 */

await loadLanguage("en");
const { t } = createTranslator("en", () => {});

const songs: Readonly<Record<string, SongModel>> = {
  guitar: song(`
    guitar: 3/4 q@6:3,5:2 e@2:1~ ~e 3(e@1:5 e re) |: 4/4 q@3:7+isPalmMute h. / h rh | w :| 6/8 q. q. | +isFreeTime q
    bass: h. | w | w | h. | w
    drums: q q@1 rq | w | q q q q | h. | w`),
  drums: song("drums: +isAnacrusis q | q@1,2 e@3 e@3 q q | 7/8 h. e / rh. re | w"),
  "grand piano": song(`
    piano: q@C4,E4,G4 q@D4 h~ | ~h@D4 h@A4+accent=heavy | +section=End w
    staff: +clef=f4 w@C3 | +clef=f4 q@C3 q q q | +clef=f4 rw`),
  repeated: song(`
    guitar: +isAnacrusis q | +barLineRight=heavy q+slide=legato q h+crescendo=crescendo | +isDoubleBar +simileMark=simple rw | | +simileMark=firstOfDouble rw | +simileMark=secondOfDouble rw | w / rw
    bass: +isAnacrusis rw | h+crescendo=crescendo q+hammerPullToNext q | w | +simileMark=simple rw | w | w | w+dynamics=p`),
  rich: richSong,
};

const reflows = {
  "reflow off": { pushOverflow: false, fillShortage: false },
  "reflow on": { pushOverflow: true, fillShortage: true },
};

const position = fc.record({
  trackIndex: fc.nat(4),
  barIndex: fc.nat(6),
  voiceIndex: fc.nat(1),
  beatIndex: fc.nat(5),
  string: fc.nat(7),
  isGrace: fc.option(fc.constant(true as const), { nil: undefined }),
  graceIndex: fc.option(fc.nat(2), { nil: undefined }),
  offset: fc.constantFrom(undefined, undefined, 240, 640, 960),
});
const selection = fc.oneof(
  position.map((focus) => ({ anchor: focus, focus })),
  fc.record({ anchor: position, focus: position }),
  // The same voice, so that whole ranges are edited.
  fc.tuple(position, fc.nat(3), fc.nat(5)).map(([anchor, bars, beatIndex]) => ({
    anchor,
    focus: { ...anchor, barIndex: anchor.barIndex + bars, beatIndex },
  })),
);
const edit = fc.record({
  selection: fc.option(selection, { nil: undefined }),
  edit: fc.oneof(
    ...Object.entries(everyCommand).map(([name, commands]) =>
      named(
        name,
        commands.map((command) => ({ command })),
      ),
    ),
  ),
});

describe.each(Object.entries(songs))("any edits of a %s song", (_, original) => {
  test.each(Object.entries(reflows))(
    "%s",
    (_name, reflow) => {
      fc.assert(
        fc.property(fc.array(edit, { minLength: 1, maxLength: 25 }), (edits) => {
          const store = createScoreStore(createPlaybackStore());
          store.replaceDocument(deepFreeze(original));
          for (const {
            selection: place,
            edit: { command },
          } of edits) {
            if (place) store.setSelection(place as never);
            applyAndCheck(store, command, reflow);
          }
          const { model, undoStack } = store.getState();
          expectSavable(model);
          for (const _step of undoStack) expectToldPlaces(store, () => store.undo());
          expect(store.getState().model).toBe(original);
          for (const _step of undoStack) expectToldPlaces(store, () => store.redo());
          expect(store.getState().model).toBe(model);
        }),
        { numRuns: 150 },
      );
    },
    60_000,
  );
});

function applyAndCheck(
  store: ReturnType<typeof createScoreStore>,
  command: EditCommand,
  reflow: (typeof reflows)["reflow on"],
) {
  const before = store.getState().model;
  let isApplied = false;
  expectToldPlaces(store, () => {
    isApplied = store.apply(command, Date.now(), { reflow });
  });
  const { model, undoStack } = store.getState();
  expect(model !== before, "a command changes the song exactly when it applies").toBe(isApplied);
  if (!isApplied) return;
  // An edit that merges with the one that it takes back leaves no step.
  const label = undoStack.at(-1)?.label;
  if (label) expect(t(label), "the history names it").not.toBe(label);
  deepFreeze(model);
  expect(validationErrors(validateSong(model))).toEqual([]);
  expectOwnRecords(model);
}

/**
 * Every beat that is still in its bar stands where `changes` says, and no place leads to another beat: one that was
 * carried into another bar, or went, has none.
 */
function expectToldPlaces(store: ReturnType<typeof createScoreStore>, act: () => void) {
  const before = store.getState().model;
  act();
  const { model, changes } = store.getState();
  if (model === before) return;
  const places = placesOf(before);
  const placesNow = placesOf(model);
  for (const [beat, place] of places) {
    const told = changes.reduce((at, change) => placeAfter(change, at), place);
    const now = placesNow.get(beat);
    const isInItsBar = now && now.trackIndex === told.trackIndex && now.barIndex === told.barIndex;
    if (isInItsBar) expect(told).toEqual(now);
    else expect(places.has(getBeat(model, told)!), "a place leads to another beat").toBe(false);
  }
}

const placesOf = ({ tracks }: SongModel): ReadonlyMap<BeatModel, BeatAddress> =>
  new Map(
    tracks.flatMap(({ bars }, trackIndex) =>
      bars.flatMap(({ voices }, barIndex) =>
        voices.flatMap(({ beats }, voiceIndex) =>
          beats.map((beat, beatIndex) => [beat, { trackIndex, barIndex, voiceIndex, beatIndex }] as const),
        ),
      ),
    ),
  );

/** What recognises records by identity needs each of them to stand at one place only. */
function expectOwnRecords({ masterBars, tracks }: SongModel) {
  const bars = tracks.flatMap((track) => track.bars);
  const voices = bars.flatMap((bar) => bar.voices);
  const beats = voices.flatMap((voice) => voice.beats);
  const notes = beats.flatMap((beat) => beat.notes);
  for (const records of [masterBars, tracks, bars, voices, beats, notes]) {
    expect(new Set<unknown>(records).size).toBe(records.length);
  }
}

function expectSavable(model: SongModel) {
  const text = serializeSong(model, { savedAt: new Date(0), appVersion: "test" });
  const { song: readBack, repairs } = deserializeSong(text);
  expect(repairs).toEqual([]);
  expect(withoutTrills(readBack)).toEqual(withoutTrills(model));
}

/** Old files wrote trills as pitches, and some frets far from their note read as one. */
const withoutTrills = (model: SongModel): unknown =>
  JSON.parse(JSON.stringify(model, (key, value) => (key === "trill" ? undefined : value)));
