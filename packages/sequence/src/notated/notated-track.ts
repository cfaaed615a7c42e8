import {
  leadingCount,
  type NoteModel,
  neighbourInKey,
  resolveTrackKeys,
  type SongModel,
  type TrackModel,
  writtenPitch,
} from "@quavrelle/model";
import { WHEEL_CENTRE } from "../pitch-wheel.ts";
import type { SequenceArticulation, SequenceSource } from "../sequence-document.ts";
import { type BarGeometry, barIndexAt, TUPLET_GAP, ticksPerMs } from "../time.ts";
import type { LevelOf } from "./dynamic-levels.ts";
import { type PitchMove, pitchMoves, type TempoAt, tiedMoveEnd } from "./pitch-moves.ts";
import {
  isDamped,
  isSlideEnd,
  linkNotes,
  noteKey,
  type PlacedBeat,
  type PlacedNote,
  placeVoiceLine,
  trillKeyOf,
} from "./placed-notes.ts";
import {
  articulationOf,
  brushOffsets,
  expandedStrikes,
  hasReplacingEffect,
  type Neighbours,
  NO_OFFSETS,
  noteVelocity,
  offsetOf,
  type Strike,
  strokeOrder,
} from "./strikes.ts";

/**
 * What a bar of one track sounds, in ticks of the song as it is written. Sounds may begin before their bar and
 * end after it. Their `lane` is the voice with the string, pitch or drum: by it curves and slides find the sound
 * that they move.
 */
export interface NotatedBar {
  readonly notes: readonly NotatedNote[];
  readonly curves: readonly PitchCurve[];
  readonly slides: readonly SlideEnd[];
  readonly carried: readonly CarriedNote[];
}

/** One strike. */
export interface NotatedNote {
  readonly start: number;
  /** At least one tick. */
  readonly length: number;
  readonly key: number;
  /** 1 to 127. */
  readonly velocity: number;
  readonly lane: string;
  readonly source: SequenceSource;
  readonly articulation: SequenceArticulation | null;
  /** A bend, a slide, a vibrato or the whammy bar moves it. */
  readonly isPitchControlled: boolean;
  /** It starts unbent, so a shared pitch wheel has to be centred for it. */
  readonly centresWheel: boolean;
}

export interface PitchCurve extends PitchMove {
  readonly lane: string;
  /** Which of the bar's notes it belongs to; null when it moves one that was struck before. */
  readonly noteIndex: number | null;
}

/** A note that isn't struck, as one of an earlier bar is tied or slides to it. */
export interface CarriedNote {
  /** Up to where a sound has to last that is held on here. Grace notes on the first beat of a bar don't end it. */
  readonly start: number;
  readonly end: number;
  /** Where the bar begins that leads to it. */
  readonly sourceBarStart: number;
  /** At which the sound comes that is tied to it; null for the end of a slide. */
  readonly sourceKey: number | null;
  /** The note where nothing leads to it, as when another bar was played before. */
  readonly struck: NotatedNote;
}

/** Where a legato slide arrives: the sound goes on at another key. */
interface SlideEnd {
  readonly tick: number;
  readonly key: number;
  readonly lane: string;
}

interface OpenBar extends NotatedBar {
  readonly notes: NotatedNote[];
  readonly curves: PitchCurve[];
  readonly slides: SlideEnd[];
  readonly carried: CarriedNote[];
}

/** A song, and what holds along it for all of its tracks. */
interface NotatedSong {
  readonly song: SongModel;
  readonly geometry: BarGeometry;
  readonly tempoAt: TempoAt;
  readonly levelOf: LevelOf;
}

/** A strike in the bar in which it is played. */
interface PlacedStrike {
  readonly strike: NotatedNote;
  readonly bar: OpenBar;
  /** Among the bar's notes. */
  readonly noteIndex: number;
}

/** What every bar of a track sounds. */
export function notatedTrack(notated: NotatedSong, trackIndex: number): readonly NotatedBar[] {
  const { song, geometry } = notated;
  const track = song.tracks[trackIndex]!;
  const bars = track.bars.map((): OpenBar => ({ notes: [], curves: [], slides: [], carried: [] }));
  const voiceCount = track.bars.reduce((count, { voices }) => Math.max(count, voices.length), 0);
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    writeVoice(bars, track, placeVoiceLine(song, trackIndex, voiceIndex, geometry), notated);
  }
  return bars;
}

