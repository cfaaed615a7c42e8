import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  type Bend,
  beatsInRange,
  type CommandResult,
  type EditCommand,
  type EditState,
  type GraceNoteModel,
  getBeat,
  graceStepsOf,
  isCollapsed,
  isPitchedNote,
  isStringNote,
  LINK_REACH_BARS,
  mapList,
  type NoteModel,
  noteIdentityKey,
  type SongModel,
  updateBeat,
  withField,
  withTruePitch,
} from "@quavrelle/model";
import { applyToNotes, asSetting, collectTargetNotes } from "./steps.ts";
import {
  beatAt,
  beatsBefore,
  type Edited,
  firstBeat,
  type PlaceInTrack,
  type TrackChange,
  trackChange,
} from "./track-change.ts";

/*
 * A tied note goes on with the one before it on its string, or of its pitch. The user ties notes, and after every edit
 * the ties are made true again.
 */

/**
 * Ties the selected notes, or unties them when all are tied that can be. A single chord goes on with what sounds before
 * it, and the note under a mere cursor takes over that fret or pitch. In a range only repeated notes are tied, each to the
 * one right before it.
 */
export const toggleTie = (): EditCommand => (state) => setTies(state, !areTied(state));

/** Ties the selected notes, or unties them, whatever they were. */
export const setTie =
  (on: boolean): EditCommand =>
  (state) =>
    setTies(state, on);

/** Whether all selected notes are tied that can be. */
export function areTied(state: EditState): boolean {
  const notes = [...tiedNotes(state).keys()];
  return notes.length > 0 && notes.every((note) => note.tiedToPrevious);
}

function setTies(state: EditState, on: boolean): CommandResult | null {
  const tied = tiedNotes(state);
  const notes = [...tied.keys()];
  const result = applyToNotes(state, notes, "command.tie", (note) =>
    on ? tied.get(note)! : withField(note, "tiedToPrevious", null),
  );
  const were = notes.map((note) => note.tiedToPrevious === true);
  return asSetting(state, result, "tie", on, were);
}

/** The selected notes that are tied or can be, each with what it is when it is tied. */
function tiedNotes(state: EditState): ReadonlyMap<NoteModel, NoteModel> {
  const { model, selection } = state;
  const targets = new Set(collectTargetNotes(state));
  const tied = new Map<NoteModel, NoteModel>();
  const addresses = beatsInRange(model, selection);
  for (const [index, address] of addresses.entries()) {
    for (const note of getBeat(model, address)?.notes ?? []) {
      if (!targets.has(note)) continue;
      if (addresses.length > 1 && !goesOnWith(model, address, note, addresses[index - 1])) continue;
      const sound = note.tiedToPrevious ? note : soundToGoOn(state, address, note);
      if (!sound) continue;
      const held = sound === note ? note : withTruePitch(note, sound);
      tied.set(note, withField(held, "tiedToPrevious", true));
    }
  }
  return tied;
}

/** Whether a tie of the note would lead from that beat, or from a grace note of its own. */
function goesOnWith(
  model: SongModel,
  address: BeatAddress,
  note: NoteModel,
  before: BeatAddress | undefined,
): boolean {
  const isSame = (other: NoteModel | GraceNoteModel) => noteIdentityKey(other) === noteIdentityKey(note);
  const notesBefore = (before && getBeat(model, before)?.notes) ?? [];
  return notesBefore.some(isSame) || graceStepsOf(getBeat(model, address)?.grace).flat().some(isSame);
}

/** The note as it sounds when it goes on with the one before; undefined when there is none to go on with. */
function soundToGoOn(
  { model, selection }: EditState,
  address: BeatAddress,
  note: NoteModel,
): NoteModel | undefined {
  const { bars } = model.tracks[address.trackIndex]!;
  const source = tieSource(bars, address, note);
  // A string rings on while others are played; a key or drum of bars ago would drone.
  const beatsToHold = [beatAt(bars, address), soundingBeatBefore(bars, address)];
  const isHeld = source && (isStringNote(note) || beatsToHold.includes(source.beat));
  const held = isHeld ? source.note : loneNoteBefore(bars, address, note);
  const sound = held && withSoundOf(note, held);
  return sound === note || isCollapsed(selection) ? sound : undefined;
}

