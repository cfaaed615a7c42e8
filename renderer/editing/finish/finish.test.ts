import {
  type BeatModel,
  type CursorPosition,
  collapseTo,
  type EditCommand,
  getBeat,
  type SongModel,
} from "@quavrelle/model";
import { at, richSong, song, withFields } from "@quavrelle/model/testing";
import { songPerformance } from "@quavrelle/sequence";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../../state/index.ts";
import { deleteBar, insertBar } from "../bar-list.ts";
import { toggleAnacrusis } from "../bars.ts";
import { changeDuration, deleteBeat, insertBeat, setDuration, setDynamics, setRest } from "../beats.ts";
import { clearBeats } from "../clipboard.ts";
import { extractBeats } from "../clipboard-payload.ts";
import { enterFret } from "../input-length.ts";
import { keepTime } from "../keep-time.ts";
import { addPitchedNote, deleteNote, setFret } from "../notes.ts";
import { pasteBeats } from "../paste.ts";
import { createScoreStore } from "../score-store.ts";
import { setInitialTempo } from "../song-info.ts";
import { range } from "../testing/edited.ts";
import { toggleTie } from "../ties.ts";

/*
 * An edit changes what it was asked to, whatever else the song holds.
 */

const swelling = "q+dynamics=pp+crescendo=crescendo";
const hairpin = `${swelling} ${swelling} ${swelling} ${swelling} | w+dynamics=ff`;
const pickup = "+isAnacrusis 3/4 q | h.\nbass: rw | h.";
const jumps = withFields(song("w | w | w | w | w"), {
  "masterBars[1].directions": ["segno"],
  "masterBars[2].directions": ["daCoda"],
  "masterBars[3].directions": ["dalSegnoAlCoda"],
  "masterBars[4].directions": ["coda"],
});
const eighth = enterFret(3, { duration: "eighth" });
const longer = keepTime(changeDuration("longer"));
const allLonger: EditCommand = (state) => longer({ ...state, selection: range(0, 2) });
const endings = withFields(song("w |: w | w | w :| w | w"), {
  "masterBars[2].alternateEndings": [1],
  "masterBars[4].alternateEndings": [2],
});

test.each<[string, SongModel | string, CursorPosition, EditCommand]>([
  ["deleting the note that one slides to", "h+slide=legato q rq | rw | w", at(0, 1), deleteNote()],
  ["deleting the note that one hammers on", "h+hammerPullToNext q rq | rw | w", at(0, 1), deleteNote()],
  ["a new bar behind a hairpin", hairpin, at(0), insertBar()],
  ["cutting a note out of a hairpin", hairpin, at(0, 1), clearBeats()],
  ["deleting the first bar of a repeat", "w |: w | w :| w", at(1), deleteBar()],
  ["deleting the last bar of a repeat", "w |: w | w :| w", at(2), deleteBar()],
  ["deleting the first bar of an ending", endings, at(2), deleteBar()],
  ["deleting the last bar of an ending", endings, at(3), deleteBar()],
  ["deleting the bar with the segno", jumps, at(1), deleteBar()],
  ["a note typed into a pickup", pickup, at(0, 0, 1), keepTime(setFret(3, "quarter"))],
  [
    "notes pasted into a pickup",
    pickup,
    at(0, 0, 1),
    pasteBeats(extractBeats(song("bass: q q q rq"), { anchor: at(0), focus: at(0, 2) })!),
  ],
  ["a longer rest in a pickup", "+isAnacrusis 3/4 q | h.\nbass: re re | h.", at(0, 1, 1), setRest("quarter")],
  ["a second voice in a pickup", pickup, at(0, 0, 0, 1), enterFret(3, { duration: "half" })],
])("%s leaves the others as they were heard", (_, written, place, command) => {
  const before = typeof written === "string" ? song(written) : written;
  const [old, now] = [heard(before), heard(edited(before, place, command))];
  const others = [...old.keys()].filter((beat) => now.has(beat) && !leadsOn(beat));
  expect(others.map((beat) => now.get(beat))).toEqual(others.map((beat) => old.get(beat)));
});

const atPiano =
  (command: EditCommand): EditCommand =>
  ({ model }) =>
    command({ model, selection: collapseTo(at(0)) });

test.each<[string, string, EditCommand, string]>([
  [
    "one of them gets its own",
    "q q h | w",
    setDynamics("p"),
    "q+dynamics=p q+dynamics=pp h+dynamics=pp | w+dynamics=pp",
  ],
  [
    "their staff begins first",
    "rq q h | w",
    addPitchedNote(at(0, 0, 1), 5, 0),
    "q q+dynamics=pp h+dynamics=pp | w+dynamics=pp",
  ],
  ["the other staff gets other ones", "q q h | w", atPiano(setDynamics("p")), "q q h | w"],
])("notes that go with the dynamics of another staff keep them when %s", (_, staff, command, after) => {
  const piano = (bars: string) =>
    song(`piano: ${staff.startsWith("r") ? "rq " : ""}h.+dynamics=pp | w+dynamics=pp\nstaff: ${bars}`);
  expect(edited(piano(staff), at(0, 0, 1), command).tracks[1]).toEqual(piano(after).tracks[1]);
});

