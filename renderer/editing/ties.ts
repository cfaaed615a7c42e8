import {
  type BeatAddress,
  type BeatModel,
  type Bend,
  beatsInRange,
  type CommandResult,
  type EarlierNote,
  type EditCommand,
  type EditState,
  getBeat,
  isCollapsed,
  isPitchedNote,
  isStringNote,
  jumpsOf,
  LINK_REACH_BARS,
  lastGraceNote,
  mapList,
  type NoteModel,
  noteBefore,
  noteIdentityKey,
  type PlaceInTrack,
  type PlayedTrack,
  removeAt,
  replaceAt,
  type SongModel,
  soundBefore,
  tieSource,
  updateBeat,
  withField,
  withTruePitch,
  withTrueTies,
} from "@quavrelle/model";
import { isTaken } from "./notes-that-fit.ts";
import { applyToNotes, asSetting, collectTargetNotes } from "./steps.ts";
import { beatAt, type Edited, type TrackChange, trackChange } from "./track-change.ts";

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

/** Whether all selected notes are tied that can be, as they are heard and drawn. */
export function areTied(state: EditState): boolean {
  const notes = [...tiedNotes({ ...state, model: withTrueTies(state.model) }).keys()];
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
      if (addresses.length > 1 && !isRepeated(model, addresses, index, note)) continue;
      const isHeld = note.tiedToPrevious && tieSource(playedTrack(model, address.trackIndex), address, note);
      // A tie that leads nowhere can still be taken away.
      const sound = isHeld ? note : (soundToGoOn(state, address, note) ?? (note.tiedToPrevious && note));
      if (!sound) continue;
      const held = sound === note ? note : withTruePitch(note, sound);
      tied.set(note, withField(held, "tiedToPrevious", true));
    }
  }
  return tied;
}

/** Whether a tie of the note would lead from the selected beat right before its own, or from a grace note there. */
function isRepeated(
  model: SongModel,
  selected: readonly BeatAddress[],
  index: number,
  note: NoteModel,
): boolean {
  const address = selected[index]!;
  const source = noteBefore(playedTrack(model, address.trackIndex), address, note);
  const isSource = (other: BeatAddress | undefined) => other && getBeat(model, other) === source?.beat;
  return (
    [address, selected[index - 1]].some(isSource) || (source?.isOverJump === true && selected.some(isSource))
  );
}

/** The note as it sounds when it goes on with the one before; undefined when there is none to go on with. */
function soundToGoOn(
  { model, selection }: EditState,
  address: BeatAddress,
  note: NoteModel,
): NoteModel | undefined {
  const played = playedTrack(model, address.trackIndex);
  const own = getBeat(model, address);
  const last = soundBefore(played, address, anyNote);
  const before = last?.beat;
  const source = noteBefore(played, address, note);
  if (isAcrossRest(source ?? last, played, address)) return undefined;
  // A string rings on while others are played; a key or drum of bars ago would drone.
  const isHeld = source && (isStringNote(note) || source.beat === own || source.beat === before);
  // A single key after another single one can only be meant to hold that.
  const isLone = isPitchedNote(note) && own?.notes.length === 1 && before?.notes.length === 1;
  const held = isHeld ? source.note : isLone ? before.notes[0] : undefined;
  const sound = held && withSoundOf(note, held);
  return sound === note || isCollapsed(selection) ? sound : undefined;
}

/**
 * The beat in which the sound of a note begins: its own, or for a tied note the first of its chain. Whoever gives the
 * note another fret or pitch does it there, and the chain follows; it begins behind a beat that isn't free for that.
 */
export function soundStart(
  model: SongModel,
  address: BeatAddress,
  note: NoteModel,
  isFree: (beat: BeatModel) => boolean = () => true,
): BeatAddress {
  const { trackIndex } = address;
  const played = playedTrack(model, trackIndex);
  let start: { readonly place: PlaceInTrack; readonly note: NoteModel } = { place: address, note };
  while (start.note.tiedToPrevious) {
    const source = tieSource(played, start.place, start.note);
    // A grace note that is held has a sound of its own.
    if (!source || source.beat === beatAt(played.track.bars, start.place)) break;
    if (withSoundOf(note, source.note) !== note || !isFree(source.beat)) break;
    start = source;
  }
  const { barIndex, voiceIndex, beatIndex } = start.place;
  return { trackIndex, barIndex, voiceIndex, beatIndex };
}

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
  keepTies(before, reflowed, (tied) =>
    tied.change.oldPlaceOf(tied.beat, tied.place) && isCutOff(tied) ? struckAnew(tied.note) : tied.note,
  );