/** A single key after another single one can only be meant to hold that. */
function loneNoteBefore(...[bars, address, note]: Parameters<typeof tieSource>): NoteModel | undefined {
  const own = bars[address.barIndex]!.voices[address.voiceIndex]!.beats[address.beatIndex]!;
  const notes = soundingBeatBefore(bars, address)?.notes ?? [];
  return isPitchedNote(note) && own.notes.length === 1 && notes.length === 1 ? notes[0] : undefined;
}

/**
 * The beat in which the sound of a note begins: its own, or for a tied note the first of its chain. Whoever gives the
 * note another fret or pitch does it there, and the chain follows.
 */
export function soundStart({ tracks }: SongModel, address: BeatAddress, note: NoteModel): BeatAddress {
  const { trackIndex } = address;
  const { bars } = tracks[trackIndex]!;
  let start: { readonly place: PlaceInTrack; readonly note: NoteModel } = { place: address, note };
  while (start.note.tiedToPrevious) {
    const source = tieSource(bars, start.place, start.note);
    // A grace note that is held has a sound of its own.
    if (!source || source.beat === beatAt(bars, start.place)) break;
    if (withSoundOf(note, source.note) !== note) break;
    start = source;
  }
  const { barIndex, voiceIndex, beatIndex } = start.place;
  return { trackIndex, barIndex, voiceIndex, beatIndex };
}

/**
 * Where tied notes stand that say another fret than the one they go on with: that is what sounds. No edit makes such ties,
 * but songs from outside can have them.
 */
export const findMisheardTies = ({ tracks }: SongModel): readonly BeatAddress[] =>
  tracks.flatMap(({ bars }, trackIndex) =>
    bars.flatMap(({ voices }, barIndex) =>
      voices.flatMap(({ beats }, voiceIndex) =>
        beats.flatMap(({ notes }, beatIndex) => {
          const place = { barIndex, voiceIndex, beatIndex };
          const isMisheard = notes.some((note) => {
            const source = note.tiedToPrevious && tieSource(bars, place, note);
            return source && withSoundOf(note, source.note) !== note;
          });
          return isMisheard ? [{ trackIndex, ...place }] : [];
        }),
      ),
    ),
  );

/*
 * After an edit.
 */

/**
 * Keeps ties true after an edit. A tied note goes with the note that it continues when that got another fret, pitch or bend.
 * It is struck again when that note is gone, made way for a different one or a rest came between, and when it got
 * another fret itself. The very same song when all ties hold.
 */
export const keepTies = (before: SongModel, edited: Edited, keep: KeepTie = heldOrStruck): SongModel =>
  edited.model.tracks.reduce((song, _, trackIndex) => {
    const change = trackChange(before, edited, trackIndex);
    return change ? keepTiesOfTrack(song, trackIndex, change, keep) : song;
  }, edited.model);

/** The same after reflow. That moves notes and cuts them, but changes none: only its rests end a sound. */
export const endTiesAtRests = (before: SongModel, reflowed: Edited): SongModel =>
  keepTies(before, reflowed, (note, beat, place, bars, { old, oldPlaceOf }) => {
    const oldPlace = oldPlaceOf(beat, place);
    return oldPlace && isCutOff(note, [bars, place], [old, oldPlace]) ? struckAnew(note) : note;
  });

/** What becomes of a tied note. */
type KeepTie = (
  note: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  change: TrackChange,
) => NoteModel;

/** Goes through the edited bars, and through those behind them that ties reach. */
function keepTiesOfTrack(
  edited: SongModel,
  trackIndex: number,
  change: TrackChange,
  keep: KeepTie,
): SongModel {
  let song = edited;
  let end = change.end + LINK_REACH_BARS;
  for (let barIndex = change.start; barIndex < end; barIndex += 1) {
    for (const [voiceIndex, { beats }] of song.tracks[trackIndex]!.bars[barIndex]?.voices.entries() ?? []) {
      for (const [beatIndex, beat] of beats.entries()) {
        if (!beat.notes.some((note) => note.tiedToPrevious)) continue;
        const place = { barIndex, voiceIndex, beatIndex };
        const { bars } = song.tracks[trackIndex]!;
        const kept = mapList(beat, "notes", (note) =>
          note.tiedToPrevious
            ? bentAsLed(keep(note, beat, place, bars, change), beat, place, bars, change)
            : note,
        );
        if (kept === beat) continue;
        const address = { trackIndex, ...place };
        song = updateBeat(song, address, () => kept);
        change.gone.add(beat);
        change.arrived.add(getBeat(song, address)!);
        end = Math.max(end, barIndex + LINK_REACH_BARS + 1);
      }
    }
  }
  return song;
}

