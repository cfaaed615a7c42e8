import type { BarModel, SongModel, TrackModel } from "@quavrelle/model";
import { barContextKey } from "./bar/keys.ts";
import { measureBar } from "./measure-bar.ts";
import type { EngraveOptions } from "./options.ts";
import {
  resolveSongBars,
  resolveTrackCarries,
  type SongBars,
  signatureAt,
  type TrackCarries,
} from "./song-contexts.ts";
import type { StaffBarContext, StandardContext } from "./types/context.ts";
import type { MeasuredBar } from "./types/measured-bar.ts";
import type { KnownMeasurement, MeasurementStore, StaffLane } from "./types/session.ts";
import type { EngraveStaff, StaffKind, TrackStaves } from "./types/staff.ts";

/** Stands in for the bars that a track lacks. */
const MISSING_BAR: BarModel = Object.freeze({ voices: [] });

interface MeasuredSong {
  readonly lanes: readonly StaffLane[];
  readonly measuredBars: number;
  readonly reusedBars: number;
}

function trackStavesOf(staves: readonly EngraveStaff[], trackIndex: number): TrackStaves {
  const kinds = new Set(staves.filter((staff) => staff.trackIndex === trackIndex).map((staff) => staff.kind));
  if (kinds.has("standard") && kinds.has("tab")) return "both";
  return (["standard", "tab", "slash"] as const).find((kind) => kinds.has(kind)) ?? "percussion";
}

/** The part of a bar's context that is the same along the whole staff. */
type StaffConstants = Pick<
  StaffBarContext,
  | "staffKind"
  | "trackStaves"
  | "lineCount"
  | "tiedNoteDisplay"
  | "hideDynamics"
  | "hideUselessRests"
  | "hideTupletBracket"
  | "chordDiagramsInScore"
  | "autoLetRing"
  | "percussion"
  | "percussionDigest"
>;

interface StaffSource {
  readonly song: SongModel;
  readonly track: TrackModel;
  readonly songBars: SongBars;
  readonly carries: TrackCarries;
  readonly constants: StaffConstants;
}

function standardContextAt({ track, songBars, carries }: StaffSource, bar: number): StandardContext {
  const keyAt = (index: number) => carries.keys[index] ?? songBars.keys[index] ?? 0;
  const current = track.bars[bar];
  const previous = track.bars[bar - 1];
  return {
    clef: current?.clef ?? "g2",
    clefOttava: current?.clefOttava,
    previousClef: previous && (previous.clef ?? "g2"),
    previousClefOttava: previous?.clefOttava,
    keySignature: keyAt(bar),
    previousKeySignature: bar === 0 ? 0 : keyAt(bar - 1),
    nextKeySignature: bar + 1 < songBars.inputs.length ? keyAt(bar + 1) : undefined,
    pitch: {
      tuning: track.tuning,
      capo: track.capo ?? 0,
      transposition: track.transposition ?? 0,
      displayTransposition: track.displayTransposition ?? 0,
    },
  };
}

function contextAt(source: StaffSource, bar: number): StaffBarContext {
  const { song, track, songBars, carries, constants } = source;
  // Every edit does this for every bar of its track, and spreading the constants would take several times as long.
  return {
    staffKind: constants.staffKind,
    trackStaves: constants.trackStaves,
    lineCount: constants.lineCount,
    tiedNoteDisplay: constants.tiedNoteDisplay,
    hideDynamics: constants.hideDynamics,
    hideUselessRests: constants.hideUselessRests,
    hideTupletBracket: constants.hideTupletBracket,
    chordDiagramsInScore: constants.chordDiagramsInScore,
    autoLetRing: constants.autoLetRing,
    percussion: constants.percussion,
    percussionDigest: constants.percussionDigest,
    timeSignature: signatureAt(songBars, bar),
    beamingRule: song.masterBars[bar]?.beamingRule,
    isFirstBar: bar === 0,
    barNumberDigits: String(bar + 1).length,
    barNumberDisplay: track.bars[bar]?.barNumberDisplay ?? song.barNumberDisplay ?? "allBars",
    previousDynamics: carries.dynamics?.[bar],
    bendCarry: carries.bends?.[bar],
    sustainPedalDown: carries.pedals?.[bar] ?? false,
    standard: constants.staffKind === "standard" ? standardContextAt(source, bar) : undefined,
    masterBar: songBars.inputs[bar]!,
  };
}