/** What becomes of a tied note. */
type KeepTie = (tied: TiedNote) => NoteModel;

/** A tied note in the song that an edit made. */
interface TiedNote {
  readonly note: NoteModel;
  readonly beat: BeatModel;
  readonly place: PlaceInTrack;
  readonly played: PlayedTrack;
  readonly change: TrackChange;
}

/** Goes through the edited bars, and through all that ties from there reach. */
function keepTiesOfTrack(
  edited: SongModel,
  trackIndex: number,
  change: TrackChange,
  keep: KeepTie,
): SongModel {
  let song = edited;
  const reached = new Set<number>();
  const reachFrom = (start: number, end: number) => {
    for (let bar = start; bar < end + LINK_REACH_BARS; bar += 1) reached.add(bar);
    for (const { from, to } of jumpsOf(song.masterBars)) if (from >= start - 1 && from < end) reached.add(to);
  };
  reachFrom(change.start, change.end);
  // It grows on the way: what is tied to a changed note is reached, too.
  for (const barIndex of reached) {
    for (const [voiceIndex, { beats }] of song.tracks[trackIndex]!.bars[barIndex]?.voices.entries() ?? []) {
      for (const [beatIndex, beat] of beats.entries()) {
        if (!beat.notes.some((note) => note.tiedToPrevious)) continue;
        const place = { barIndex, voiceIndex, beatIndex };
        const played = playedTrack(song, trackIndex);
        const led = mapList(beat, "notes", (note) => {
          const tied = { note, beat, place, played, change };
          return note.tiedToPrevious ? bentAsLed({ ...tied, note: keep(tied) }) : note;
        });
        const kept = withoutClashes(beat, led);
        if (kept === beat) continue;
        const address = { trackIndex, ...place };
        song = updateBeat(song, address, () => kept);
        change.gone.add(beat);
        change.arrived.add(getBeat(song, address)!);
        reachFrom(barIndex, barIndex + 1);
      }
    }
  }
  return song;
}

/** The chord with its tied keys as they were led, but those struck as before that would come upon another one. */
function withoutClashes(beat: BeatModel, led: BeatModel): BeatModel {
  const clash = led.notes.findIndex(
    (note, index) =>
      noteIdentityKey(note) !== noteIdentityKey(beat.notes[index]!) &&
      isTaken(removeAt(led.notes, index), note),
  );
  if (clash < 0) return led;
  return withoutClashes(beat, {
    ...led,
    notes: replaceAt(led.notes, clash, struckAnew(beat.notes[clash]!)),
  });
}

/** The tied note as it goes on after the edit, or as a note of its own. */
function heldOrStruck(tied: TiedNote): NoteModel {
  if (isCutOff(tied)) return struckAnew(tied.note);
  const oldPlace = tied.change.oldPlaceOf(tied.beat, tied.place);
  return oldPlace ? heldBySource(tied, oldPlace) : heldAsEdited(tied);
}

/** Where the note itself was edited: a fret typed on it makes it a note of its own. */
function heldAsEdited(tied: TiedNote): NoteModel {
  const { note, beat, place, played, change } = tied;
  const old = change.before;
  const source = noteBefore(played, place, note);
  const held = source && withSoundOf(note, source.note);
  if (held === note) return note;
  const past = pastOf(tied);
  const oldBeat = past && beatAt(old.track.bars, past);
  const oldNote = oldBeat?.notes.find((other) => noteIdentityKey(other) === noteIdentityKey(note));
  const wasHeld = oldNote?.tiedToPrevious && withSoundOf(note, oldNote) === note;
  // What holds on to a grace note goes with that, and doesn't look for another note when it is gone.
  const isOfGrace = past && oldNote && tieSource(old, past, oldNote)?.beat === oldBeat;
  const grace = isOfGrace && lastGraceNote(beat, note);
  const led = isOfGrace ? grace && withSoundOf(note, grace) : held;
  return (wasHeld && led) || struckAnew(note);
}