function writeVoice(
  bars: readonly OpenBar[],
  track: TrackModel,
  line: readonly PlacedBeat[],
  { song, geometry, tempoAt, levelOf }: NotatedSong,
): void {
  const notes = linkNotes(line, { masterBars: song.masterBars, track });
  const keys = resolveTrackKeys(song.masterBars, track);
  const endsOf = createSoundingEnds(line, notes, tempoAt, track.autoLetRing === true);
  const strikesOf = new Map<PlacedNote, readonly PlacedStrike[]>();
  /** At which each note sounds: one that is tied, as the note before it. */
  const soundingKeys = new Map<PlacedNote, number>();
  let isWhammyPressed = false;
  line.forEach((placed, index) => {
    const { address, beat, startTick } = placed;
    const bar = bars[address.barIndex]!;
    if (beat.deadSlapped) {
      bar.notes.push(...deadSlap(track, placed, levelOf(address)));
      return;
    }
    if (beat.notes.length === 0) return;
    const offsets = beat.rasgueado ? NO_OFFSETS : brushOffsets(placed, tempoAt);
    const levelAt = (tick: number) => levelOf(address, tick - startTick);
    const bpm = tempoAt(startTick);
    const { accidentals } = keys[address.barIndex]!;
    const inOrder = strokeOrder(!isUpstroke(beat));
    const chord = notes[index]!.toSorted((a, b) => inOrder(a.note, b.note));
    if (beat.whammy) isWhammyPressed = beat.whammy.points.at(-1)?.value !== 0;
    else if (isWhammyPressed && chord.some(({ note }) => !note.tiedToPrevious)) {
      isWhammyPressed = false;
      bar.curves.push(whammyLetGo(startTick));
    }
    for (const placedNote of chord) {
      const { note, origin, identity } = placedNote;
      const delay = offsetOf(offsets, note);
      const ends = endsOf(index, placedNote, delay);
      const start = startTick + delay;
      const lane = `${address.voiceIndex}:${identity}`;
      const key = noteKey(track, note);

      // Trills and tremolos that are tied into the next bar are struck there, whatever is played before it.
      const barAt = (tick: number) =>
        tick < startTick + placed.playTicks ? bar : bars[barIndexAt(geometry, tick + TUPLET_GAP)]!;
      const { isPitchControlled } = origin ?? placedNote;
      const struck = () =>
        struckNotes(track, { ...placedNote, isPitchControlled }, ends, {
          lane,
          start,
          key,
          levelAt,
          accidentals,
          bpm,
        });
      const strikes = origin
        ? (strikesOf.get(origin) ?? [])
        : struck().map((strike) => addTo(barAt(strike.start), strike));
      if (!origin) strikesOf.set(placedNote, strikes);
      if (isSlideEnd(placedNote)) bar.slides.push({ lane, tick: start, key });
      const source = origin && placedNote.previous!;
      const sourceBar = source?.placed.address.barIndex ?? address.barIndex;
      const soundingKey = (source && note.tiedToPrevious && soundingKeys.get(source)) ?? key;
      soundingKeys.set(placedNote, soundingKey);
      if (sourceBar !== address.barIndex && strikes.length < 2)
        bar.carried.push({
          start: address.beatIndex === 0 ? geometry.startTicks[address.barIndex]! : start,
          end: ends.tied,
          sourceBarStart: geometry.startTicks[sourceBar]!,
          sourceKey: isSlideEnd(placedNote) ? null : soundingKey,
          struck: struck()[0]!,
        });

      // The whammy bar moves the whole track: it comes once, with the first note.
      const whammy =
        placedNote === chord[0] ? { before: line[index - 1]?.beat.whammy, own: beat.whammy } : {};
      const heard = { start, end: ends.own, tempoAt };
      for (const move of pitchMoves(placedNote, whammy, heard))
        drawCurve({ ...move, lane }, placedNote, strikes, bar);
    }
  });
}

function addTo(bar: OpenBar, strike: NotatedNote): PlacedStrike {
  bar.notes.push(strike);
  return { strike, bar, noteIndex: bar.notes.length - 1 };
}