function constantsOf(
  song: SongModel,
  options: EngraveOptions,
  staff: EngraveStaff,
  staves: readonly EngraveStaff[],
  carries: TrackCarries,
): StaffConstants {
  const isPercussion = staff.kind === "percussion";
  return {
    staffKind: staff.kind,
    trackStaves: trackStavesOf(staves, staff.trackIndex),
    lineCount: staff.lineCount,
    tiedNoteDisplay: options.tiedNoteDisplay,
    hideDynamics: song.hideDynamics === true,
    hideUselessRests: song.hideUselessRests === true,
    hideTupletBracket: song.hideTupletBracket === true,
    chordDiagramsInScore: song.chordDiagramsInScore === true,
    autoLetRing: staff.track.autoLetRing === true,
    percussion: isPercussion ? { articulations: staff.track.percussionArticulations ?? [] } : undefined,
    percussionDigest: isPercussion ? carries.percussionDigest : "",
  };
}

/** So many surroundings of a bar are remembered for each kind of staff: an edit and its undoing need two. */
const MAX_KNOWN = 2;

function findMeasurement(
  store: MeasurementStore,
  bar: BarModel,
  kind: StaffKind,
  contextKey: string,
): MeasuredBar | undefined {
  return store.get(bar)?.find((known) => known.kind === kind && known.contextKey === contextKey)?.measurement;
}

function remember(store: MeasurementStore, bar: BarModel, known: KnownMeasurement): void {
  const others = store.get(bar) ?? [];
  const ofKind = others.filter(({ kind }) => kind === known.kind);
  const oldest = ofKind.length < MAX_KNOWN ? undefined : ofKind[0];
  store.set(bar, [...others.filter((other) => other !== oldest), known]);
}

/**
 * Measures every bar of every staff, or takes over what is known: a whole lane of the previous engraving when
 * neither the track nor the master bars changed, else bar by bar from the store, which gets the new ones.
 */
export function measureSong(
  song: SongModel,
  options: EngraveOptions,
  staves: readonly EngraveStaff[],
  previousLanes: readonly StaffLane[],
  store: MeasurementStore,
): MeasuredSong {
  const songBars = resolveSongBars(song);
  let measuredBars = 0;
  let reusedBars = 0;

  const lanes = staves.map((staff): StaffLane => {
    const { track, trackIndex, kind } = staff;
    const carries = resolveTrackCarries(track);
    const constants = constantsOf(song, options, staff, staves, carries);
    const constantsKey = JSON.stringify([{ ...constants, percussion: undefined }, song.barNumberDisplay]);
    const sameTrack = previousLanes.find((lane) => lane.track === track && lane.kind === kind);
    if (sameTrack?.masterBars === songBars.inputs && sameTrack.constantsKey === constantsKey) {
      reusedBars += sameTrack.measurements.length;
      return sameTrack.trackIndex === trackIndex ? sameTrack : { ...sameTrack, trackIndex };
    }

    const likely =
      sameTrack ?? previousLanes.find((lane) => lane.trackIndex === trackIndex && lane.kind === kind);
    const source: StaffSource = { song, track, songBars, carries, constants };
    const bars: BarModel[] = [];
    const contextKeys: string[] = [];
    const measurements: MeasuredBar[] = [];
    for (let index = 0; index < songBars.inputs.length; index += 1) {
      const bar = track.bars[index] ?? MISSING_BAR;
      const context = contextAt(source, index);
      const contextKey = barContextKey(context);
      const known =
        likely?.bars[index] === bar && likely.contextKeys[index] === contextKey
          ? likely.measurements[index]
          : findMeasurement(store, bar, kind, contextKey);
      const measurement = known ?? measureBar(bar, context, options.metrics);
      if (known) {
        reusedBars += 1;
      } else {
        measuredBars += 1;
        remember(store, bar, { kind, contextKey, measurement });
      }
      bars.push(bar);
      contextKeys.push(contextKey);
      measurements.push(measurement);
    }
    return {
      trackIndex,
      kind,
      track,
      masterBars: songBars.inputs,
      constantsKey,
      bars,
      contextKeys,
      measurements,
    };
  });
  return { lanes, measuredBars, reusedBars };
}