/** Where the note is as it was, at that place: it goes with the one that it was tied to. */
function heldBySource({ note, place, played, change }: TiedNote, oldPlace: PlaceInTrack): NoteModel {
  const { before: old, gone, arrived, isRemoved } = change;
  const struck = struckAnew(note);
  const source = noteBefore(played, place, note);
  const oldSource = tieSource(old, oldPlace, note);
  // A tie that led nowhere waits for the repeat or jump that it is meant for: whatever else comes before it, its note is struck.
  if (!oldSource)
    return source && !source.isOverJump && withSoundOf(note, source.note) === note ? struck : note;
  if (source?.beat === oldSource.beat) return note;
  const isSourceNew = source !== undefined && arrived.has(source.beat);
  if (!gone.has(oldSource.beat))
    return isSourceNew && withSoundOf(note, source.note) === note ? note : struck;
  // Of a held sound whose middle is gone, the rest goes on.
  const last = soundBefore(played, place, anyNote)?.beat;
  if (source && source.beat === last && last === lastLeft(old, oldSource, gone)) return note;
  const successor = isSourceNew ? source.note : repitched(oldSource, last, arrived);
  const held = successor && withSoundOf(note, successor);
  return held && (held === note || !isRemoved(oldSource.place)) ? held : struck;
}

/** The last beat of a held sound, from this part of it backwards, that is still there. */
function lastLeft(
  old: PlayedTrack,
  { beat, note, place }: EarlierNote,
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
function bentAsLed(tied: TiedNote): NoteModel {
  const { note, place, played, change } = tied;
  if (!note.tiedToPrevious || !goesOn(note.bend)) return note;
  const past = pastOf(tied);
  const isOldBend =
    past && beatAt(change.before.track.bars, past)?.notes.some(({ bend }) => bend === note.bend);
  if (!isOldBend) return note;
  const height = heightBefore(played, place, note);
  if (height === heightBefore(change.before, past, note)) return note;
  return withField(note, "bend", bendFrom(height, note.bend));
}

/** Where the note stood before the edit, or what became it; undefined when the edit put it there. */
const pastOf = ({ beat, place, change }: TiedNote): PlaceInTrack | undefined =>
  change.oldPlaceOf(beat, place) ?? change.changedFrom(place);

/** How high a tied note is bent when it begins, in quarter tones. */
function heightBefore(played: PlayedTrack, place: PlaceInTrack, note: NoteModel): number {
  const source = tieSource(played, place, note);
  if (!source || source.note.bend) return source?.note.bend?.points.at(-1)?.quarterTones ?? 0;
  return "tiedToPrevious" in source.note ? heightBefore(played, source.place, source.note) : 0;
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

/**
 * Whether a rest came between the note and the one that it goes on with. Notes that were copied together stay as they were.
 */
function isCutOff(tied: TiedNote): boolean {
  const { note, place, played, change } = tied;
  const from = noteBefore(played, place, note);
  if (!from || !isAcrossRest(from, played, place)) return false;
  const past = pastOf(tied);
  if (past) return !isAcrossRest(noteBefore(change.before, past, note), change.before, past);
  return !change.arrived.has(from.beat) || change.changedFrom(from.place) !== undefined;
}

/** Whether the voice is silent for a beat or a whole bar between an earlier note and a place. */
function isAcrossRest(source: EarlierNote | undefined, played: PlayedTrack, place: PlaceInTrack): boolean {
  if (!source || source.isOverJump) return false;
  const from = source.place;
  for (let barIndex = from.barIndex; barIndex <= place.barIndex; barIndex += 1) {
    const beats = played.track.bars[barIndex]?.voices[place.voiceIndex]?.beats ?? [];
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

const playedTrack = ({ masterBars, tracks }: SongModel, trackIndex: number): PlayedTrack => ({
  masterBars,
  track: tracks[trackIndex]!,
});

const anyNote = ({ notes }: BeatModel): NoteModel | undefined => notes[0];

/** The note with the fret or pitch of the other, and its own techniques; the very same when they agree. */
function withSoundOf(note: NoteModel, { fret, octave, tone }: NoteModel): NoteModel {
  if (isStringNote(note) && fret !== undefined) return note.fret === fret ? note : { ...note, fret };
  if (!isPitchedNote(note) || octave === undefined || tone === undefined) return note;
  return note.octave === octave && note.tone === tone ? note : { ...note, octave, tone };
}