/** New notes are played without the whammy bar that those before them have left pressed. */
const whammyLetGo = (tick: number): PitchCurve => ({
  isWhammy: true,
  points: [{ tick, wheel: WHEEL_CENTRE }],
  lane: "",
  noteIndex: null,
});

const isUpstroke = ({ strum, pickStroke }: PlacedBeat["beat"]): boolean =>
  (strum?.direction ?? pickStroke ?? "down").toLowerCase().endsWith("up");

/**
 * Draws how a note moves what sounds: its own strikes, or those of the note that sounds on into it. Each of several has a
 * curve of its own, which goes on from where the finger has brought the string by then.
 */
function drawCurve(
  curve: Omit<PitchCurve, "noteIndex">,
  moved: PlacedNote,
  strikes: readonly PlacedStrike[],
  bar: OpenBar,
): void {
  if (curve.isWhammy || strikes.length < 2) {
    const last = strikes.findLast((strike) => strike.bar === bar);
    bar.curves.push({ ...curve, noteIndex: last?.noteIndex ?? null });
    return;
  }
  const { startTick, playTicks } = moved.placed;
  const movedEnd = tiedMoveEnd(moved) ?? startTick + playTicks;
  const points = curve.points.toSorted((a, b) => a.tick - b.tick);
  const first = leadingCount(strikes, ({ strike }) => strike.start + strike.length <= startTick);
  const count = leadingCount(strikes, ({ strike }) => strike.start < movedEnd);
  strikes.slice(first, count).forEach(({ strike: { start, length }, bar: strikeBar, noteIndex }, index) => {
    const from = Math.max(start, points[0]!.tick);
    const begin = leadingCount(points, ({ tick }) => tick <= from);
    const end =
      first + index < count - 1 ? leadingCount(points, ({ tick }) => tick < start + length) : undefined;
    const atStart = { tick: from, wheel: points[begin - 1]!.wheel };
    strikeBar.curves.push({ ...curve, noteIndex, points: [atStart, ...points.slice(begin, end)] });
  });
}

interface Struck extends Pick<NotatedNote, "lane" | "start" | "key"> {
  /** A place in `DYNAMICS`: a hairpin changes it while the note is struck again and again. */
  readonly levelAt: (tick: number) => number;
  /** The key signature's. */
  readonly accidentals: number;
  readonly bpm: number;
}

/** A struck note as the strikes that it is played as: mostly one. */
function struckNotes(
  track: TrackModel,
  { note, placed, isHammerTarget, isRepeating, isPitchControlled }: PlacedNote,
  { tied, ringing }: SoundingEnds,
  { lane, start, key, levelAt, accidentals, bpm }: Struck,
): readonly NotatedNote[] {
  const { beat, address, playTicks } = placed;
  const { string, fret } = note;
  // The plectrum begins a trill, and the left hand goes on.
  const isHammered = (index: number) => isHammerTarget || (index > 0 && isRepeating && !!note.trill);
  const velocityAt = (tick: number, index: number) => noteVelocity(levelAt(tick), note, isHammered(index));
  const once = { start, length: ringing - start, key, velocity: velocityAt(start, 0) };
  const isReplaced = hasReplacingEffect(beat, note);
  const strikes: readonly Strike[] = isReplaced
    ? expandedStrikes({
        ...once,
        beat,
        note,
        playTicks,
        repeatEnd: tied,
        trillKey: trillKeyOf(track, note),
        neighbours: neighboursOf(track, note, accidentals, key),
      })
    : [once];
  const source = string === undefined ? { address } : { address, string, fret };
  const written = articulationOf(beat, note, track.autoLetRing === true);
  // The notes of an ornament lead to its last one without a break.
  const isStopped = (index: number) => isReplaced && (!note.ornament || index === strikes.length - 1);
  return strikes.map((strike, index) => ({
    start: strike.start,
    length: Math.max(1, isStopped(index) ? soundingTicks(note, strike.length, bpm) : strike.length),
    key: strike.key,
    velocity: index > 0 && !note.ornament ? velocityAt(strike.start, index) : strike.velocity,
    lane,
    source,
    // The finger that lands strikes the string, and no plectrum is heard.
    articulation: isHammered(index) ? { ...written, tap: true as const } : written,
    isPitchControlled,
    centresWheel: index === 0 && !note.bend,
  }));
}

