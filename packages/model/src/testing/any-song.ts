import fc from "fast-check";
import { BAR_NUMBER_DISPLAYS } from "../records/master-bar.ts";
import {
  BRACKET_EXTEND_MODES,
  PAGE_TEXT_ALIGNS,
  PAGE_TEXT_ELEMENTS,
  PAGE_TEXT_SLOTS,
  type PageText,
  type SongModel,
  TRACK_NAME_MODES,
  TRACK_NAME_ORIENTATIONS,
  TRACK_NAME_POLICIES,
} from "../records/song.ts";
import type { PedalboardsBySound } from "../records/track.ts";
import { masterBar } from "./any/master-bars.ts";
import { count, no, oneOf, record, some, text, unusual, yes } from "./any/record.ts";
import { instruments, layoutOf, pedalboard } from "./any/tracks.ts";

const songs = (barCount: number): fc.Arbitrary<SongModel> =>
  record<SongModel>(
    {
      title: fc.string({ unit: "grapheme" }),
      tempoBpm: count(10, 400),
      masterBars: fc.array(masterBar, { minLength: barCount, maxLength: barCount }),
      tracks: some(instruments(barCount)).map((list) => list.flat()),
    },
    {
      ...layoutOf(barCount),
      subtitle: text,
      artist: text,
      album: text,
      words: text,
      music: text,
      copyright: text,
      notices: text,
      instructions: text,
      tab: text,
      tempoLabel: text,
      chordDiagramsOnTop: no,
      chordDiagramsInScore: yes,
      displayTuning: no,
      hideDynamics: yes,
      barNumberDisplay: unusual(BAR_NUMBER_DISPLAYS, "allBars"),
      bracketExtendMode: unusual(BRACKET_EXTEND_MODES, "groupStaves"),
      useSystemSignSeparator: yes,
      extendBarLines: yes,
      hideUselessRests: yes,
      hideTupletBracket: yes,
      pageTexts: some(
        record<PageText>(
          { slot: oneOf(PAGE_TEXT_SLOTS), element: oneOf(PAGE_TEXT_ELEMENTS), template: text },
          { align: oneOf(PAGE_TEXT_ALIGNS), hidden: fc.boolean() },
        ),
      ),
      singleTrackTrackNamePolicy: unusual(TRACK_NAME_POLICIES, "firstSystem"),
      multiTrackTrackNamePolicy: unusual(TRACK_NAME_POLICIES, "firstSystem"),
      firstSystemTrackNameMode: unusual(TRACK_NAME_MODES, "shortName"),
      otherSystemsTrackNameMode: unusual(TRACK_NAME_MODES, "shortName"),
      firstSystemTrackNameOrientation: unusual(TRACK_NAME_ORIENTATIONS, "vertical"),
      otherSystemsTrackNameOrientation: unusual(TRACK_NAME_ORIENTATIONS, "vertical"),
      multiTrackMultiBarRest: yes,
      perTrackMultiBarRest: fc.constant(0).map((track) => [track]),
      pedalboards: record<PedalboardsBySound>({}, {
        steelGuitar: pedalboard,
        percussion: pedalboard,
      } as never),
    },
  );

/**
 * Any valid song of up to four bars and three instruments, with whatever its records can hold, for rules that must
 * hold for every song: `fc.assert(fc.property(anySong, (song) => …))`. Its bars need not be full.
 */
export const anySong: fc.Arbitrary<SongModel> = fc.oneof(...[1, 2, 3, 4].map(songs));
