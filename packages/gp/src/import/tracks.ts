import {
  type Chord,
  compact,
  type KeySignature,
  type TrackModel,
  type WarningCollector,
} from "@quavrelle/model";
import { TRACK_FLAG_BITS, type TrackFlags } from "../archive/index.ts";
import { childrenByName, childText, type ResolvedStaff, type ResolvedTrack } from "../gpif/index.ts";
import { addWarning } from "../warnings.ts";
import { flag, unless, unlessEmpty } from "./absent.ts";
import { ArticulationResolver } from "./articulations.ts";
import { type BarExtras, convertStaffBars, withoutCommonLetRing } from "./bars.ts";
import { readDrumKit } from "./drum-kit.ts";
import { DEFAULT_LINE_COUNT, readInstrument } from "./instrument.ts";
import { parseTrackLyrics } from "./lyrics.ts";
import { readSustainPedals } from "./pedals.ts";
import { initialSound, readSoundChanges } from "./sounds.ts";
import { readStaffSettings, type StaffSettings, staffKindOf } from "./staff-settings.ts";

/** What the song around a track says about it. */
interface TrackContext {
  /** Of the track's first staff in the song. */
  readonly trackIndex: number;
  /** What the view of all tracks shows of this one; undefined when the file doesn't say. */
  readonly flags: TrackFlags | undefined;
  readonly isVisible: boolean;
  /** The track's own keys by bar; none when it is written in the song's. */
  readonly keySignatures: readonly (KeySignature | undefined)[];
  /** Whether the track's lyrics are to be spread over its beats: they may have their own. */
  readonly spreadsLyrics: boolean;
  readonly warnings: WarningCollector;
}

/** The tracks that a track of the file becomes: one for each staff. */
export const convertTrack = (track: ResolvedTrack, context: TrackContext): readonly TrackModel[] =>
  track.staves.map((staff, staffIndex) => convertStaff(track, staff, staffIndex, context));

function convertStaff(
  track: ResolvedTrack,
  staff: ResolvedStaff,
  staffIndex: number,
  context: TrackContext,
): TrackModel {
  const { warnings } = context;
  // Read anew for each staff: no record may stand in two tracks.
  const instrument = readInstrument(track.element);
  const trackIndex = context.trackIndex + staffIndex;
  const settings = readStaffSettings(track.element, staff.element);
  const { capo, chords, tuning, tuningName } = settings;
  const kind = staffKindOf(settings, instrument, staff);
  if (kind === "pitched" && tuning.length > 0) {
    const location = { trackIndex, barIndex: 0, voiceIndex: 0, beatIndex: 0 };
    addWarning(warnings, "keyboard-tuning-dropped", undefined, location);
  }
  const children = childrenByName(track.element);
  const kit =
    kind === "percussion" ? readDrumKit(children.get("InstrumentSet"), children.get("NotationPatch")) : [];
  const articulations = new ArticulationResolver(kit);
  const converted = convertStaffBars(
    staff,
    { kind, tuning, capo, articulations, chords, trackIndex, warnings },
    {
      keySignatures: context.keySignatures,
      ...(staffIndex === 0 ? extrasOf(track, context) : NO_EXTRAS),
    },
  );
  const ringing = kind === "strings" ? withoutCommonLetRing(converted) : undefined;
  const transposition = kind === "percussion" ? 0 : instrument.transposition;
  const isStrings = kind === "strings";

  return compact<TrackModel>({
    ...instrument.fields,
    ...(isStrings && {
      tuning,
      tuningName: unless("", tuningName),
      capo: unless(0, capo),
      autoLetRing: flag(ringing !== undefined || instrument.isLetRing),
    }),
    ...(kind === "percussion" && { isPercussion: true, percussionArticulations: articulations.list }),
    // Drums have one staff: a further one stands for itself.
    staffOfPrevious: flag(staffIndex > 0 && kind !== "percussion"),
    displayTransposition: unless(0, transposition),
    ...shownNotations(context.flags, isStrings),
    standardNotationLineCount: unless(DEFAULT_LINE_COUNT, instrument.lineCount),
    isVisibleOnMultiTrack: context.isVisible ? undefined : false,
    chords: staffIndex === 0 ? unusedChords(track, settings) : undefined,
    bars: ringing ?? converted,
  });
}

const NO_EXTRAS: Omit<BarExtras, "keySignatures"> = {
  sustainPedals: new Map(),
  soundChanges: new Map(),
  lyrics: [],
};

/** What the file says once for the whole track. The first staff gets it. */
function extrasOf(
  { element, staves }: ResolvedTrack,
  { spreadsLyrics, trackIndex, warnings }: TrackContext,
): Omit<BarExtras, "keySignatures"> {
  const barCount = staves[0]?.bars.filter(({ synthesized }) => !synthesized).length ?? 0;
  const lyrics = spreadsLyrics ? childrenByName(element).get("Lyrics") : undefined;
  return {
    sustainPedals: readSustainPedals(element, barCount),
    soundChanges: readSoundChanges(element, initialSound(element), { trackIndex, barCount }, warnings),
    lyrics: lyrics ? parseTrackLyrics(lyrics) : [],
  };
}

/** Only strings have tablature to hide. A track for which nothing is chosen shows standard notation. */
function shownNotations(flags: TrackFlags | undefined, isStrings: boolean): Partial<TrackModel> {
  if (!flags) return {};
  const bits = flags.raw || TRACK_FLAG_BITS.showStandardNotation;
  const isShown = (name: keyof typeof TRACK_FLAG_BITS): boolean => (bits & TRACK_FLAG_BITS[name]) !== 0;
  return {
    ...(isStrings && !isShown("showTablature") && { showTablature: false }),
    ...(!isShown("showStandardNotation") && { showStandardNotation: false }),
    ...(isShown("showSlash") && { showSlash: true }),
    ...(isShown("showNumbered") && { showNumbered: true }),
  };
}

/** The chords of the track's first staff that no beat of any of its staves names. */
function unusedChords({ staves }: ResolvedTrack, { chords }: StaffSettings): readonly Chord[] | undefined {
  if (chords.size === 0) return undefined;
  const used = new Set<string | null>();
  for (const { bars } of staves) {
    for (const { voices } of bars) {
      for (const { beats } of voices) for (const { element } of beats) used.add(childText(element, "Chord"));
    }
  }
  const unused = [...chords].filter(([id]) => !used.has(id)).map(([, chord]) => chord);
  return unlessEmpty(unused);
}
