/*
 * Sets up the timed runs for engraving one large four-track song, each row holding a name, a
 * function to run and a goal. The two edit rows each keep a session in their own closure and pass
 * it from call to call, while the inserted-bar and unchanged rows share the session of the module,
 * which whichever runs first fills.
 */
import { type SongModel, updateBeat } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions, type LayoutMode } from "./options.ts";
import type { EngraveSession } from "./types/document.ts";

/**
 * Bar 3, beat 6 becomes `e@3:9`: 6 % 4 + 1 is 3, and (3 + 6) % 12 is 9.
 */
const bars = Array.from({ length: 200 }, (_, bar) =>
  Array.from({ length: 8 }, (_, beat) => `e@${(beat % 4) + 1}:${(bar + beat) % 12}`).join(" "),
).join(" | ");
const large = song(["guitar", "guitar", "bass", "guitar"].map((kind) => `${kind}: ${bars}`).join("\n"));

const withFret = (model: SongModel, fret: number): SongModel =>
  updateBeat(model, { trackIndex: 1, barIndex: 90, voiceIndex: 0, beatIndex: 2 }, (beat) => ({
    ...beat,
    notes: [{ string: 3, fret }],
  }));

const withBarInFront = (model: SongModel): SongModel => ({
  ...model,
  masterBars: [{}, ...model.masterBars],
  tracks: model.tracks.map((track) => ({ ...track, bars: [{ ...track.bars[0]! }, ...track.bars] })),
});

/** Every call engraves the next of the songs that one edit after the other makes. */
function editing(layoutMode: LayoutMode) {
  const options = defaultEngraveOptions({ width: 1200, layoutMode });
  let session: EngraveSession | undefined;
  let fret = 0;
  return () => {
    session ??= engrave(large, options).session;
    // Runs 1 to 11, then 0, so two calls in a row never write the same fret and each has an edit
    // to engrave.
    fret = (fret + 1) % 12;
    ({ session } = engrave(withFret(large, fret), options, session));
  };
}

const page = defaultEngraveOptions({ width: 1200 });
let session: EngraveSession | undefined;

const NAME = "engrave 4 tracks x 200 bars";

export const rows = [
  { name: `${NAME}: first time`, run: () => engrave(large, page), goal: 500 },
  { name: `${NAME}: edit one note`, run: editing("page"), goal: 10 },
  { name: `${NAME} in one line: edit one note`, run: editing("horizontal"), goal: 17 },
  {
    name: `${NAME}: insert a bar in front`,
    run: () => {
      // The result below is dropped, so a repeated run inserts the bar into the song without it
      // again.
      session ??= engrave(large, page).session;
      engrave(withBarInFront(large), page, session);
    },
    goal: 300,
  },
  {
    name: `${NAME}: nothing changed`,
    run: () => {
      ({ session } = engrave(large, page, session));
    },
    goal: 5,
  },
];