/** The tied note as it goes on after the edit, or as a note of its own. */
function heldOrStruck(
  note: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { old, gone, arrived, oldPlaceOf, isRemoved }: TrackChange,
): NoteModel {
  const struck = struckAnew(note);
  const source = tieSource(bars, place, note);
  const oldPlace = oldPlaceOf(beat, place);
  const oldSource = oldPlace && tieSource(old, oldPlace, note);
  if (isCutOff(note, [bars, place], [old, oldPlace ?? place])) return struck;
  if (!oldPlace) {
    // The note itself was edited. A fret typed on it makes it a note of its own.
    const oldNote = beatAt(old, place)?.notes.find(
      (other) => noteIdentityKey(other) === noteIdentityKey(note),
    );
    const held = source && withSoundOf(note, source.note);
    if (held === note) return note;
    const wasHeld = oldNote?.tiedToPrevious && withSoundOf(note, oldNote) === note;
    // What holds on to a grace note goes with that, and doesn't look for another note when it is gone.
    if (oldNote && tieSource(old, place, oldNote)?.beat === beatAt(old, place)) {
      const grace = lastGraceNote(beat, note);
      return grace && wasHeld ? withSoundOf(note, grace) : struck;
    }
    return held && wasHeld ? held : struck;
  }
  // Imported songs may hold ties that lead nowhere.
  if (!oldSource || source?.beat === oldSource.beat) return note;
  const isSourceNew = source !== undefined && arrived.has(source.beat);
  if (!gone.has(oldSource.beat))
    return isSourceNew && withSoundOf(note, source.note) === note ? note : struck;
  // Of a held sound whose middle is gone, the rest goes on.
  const isNext = source !== undefined && source.beat === soundingBeatBefore(bars, place);
  if (isNext && source.beat === lastLeft(old, oldSource, gone)) return note;
  const successor = isSourceNew
    ? source.note
    : repitched(oldSource, soundingBeatBefore(bars, place), arrived);
  const held = successor && withSoundOf(note, successor);
  return held && (held === note || !isRemoved(oldSource.place)) ? held : struck;
}

/** The last beat of a held sound, from this part of it backwards, that is still there. */
function lastLeft(
  old: readonly BarModel[],
  { beat, note, place }: TieEnd,
  gone: ReadonlySet<BeatModel>,
): BeatModel | undefined {
  if (!gone.has(beat)) return beat;
  const before = "tiedToPrevious" in note && tieSource(old, place, note);
  return before && before.beat !== beat ? lastLeft(old, before, gone) : undefined;
}

/** The note without its tie: a bend that went on with the one before starts from the fret, if it still leads anywhere. */
const struckAnew = (note: NoteModel): NoteModel =>
  withField(
    withField(note, "tiedToPrevious", null),
    "bend",
    goesOn(note.bend) ? bendFrom(0, note.bend) : note.bend,
  );

/** Whether the string is bent already when the tied note begins. */
const goesOn = (bend: Bend | undefined): bend is Bend =>
  bend?.points[0] !== undefined && bend.points[0].quarterTones > 0 && !bend.type.startsWith("prebend");

/** The tied note with a bend that starts where an edit has led the one before it; without one when that is bent no more. */
function bentAsLed(
  note: NoteModel,
  beat: BeatModel,
  place: PlaceInTrack,
  bars: readonly BarModel[],
  { old, oldPlaceOf, changedFrom }: TrackChange,
): NoteModel {
  if (!note.tiedToPrevious || !goesOn(note.bend)) return note;
  const oldPlace = oldPlaceOf(beat, place) ?? changedFrom(place);
  const isOldBend = oldPlace && beatAt(old, oldPlace)?.notes.some(({ bend }) => bend === note.bend);
  if (!isOldBend) return note;
  const height = heightBefore(bars, place, note);
  if (height === heightBefore(old, oldPlace, note)) return note;
  return withField(note, "bend", bendFrom(height, note.bend));
}

/** How high a tied note is bent when it begins, in quarter tones. */
function heightBefore(bars: readonly BarModel[], place: PlaceInTrack, note: NoteModel): number {
  const source = tieSource(bars, place, note);
  if (!source || source.note.bend) return source?.note.bend?.points.at(-1)?.quarterTones ?? 0;
  return "tiedToPrevious" in source.note ? heightBefore(bars, source.place, source.note) : 0;
}