/** A drum has no neighbours and is struck again. */
function neighboursOf(track: TrackModel, note: NoteModel, accidentals: number, key: number): Neighbours {
  const written = writtenPitch(note, track);
  if (written === null) return { upper: key, lower: key };
  const stepTo = (direction: 1 | -1) =>
    neighbourInKey(accidentals, written, direction, note.accidental) - written;
  return { upper: key + stepTo(1), lower: key + stepTo(-1) };
}

const DEAD_SLAP_TICKS = 60;

/** A slap on the muted strings: all of them at once, whatever notes the beat holds. */
function deadSlap(
  track: TrackModel,
  { beat, address, startTick }: PlacedBeat,
  level: number,
): readonly NotatedNote[] {
  const articulation = { ...articulationOf(beat, undefined, false), dead: true as const };
  const velocity = noteVelocity(level, {}, false);
  return (track.tuning ?? []).map((key) => ({
    start: startTick,
    length: DEAD_SLAP_TICKS,
    key,
    velocity,
    lane: `${address.voiceIndex}:slap${key}`,
    source: { address },
    articulation,
    isPitchControlled: false,
    centresWheel: false,
  }));
}

/** The ticks at which a note would stop sounding. */
interface SoundingEnds {
  /** With its own beat. */
  readonly own: number;
  /** With the last note that it is tied or slid to. */
  readonly tied: number;
  /** When it may also ring on. */
  readonly ringing: number;
}

const DEAD_NOTE_MS = 30;
const PALM_MUTE_MS = 80;

/** Says how long the notes of one line sound; `notes` are those of each beat. One that is struck late is damped late. */
function createSoundingEnds(
  line: readonly PlacedBeat[],
  notes: readonly (readonly PlacedNote[])[],
  tempoAt: TempoAt,
  autoLetRing: boolean,
): (index: number, note: PlacedNote, delay: number) => SoundingEnds {
  const tiedEnds = new Map<PlacedNote, number>();
  // From the last one back, so that each finds the end of the next.
  for (const note of notes.flat().reverse()) {
    const soundsOn = !isDamped(note) && note.next?.origin;
    tiedEnds.set(note, soundsOn ? tiedEnds.get(note.next!)! : ownEnd(note, tempoAt));
  }
  return (index, note, delay) => {
    const later = isDamped(note) ? delay : 0;
    const tied = Math.max(note.placed.startTick, tiedEnds.get(note)!) + later;
    const rings = !isDamped(note) && (autoLetRing || note.note.isLetRing);
    const ringing = rings ? Math.max(tied, ringEnd(line, index, note)) : tied;
    return { own: ownEnd(note, tempoAt) + later, tied, ringing };
  };
}

function ownEnd(placedNote: PlacedNote, tempoAt: TempoAt): number {
  const { startTick, playTicks } = placedNote.placed;
  if (!isDamped(placedNote)) return startTick + playTicks;
  return startTick + soundingTicks(placedNote.note, playTicks, tempoAt(startTick));
}

/** How long a strike sounds for which there are so many ticks. */
function soundingTicks({ isDead, isPalmMute, isStaccato }: NoteModel, ticks: number, bpm: number): number {
  if (isDead || isPalmMute)
    return Math.min(ticks, Math.round((isDead ? DEAD_NOTE_MS : PALM_MUTE_MS) * ticksPerMs(bpm)));
  return isStaccato ? Math.floor(ticks / 2) : ticks;
}

/** A note rings until a rest, a slap on all strings or the next note on its own, but no longer than a whole bar. */
function ringEnd(line: readonly PlacedBeat[], index: number, { note, placed }: PlacedNote): number {
  const longest = placed.startTick + placed.wholeBarTicks;
  let end = placed.startTick + placed.playTicks;
  for (let later = index + 1; later < line.length && end < longest; later += 1) {
    const { beat, startTick, playTicks } = line[later]!;
    const isStopped = note.string !== undefined && beat.notes.some(({ string }) => string === note.string);
    if (beat.isRest || beat.deadSlapped || isStopped) break;
    end = Math.min(startTick + playTicks, longest);
  }
  return end;
}