test("another fret changes its bar and nothing else, whatever the song holds", () => {
  const { masterBars, tracks } = edited(richSong, at(2), setFret(3));
  expect(masterBars).toBe(richSong.masterBars);
  for (const [trackIndex, { bars }] of richSong.tracks.entries())
    for (const [barIndex, bar] of bars.entries())
      expect(tracks[trackIndex]!.bars[barIndex] === bar).toBe(trackIndex > 0 || barIndex !== 2);
});

test("a new note is as loud as those before it", () => {
  const soft = song("q+dynamics=pp rh. | w+dynamics=pp");
  const after = edited(soft, at(0, 1), keepTime(setFret(3, "quarter")));
  expect(getBeat(after, at(0, 1))?.dynamics).toBe("pp");
});

test.each<[string, string, CursorPosition, EditCommand, string]>([
  [
    "a rest before its other note ends a slide",
    "h+slide=legato h@1:5",
    at(0, 1),
    insertBeat("quarter"),
    "h rq h@1:5",
  ],
  [
    "as does the rest that a shorter note leaves",
    "h+hammerPullToNext h@1:5",
    at(0),
    keepTime(setDuration("quarter")),
    "q rq h@1:5",
  ],
  [
    "a note between takes a hammer-on over",
    "q+hammerPullToNext q@2:5 h@1:5",
    at(0, 1),
    setFret(7),
    "q+hammerPullToNext q@2:5,1:7 h@1:5",
  ],
  [
    "one to nowhere waits while the next beat is written",
    "q+hammerPullToNext q@3:5 rh",
    { ...at(0, 1), string: 2 },
    setFret(7),
    "q+hammerPullToNext q@3:5,2:7 rh",
  ],
  [
    "and finds its other note also behind that",
    "q+slide=shift q@2:7 rh",
    at(0, 2),
    setFret(5),
    "q+slide=shift q@2:7 h@1:5",
  ],
  ["or goes", "q+slide=shift q@2:7 rh", { ...at(0, 2), string: 2 }, setFret(5), "q q@2:7 h@2:5"],
  [
    "a slide leads on from the note that was tied",
    "q+slide=shift q h",
    at(0, 1),
    toggleTie(),
    "q~ ~q+slide=shift h",
  ],
  [
    "unless that took another's place",
    "q@1:7+slide=shift q@1:9 h@1:9",
    at(0, 1),
    toggleTie(),
    "q@1:7~ ~q h@1:9",
  ],
  [
    "a hairpin goes on across a new bar",
    "w+crescendo=crescendo | w+crescendo=crescendo",
    at(0),
    insertBar(),
    "w+crescendo=crescendo | rw+crescendo=crescendo | w+crescendo=crescendo",
  ],
  [
    "but none comes between two",
    "w+crescendo=crescendo | w | w+crescendo=crescendo",
    at(0),
    insertBar(),
    "w+crescendo=crescendo | rw | w | w+crescendo=crescendo",
  ],
  ["a typed note is no dead slap", "rw+deadSlapped", at(0), setFret(0), "w"],
  ["nor is a deleted one", "rw+deadSlapped", at(0), deleteNote(), "rw"],
  ["a voice goes with its last rest", "w / rw | w", at(0, 0, 0, 1), deleteNote(), "w | w"],
  ["also where the main one is empty", "w | / rw | w", at(1, 0, 0, 1), deleteNote(), "w | | w"],
  ["but not the main one", "rw / w | w", at(0, 0, 0, 1), deleteBeat(), "rw / rw | w"],
])("%s", (_, before, place, command, after) =>
  expect(edited(song(before), place, command)).toEqual(song(after)),
);

test.each<[string, string, CursorPosition, EditCommand, string]>([
  ["the first note gives its length", "rw | w", at(0), eighth, "e@1:3 | w"],
  ["also a longer one than was there", "rs | w", at(0), eighth, "e@1:3 | w"],
  [
    "whatever silent staves hold",
    "3/4 rh rq | h.\nbass: rh rq | h.",
    at(0),
    eighth,
    "3/4 e@1:3 | h.\nbass: rw | h.",
  ],
  [
    "later ones leave it its length",
    "e | w\nbass: rw | w",
    at(0, 0, 1),
    enterFret(3),
    "e | w\nbass: e@1:3 | w",
  ],
  [
    "a longer part leaves the others at the bar line",
    "e | w\nbass: re e / e | w",
    at(0, 1),
    eighth,
    "e e@1:3 | w\nbass: re e / e | w",
  ],
  [
    "also those that begin with rests",
    "q | w\nbass: re e / q | w",
    at(0, 1),
    eighth,
    "q e@1:3 | w\nbass: rq e / re q | w",
  ],
  [
    "none begins with silence for a note behind the last one",
    "e | w\nbass: rw | w",
    { ...at(0, 0, 1), offset: 480 },
    eighth,
    "e | w\nbass: e@1:3 | w",
  ],
])("in a pickup %s", (_, before, place, command, after) =>
  expect(edited(song(`+isAnacrusis ${before}`), place, command)).toEqual(song(`+isAnacrusis ${after}`)),
);