/**
 * The bend from another height on. It leads to where it did, but a release no higher and a bend no lower than it begins.
 * Null when it is none any more.
 */
function bendFrom(height: number, { type, points }: Bend): Bend | null {
  const heightAt = (old: number) => {
    if (old === points[0]!.quarterTones) return height;
    if (type === "release") return Math.min(old, height);
    return type === "bend" ? Math.max(old, height) : old;
  };
  const led = points.map((point) => ({ ...point, quarterTones: heightAt(point.quarterTones) }));
  if (led.some(({ quarterTones }) => quarterTones !== height)) return { type, points: led };
  return height > 0 ? { type: "hold", points: led } : null;
}

/** Whether a rest came between the note and the one that it goes on with. */
const isCutOff = (
  note: NoteModel,
  now: readonly [readonly BarModel[], PlaceInTrack],
  before: readonly [readonly BarModel[], PlaceInTrack],
): boolean => goesOverRest(note, ...now) && !goesOverRest(note, ...before);

/** Whether the voice is silent for a beat, or a whole bar, between the note and the one that it goes on with. */
function goesOverRest(note: NoteModel, bars: readonly BarModel[], place: PlaceInTrack): boolean {
  const from = tieSource(bars, place, note)?.place;
  if (!from) return false;
  for (let barIndex = from.barIndex; barIndex <= place.barIndex; barIndex += 1) {
    const beats = bars[barIndex]?.voices[place.voiceIndex]?.beats ?? [];
    const start = barIndex === from.barIndex ? from.beatIndex + 1 : 0;
    const end = barIndex === place.barIndex ? place.beatIndex : beats.length;
    if (beats.length === 0 || beats.slice(start, end).some(({ notes }) => notes.length === 0)) return true;
  }
  return false;
}

/** What became of a key that an edit replaced by another one in its beat. */
function repitched(
  { beat, note }: { readonly beat: BeatModel; readonly note: NoteModel },
  now: BeatModel | undefined,
  arrived: ReadonlySet<BeatModel>,
): NoteModel | undefined {
  if (!isPitchedNote(note) || !now || !arrived.has(now) || now.notes.length !== beat.notes.length)
    return undefined;
  return now.notes[beat.notes.indexOf(note)];
}

/*
 * What a tie goes on with.
 */

/**
 * What a tie of the note would continue: the last note on its string, of its pitch or drum. That may be a grace note
 * of its own beat, which is mostly bent then; one that sounds something else is only passed.
 */
function tieSource(bars: readonly BarModel[], place: PlaceInTrack, note: NoteModel): TieEnd | undefined {
  const identity = noteIdentityKey(note);
  const own = beatAt(bars, place);
  const grace = own && lastGraceNote(own, note);
  if (own && grace && withSoundOf(note, grace) === note) return { beat: own, note: grace, place };
  for (const { beat, place: earlier } of beatsBefore(bars, place)) {
    const source = beat.notes.find((other) => noteIdentityKey(other) === identity);
    if (source) return { beat, note: source, place: earlier };
  }
  return undefined;
}

/** The last grace note of the beat on the note's string, of its pitch or drum. */
export const lastGraceNote = ({ grace }: BeatModel, note: NoteModel): GraceNoteModel | undefined =>
  graceStepsOf(grace)
    .flat()
    .findLast((other) => noteIdentityKey(other) === noteIdentityKey(note));

/** The last beat with notes before the place. */
const soundingBeatBefore = (bars: readonly BarModel[], place: PlaceInTrack): BeatModel | undefined =>
  firstBeat(beatsBefore(bars, place), ({ notes }) => notes.length > 0)?.beat;

/** The note with the fret or pitch of the other, and its own techniques; the very same when they agree. */
function withSoundOf(note: NoteModel, { fret, octave, tone }: NoteModel): NoteModel {
  if (isStringNote(note) && fret !== undefined) return note.fret === fret ? note : { ...note, fret };
  if (!isPitchedNote(note) || octave === undefined || tone === undefined) return note;
  return note.octave === octave && note.tone === tone ? note : { ...note, octave, tone };
}

/** A note in one voice of a track. */
interface TieEnd {
  readonly place: PlaceInTrack;
  readonly beat: BeatModel;
  readonly note: NoteModel | GraceNoteModel;
}
