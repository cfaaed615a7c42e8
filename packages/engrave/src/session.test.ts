/*
 * Checks by random examples that engraving with the session of the previous result gives the same
 * document as engraving from nothing. A song made three times as long goes through one to six
 * steps, each an edit, a change of options or an undo, and is engraved both ways after every step.
 * Edits copy only the path down to what they change, so the other records stay the very same
 * objects from one view to the next. The session is handed from round to round, so a wrong
 * leftover can also show up several steps later.
 */
import type { BarModel, BeatModel, SongModel, TrackModel } from "@quavrelle/model";
import { anySong, deepFreeze } from "@quavrelle/model/testing";
import fc from "fast-check";
import { expect, test } from "vitest";
import { engrave } from "./engrave.ts";
import { defaultEngraveOptions, type EngraveOptions } from "./options.ts";
import { expectSameDocument } from "./testing.ts";
import type { EngraveSession } from "./types/document.ts";

/**
 * One entry of the undo history. Song and options are kept together, so a single undo takes back
 * either kind of step.
 */
interface View {
  readonly song: SongModel;
  readonly options: EngraveOptions;
}

/**
 * The remainder makes any `at` a valid index: with 2 tracks, 7 picks the second.
 */
const editTrack = (song: SongModel, at: number, edit: (track: TrackModel) => TrackModel): SongModel => ({
  ...song,
  tracks: song.tracks.map((track, index) => (index === at % song.tracks.length ? edit(track) : track)),
});

/**
 * The same `at` picks both track and bar: 7 with 2 tracks of 6 bars is the second bar of the
 * second track.
 */
const editBar = (song: SongModel, at: number, edit: (bar: BarModel) => BarModel): SongModel =>
  editTrack(song, at, (track) => ({
    ...track,
    bars: track.bars.map((bar, index) => (index === at % track.bars.length ? edit(bar) : bar)),
  }));

/**
 * Changes one beat in each voice of the bar, with the remainder taken by that voice's own length,
 * so voices of 4 and 3 beats change at different indexes for `at` 3.
 */
const editBeat = (song: SongModel, at: number, edit: (beat: BeatModel) => BeatModel): SongModel =>
  editBar(song, at, (bar) => ({
    ...bar,
    voices: bar.voices.map((voice) => ({
      beats: voice.beats.map((beat, index) => (index === at % voice.beats.length ? edit(beat) : beat)),
    })),
  }));

/**
 * A function, so that each track gets a record of its own when a bar is inserted.
 */
const restBar = (): BarModel => ({
  voices: [{ beats: [{ duration: "whole", isRest: true, notes: [] }] }],
});

/** As long as three of it: enough bars for several systems and pages. */
const threefold = (song: SongModel): SongModel => ({
  ...song,
  masterBars: [song, structuredClone(song), structuredClone(song)].flatMap(({ masterBars }) => masterBars),
  tracks: song.tracks.map((track) => ({
    ...track,
    bars: [track, structuredClone(track), structuredClone(track)].flatMap(({ bars }) => bars),
  })),
});

