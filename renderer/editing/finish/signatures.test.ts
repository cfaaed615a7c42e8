import { collapseTo } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../../state/index.ts";
import { insertBar } from "../bar-list.ts";
import { setKeySignature, setTimeSignature } from "../bars.ts";
import { setFret } from "../notes.ts";
import { createScoreStore } from "../score-store.ts";
import { setTransposition } from "../tracks.ts";

const time = (numerator: number) => setTimeSignature({ numerator, denominator: 4 });
const key = (accidentals: number) => setKeySignature({ accidentals, mode: "major" });

test.each([
  ["metres", [time(2), time(3), time(4)]],
  ["keys", [key(3), key(-2), key(0)]],
])(
  "bars behind two in other %s stay as they were, but for what is written there meanwhile",
  (_, [first, second, back]) => {
    const before = withFields(song("w | w | w | w | h@1:1+accidental=flat h | w@1:1"), {
      "masterBars[4].tempoChanges": [0.5, 0.75].map((position) => ({ position, bpm: 90 })),
      "tracks[0].bars[4].sustainPedals": [
        { position: 0, type: "down" },
        { position: 0.9, type: "up" },
      ],
    });
    const store = createScoreStore(createPlaybackStore());
    store.replaceDocument(before);
    for (const [bar, edit] of [
      [1, first!],
      [2, second!],
      [5, setFret(7)],
      [3, back!],
    ] as const) {
      store.setSelection(collapseTo(at(bar)));
      store.apply(edit);
    }
    const { masterBars, tracks } = store.getState().model;
    expect(masterBars[4]).toEqual(before.masterBars[4]);
    expect(tracks[0]!.bars.slice(3)).toEqual([
      ...before.tracks[0]!.bars.slice(3, 5),
      song("w@1:7").tracks[0]!.bars[0],
    ]);
  },
);

test("bars that stand behind a new one by now stay as they were, too", () => {
  const before = withFields(song("w | w | w"), {
    "masterBars[2].tempoChanges": [{ position: 0.75, bpm: 90 }],
  });
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(before);
  for (const edit of [time(2), insertBar(), time(4)]) store.apply(edit);
  expect(store.getState().model.masterBars[3]).toEqual(before.masterBars[2]);
});

test("an old key brings no spellings back to a staff that is written at another pitch meanwhile", () => {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(song("w | w@1:4+accidental=flat"));
  for (const edit of [key(2), setTransposition(0, "displayTransposition", 1), key(0)]) store.apply(edit);
  expect(store.getState().model.tracks[0]!.bars[1]).toEqual(song("w@1:4").tracks[0]!.bars[0]);
});