test.each([
  ["the rests behind its last note", "q rq rh | w", "q | w"],
  ["but none before it", "rh q rq | w", "rh q | w"],
  ["those of silent staves", "3/4 q rq rq | h.\nbass: rh rq | h.", "3/4 q | h.\nbass: rw | h."],
  ["as far as no other staff plays", "q q rh | w\nbass: q rq rh | w", "q q | w\nbass: q rq | w"],
  ["and no part of a triplet", "3(q rq rq) rh | w", "3(q rq rq) | w"],
])("a bar that becomes a pickup loses %s, and has them again when it is none", (_, full, short) => {
  const pickup = edited(song(full), at(0), toggleAnacrusis());
  expect(pickup).toEqual(song(`+isAnacrusis ${short}`));
  expect(edited(pickup, at(0), toggleAnacrusis())).toEqual(song(full));
});

test.each<[string, string, number, EditCommand, number]>([
  ["goes with its beat when an earlier one is deleted", "q q h", 1920, deleteBeat(), 960],
  ["stays where the other instrument begins a beat, too", "q q h\nbass: h h", 1920, deleteBeat(), 1920],
  ["goes with a beat that gets longer like the one before", "q q q", 960, allLonger, 1920],
  ["stays on an upbeat that gets longer in one part", "+isAnacrusis e\nbass: e", 0, longer, 0],
])("a fermata %s", (_, text, offset, command, after) => {
  const fermataAt = (at: number) => [{ offset: at, type: "medium" as const }];
  const before = withFields(song(text), { "masterBars[0].fermata": fermataAt(offset) });
  expect(edited(before, at(0), command).masterBars[0]!.fermata).toEqual(fermataAt(after));
});

test.each<[string, string, CursorPosition, EditCommand, number | null]>([
  ["goes when a note is held over its moment", "q q q", at(0, 2), longer, null],
  ["waits where the bar merely lacks its beat", "q q q", at(0, 0), setFret(3), 2880],
  ["stays where another voice begins a beat", "q q q / h. q", at(0, 2), longer, 2880],
  ["stays under a note that a file brought there", "w", at(0), setFret(3), 2880],
])("a fermata without its beat %s", (_, text, place, command, offset) => {
  const before = withFields(song(text), { "masterBars[0].fermata": [{ offset: 2880, type: "medium" }] });
  expect(edited(before, place, command).masterBars[0]!.fermata?.[0]?.offset ?? null).toBe(offset);
});

test("a box with the elapsed time goes with its music, by its own count", () => {
  const before = withFields(song("w | w"), {
    "tracks[0].bars[1].voices[0].beats[0].showTimer": true,
    "tracks[0].bars[1].voices[0].beats[0].timer": 2100,
  });
  const timerAfter = (command: EditCommand) => getBeat(edited(before, at(0), command), at(1))?.timer;
  expect(timerAfter(setInitialTempo(60))).toBe(4100);
  expect(timerAfter(setFret(3))).toBe(2100);
});

test("a fret typed on a note from a file sounds and reads as one written anew", () => {
  const imported = withFields(song("w@1:12+accidental=sharp+harmonic=natural"), {
    "tracks[0].bars[0].voices[0].beats[0].notes[0].harmonic.artificialKey": 12,
  });
  expect(edited(imported, at(0), setFret(7))).toEqual(song("w@1:7+harmonic=natural"));
});

function edited(before: SongModel, place: CursorPosition, command: EditCommand): SongModel {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(before);
  store.setSelection(collapseTo(place));
  expect(store.apply(command)).toBe(true);
  return store.getState().model;
}

/** Its sound may end otherwise when the note goes that it leads to. */
const leadsOn = ({ notes }: BeatModel): boolean =>
  notes.some(({ slide, hammerPullToNext }) => slide || hammerPullToNext);

/** What each beat with notes sounds, every time that it is played, and how long its bar lasts. */
function heard(model: SongModel): ReadonlyMap<BeatModel, readonly object[]> {
  const { geometry, instances, tracks } = songPerformance(model);
  const beats = model.tracks.flatMap(({ bars }) =>
    bars.flatMap(({ voices }) => voices.flatMap((voice) => voice.beats)),
  );
  const sounds = new Map(beats.filter(({ isRest }) => !isRest).map((beat) => [beat, [] as object[]]));
  for (const { start, end, notated } of tracks.flatMap(({ notes }) => notes)) {
    const { source, key, velocity, articulation } = notated;
    const { barIndex } = source.address;
    const bar = instances.findLast(
      (instance) => instance.barIndex === barIndex && instance.startTick <= start,
    )!;
    const time = {
      offset: start - bar.startTick,
      length: end - start,
      barLength: geometry.durationTicks[barIndex],
    };
    sounds.get(getBeat(model, source.address)!)!.push({ ...time, key, velocity, articulation });
  }
  return sounds;
}