/** What users do between two looks at their score; `at` picks the place. */
const SONG_EDITS: Readonly<Record<string, (song: SongModel, at: number) => SongModel>> = {
  rename: (song, at) => editTrack(song, at, (track) => ({ ...track, name: "New", shortName: "N." })),
  program: (song, at) => editTrack(song, at, (track) => ({ ...track, midiProgram: at })),
  hideTablature: (song, at) => editTrack(song, at, (track) => ({ ...track, showTablature: false })),
  showSlash: (song, at) => editTrack(song, at, (track) => ({ ...track, showSlash: true })),
  // Master bars and the bars of every track must stay equal in number, so all get one at the same
  // index. The remainder is below the length, so the new bar always comes before an existing one.
  insertBar: (song, at) => ({
    ...song,
    masterBars: song.masterBars.toSpliced(at % song.masterBars.length, 0, {}),
    tracks: song.tracks.map((track) => ({
      ...track,
      bars: track.bars.toSpliced(at % song.masterBars.length, 0, restBar()),
    })),
  }),
  // The last bar is never removed. Six steps can get there: a song of 3 bars is down to one after
  // two deletions, and a third returns the same song.
  deleteBar: (song, at) =>
    song.masterBars.length === 1
      ? song
      : {
          ...song,
          masterBars: song.masterBars.toSpliced(at % song.masterBars.length, 1),
          tracks: song.tracks.map((track) => ({
            ...track,
            bars: track.bars.toSpliced(at % song.masterBars.length, 1),
          })),
        },
  // The clone has equal content but shares no record with its source, so the two tracks can be
  // told apart by identity.
  addTrack: (song, at) => ({
    ...song,
    tracks: [...song.tracks, structuredClone(song.tracks[at % song.tracks.length]!)],
  }),
  clef: (song, at) => editBar(song, at, (bar) => ({ ...bar, clef: "c4" })),
  key: (song, at) =>
    editBar(song, at, (bar) => ({ ...bar, keySignature: { accidentals: 3, mode: "major" } })),
  // Replaces the whole master bar, so a section or repeat it had goes as well. The notes stay as
  // they are and need not fill 5/8.
  metre: (song, at) => ({
    ...song,
    masterBars: song.masterBars.with(at % song.masterBars.length, {
      timeSignature: { numerator: 5, denominator: 8 },
    }),
  }),
  upbeat: (song, at) => ({
    ...song,
    masterBars: song.masterBars.with(at % song.masterBars.length, { isAnacrusis: true }),
  }),
  dynamics: (song, at) => editBeat(song, at, (beat) => ({ ...beat, dynamics: "ppp" })),
  // The other beats are not adjusted, so the bar may no longer add up to its time signature.
  duration: (song, at) => editBeat(song, at, (beat) => ({ ...beat, duration: "sixteenth" })),
  text: (song, at) => editBeat(song, at, (beat) => ({ ...beat, text: "dolce" })),
  lyrics: (song, at) => editBeat(song, at, (beat) => ({ ...beat, lyrics: ["lá", "a much longer line"] })),
  tie: (song, at) =>
    editBeat(song, at, (beat) => ({
      ...beat,
      notes: beat.notes.map((note) => ({ ...note, tiedToPrevious: true })),
    })),
  silence: (song, at) => editBeat(song, at, (beat) => ({ ...beat, isRest: true, notes: [] })),
  sections: (song, at) => ({
    ...song,
    masterBars: song.masterBars.with(at % song.masterBars.length, {
      section: { text: "Chorus" },
      repeatStart: true,
      alternateEndings: [1],
    }),
  }),
  ending: (song, at) => ({
    ...song,
    masterBars: song.masterBars.with(at % song.masterBars.length, {
      repeatEnd: { count: 2 },
      alternateEndings: [1],
    }),
  }),
  width: (song, at) => editBar(song, at, (bar) => ({ ...bar, displayScale: 1 + (at % 3) })),
  // Gives neighbouring bars different widths: for `at` 4 the scales run 1, 2, 3, 1 and so on. Any
  // multiple of 3 sets them all to 1.
  widths: (song, at) => ({
    ...song,
    masterBars: song.masterBars.map((bar, index) => ({ ...bar, displayScale: 1 + ((at * index) % 3) })),
  }),
  systemBreak: (song, at) => ({ ...song, systemBreaks: [at % song.masterBars.length] }),
  title: (song) => ({ ...song, title: "Another", artist: "Someone" }),
  brackets: (song) => ({ ...song, bracketExtendMode: "groupSimilarInstruments" }),
  multiRest: (song) => ({ ...song, multiTrackMultiBarRest: true, perTrackMultiBarRest: [0, 1, 2] }),
};

const VIEW_CHANGES: readonly Partial<EngraveOptions>[] = [
  { scale: 1.5 },
  { width: 500 },
  { layoutMode: "horizontal" },
  { layoutMode: "print", pageHeight: 300 },
  { layoutMode: "page", width: 300 },
  { visibleTracks: [0] },
  { visibleTracks: [] },
  { tiedNoteDisplay: "hidden" },
];

/**
 * `at` runs from 0 to 40, and the edits bring it into range themselves.
 */
const step = fc.oneof(
  fc.record({ edit: fc.constantFrom(...Object.keys(SONG_EDITS)), at: fc.nat(40) }, { noNullPrototype: true }),
  fc.record({ change: fc.constantFrom(...VIEW_CHANGES) }, { noNullPrototype: true }),
  fc.constant("undo" as const),
);

test("whatever was edited, the last session gives the document that a fresh start gives", {
  tags: ["long"],
}, () => {
  fc.assert(
    fc.property(anySong.map(threefold), fc.array(step, { minLength: 1, maxLength: 6 }), (first, steps) => {
      const history: View[] = [{ song: first, options: defaultEngraveOptions({ width: 300 }) }];
      let session: EngraveSession | undefined;
      // The leading "undo" finds a single entry and removes nothing, so the untouched song is
      // engraved first and gives the session that the first real step starts from.
      for (const next of ["undo" as const, ...steps]) {
        const view = history.at(-1)!;
        // Has to be tested before `in`, which throws on a string.
        if (next === "undo") {
          if (history.length > 1) history.pop();
        } else if ("change" in next) {
          // Laid over the options so far, so changes add up: a new width keeps an earlier scale.
          history.push({ ...view, options: { ...view.options, ...next.change } });
        } else {
          history.push({ ...view, song: SONG_EDITS[next.edit]!(view.song, next.at) });
        }
        // Frozen, so that engraving cannot write into a song whose records the history and later
        // views still share.
        const { song, options } = deepFreeze(history.at(-1)!);
        const result = engrave(song, options, session);
        // The clone shares no record with earlier views, and no session is passed, so nothing can
        // be reused here.
        const fresh = engrave(structuredClone(song), options);
        expectSameDocument(result.document, fresh.document);
        expect(result.unsupported).toEqual(fresh.unsupported);
        // Taken over after an undo, too: the next round then meets older records with a session
        // made from newer ones.
        session = result.session;
      }
    }),
    { numRuns: 15 },
  );
});
