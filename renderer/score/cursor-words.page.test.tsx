/*
 * Renders the cursor's words in a browser and reads what a screen reader would be told. Each test
 * opens a song, shows the component, then moves the cursor, edits or flips a switch in the stores.
 * The order of steps counts, since each expected text holds only what differs from the step
 * before.
 */
import { type CursorPosition, collapseTo, type SongModel } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import {
  scoreStore,
  setDynamics,
  toggleRepeatStart,
  toggleSystemBreak,
  toggleVibrato,
} from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { pedalboardStore } from "../sound/index.ts";
import { playbackStore } from "../state/index.ts";
import { CursorWords } from "./cursor-words.tsx";

startAfresh();

/**
 * Reads the live region alone; the hidden description, which has the whole place, is not part of
 * it.
 */
const words = () => page.getByRole("status").element().textContent;
/**
 * Fields not named keep the cursor's present values. The selection is collapsed, so no count of
 * beats is said.
 */
const goTo = (place: Partial<CursorPosition>) =>
  scoreStore.setSelection(collapseTo({ ...scoreStore.getState().selection.focus, ...place }));

const NOTE = "tracks[0].bars[0].voices[0].beats[1].notes[0]";
/**
 * The bend is told by its highest point: 4 quarter tones read as "full".
 */
const played = withFields(song("q@2:5 q@2:5 q q"), {
  [`${NOTE}.tiedToPrevious`]: true,
  [`${NOTE}.isPalmMute`]: true,
  [`${NOTE}.accent`]: "heavy",
  [`${NOTE}.bend`]: { type: "bend", points: [{ offset: 60, quarterTones: 4 }] },
});

// A string without a note under the cursor is named even if it did not change: "String 1" in the
// first row, but not where beat 2 has a note on that string.
test.each<[string, string | SongModel, Partial<CursorPosition>, string]>([
  ["a fret", "q q q@2:5 q", { beatIndex: 2 }, "Beat 3. String 1. Quarter Note. String 2, fret 5"],
  ["drums", "drums: w | q q", { barIndex: 1, beatIndex: 1 }, "Bar 2. Beat 2. Quarter Note. Acoustic Kick"],
  ["a piano", "piano: q h.@C4,E4", { beatIndex: 1 }, "Beat 2. Dotted Half Note. C4. E4"],
  ["another voice", "q q q q / rw", { voiceIndex: 1 }, "voice 2. String 1. Whole Note. Rest"],
  [
    "how a note is played",
    played,
    { beatIndex: 1 },
    "Beat 2. String 1. Quarter Note. String 2, fret 5, Tie, Palm Mute, Heavy Accent, Bend full",
  ],
  [
    "another loudness, and words",
    withFields(song("q q q q"), {
      "tracks[0].bars[0].voices[0].beats[1].dynamics": "p",
      "tracks[0].bars[0].voices[0].beats[1].chord": { name: "Am" },
      "tracks[0].bars[0].voices[0].beats[1].lyrics": ["Oh"],
    }),
    { beatIndex: 1 },
    "Beat 2. Dynamics p. Quarter Note. String 1, fret 0. Am. Oh",
  ],
  ["another string", "q@1:3,2:5 q h", { string: 2 }, "String 2, fret 5"],
  ["an empty string", "q@1:3,2:5 q h", { string: 3 }, "String 3"],
])("the cursor comes to %s", async (_, text, place, expected) => {
  // The song is opened before the component is shown, since the first render takes its place as
  // already said.
  open(text);
  show(<CursorWords />);
  goTo(place);
  await expect.poll(words).toBe(expected);
});

test("an edit and its undoing say what is written now", async () => {
  open("q@1:5 q h");
  show(<CursorWords />);
  scoreStore.apply(toggleVibrato("slight"));
  await expect.poll(words).toBe("Quarter Note. String 1, fret 5, Vibrato");
  scoreStore.undo();
  await expect.poll(words).toBe("Quarter Note. String 1, fret 5");
  // Neither the place nor the music changes, so the loudness comes alone.
  scoreStore.apply(setDynamics("p"));
  await expect.poll(words).toBe("Dynamics p");
});

test("what is switched is said, unless its own button has the focus and tells it", async () => {
  open("q@1:5 q h |: w :|");
  show(
    <>
      <CursorWords />
      <button type="button" aria-label="Metronome" />
    </>,
  );
  playbackStore.toggleMetronome();
  await expect.poll(words).toBe("Metronome: on");
  scoreStore.apply(toggleRepeatStart());
  await expect.poll(words).toBe("Repeat Start: on");
  // The button's label equals the switch's name, so turning the metronome off leaves nothing to
  // say. The count-in has another name and is still told.
  page.getByRole("button").element().focus();
  playbackStore.toggleMetronome();
  await expect.poll(words).toBe("");
  playbackStore.toggleCountIn();
  await expect.poll(words).toBe("Count-in: on");
  // In another bar a sign is given by its bare name, without "on", and only if that bar has it.
  goTo({ barIndex: 1 });
  await expect.poll(words).toBe("Bar 2. Repeat Start. Repeat End. Whole Note. String 1, fret 0");
  scoreStore.apply(toggleSystemBreak({ kind: "track", trackIndex: 0 }));
  await expect.poll(words).toBe("System Break: on");
  // Track 0 counts as on, for only null means off.
  pedalboardStore.setState({ liveTrack: 0 });
  await expect.poll(words).toBe("Play through pedalboard: on");
  pedalboardStore.setState({ liveTrack: null });
  await expect.poll(words).toBe("Play through pedalboard: off");
});
