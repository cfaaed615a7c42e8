import {
  type BarModel,
  type BeatModel,
  type GraceNoteModel,
  graceStepsOf,
  isPercussionNote,
  isPitchedNote,
  isStringNote,
  midiNumberOf,
  type NoteModel,
  noteIdentityKey,
  remember,
  type TrackModel,
} from "@quavrelle/model";
import { openPitch } from "../import/notes.ts";
import { attributeValue, childElement, setAttribute } from "../xml/edit.ts";
import type { XmlElement } from "../xml/parse.ts";
import { beatPlaces, partAt, type Row, type ScoreDraft } from "./draft.ts";
import { withChild, withChildAt, withPropertyFlag } from "./fields.ts";
import { align, noteKey } from "./matching.ts";
import { stringIn, type WrittenStaff, withString } from "./writers/notes.ts";

/**
 * Ties and hammer-ons stand at both of their notes. This writes what the notes say of each other, on the staff at
 * the index among the bars of each master bar, and only where something came, went or changed between the two.
 * `before` has for each bar that changed what it was.
 */
export function writeLinks(
  draft: ScoreDraft,
  staffIndex: number,
  { track, ...tuning }: Pick<WrittenStaff, "track" | "tuning" | "capo">,
  before: ReadonlyMap<number, BarModel>,
): void {
  const voiceCount = Math.max(...track.bars.map(({ voices }) => voices.length));
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    const latest = new Map<string, Place>();
    const latestMain = new Map<string, Place>();
    const strings = new HeldStrings(draft, tuning);
    let lastChange = -1;
    for (const { change: changed, places } of chordsOf(
      draft.masterBars,
      staffIndex,
      track,
      before,
      voiceIndex,
    )) {
      lastChange = Math.max(lastChange, changed);
      const linked = places.map((place) => {
        const { note } = place;
        const key = keyOf(place);
        const previous = latest.get(key);
        // A grace note that sounds something else comes between two tied notes.
        const isParted = previous?.isGrace && isTied(note) && noteKey(previous.note) !== noteKey(note);
        return { place, previous, held: isParted ? latestMain.get(key) : previous };
      });
      for (const { place, previous, held } of linked) {
        const isChanged = (from?: Place): boolean =>
          Math.max(lastChange, strings.lastMove) >= (from?.at ?? VOICE_START);
        const needsString = held !== undefined && isTied(place.note) && isChanged(held);
        const canTie = !needsString || strings.hold(place, held, places);
        // The file would tie it to another note that it finds on the string.
        if (!held && isTied(place.note))
          change(draft, place, (note) => withTie(note, { destination: false }));
        for (const from of new Set([previous, held])) {
          if (from && isChanged(from)) link(draft, from, place, canTie && from === held);
        }
        if (isStringNote(place.note as NoteModel) && isChanged(previous)) {
          const isHammered = previous?.note.hammerPullToNext === true;
          change(draft, place, (note) => withPropertyFlag(note, "HopoDestination", isHammered));
        }
      }
      for (const place of places) {
        latest.set(keyOf(place), place);
        if (!place.isGrace) latestMain.set(keyOf(place), place);
      }
      strings.play(places);
    }
    for (const last of latest.values()) {
      if (lastChange >= last.at) link(draft, last, null, false);
    }
  }
}

/** A note in the file, by its way down from the master bar. */
interface Place {
  readonly barIndex: number;
  readonly path: readonly number[];
  readonly note: NoteModel | GraceNoteModel;
  readonly isGrace: boolean;
  /** Where its chord comes among those of the voice. */
  readonly at: number;
}

/** Notes that are struck together. */
interface Chord {
  readonly places: readonly Place[];
  /** Where the voice changed here, as chords are counted; halfway between two when some between them went. */
  readonly change: number;
}

const keyOf = ({ note, path }: Place): string =>
  isPercussionNote(note) ? String(path.at(-1)) : noteIdentityKey(note);

const isTied = (note: NoteModel | GraceNoteModel): boolean =>
  "tiedToPrevious" in note && note.tiedToPrevious === true;

/** The chords of a voice, one after the other, and an empty one at the end of each bar. */
function* chordsOf(
  masterBars: readonly Row[],
  staffIndex: number,
  track: TrackModel,
  before: ReadonlyMap<number, BarModel>,
  voiceIndex: number,
): Generator<Chord> {
  let at = 0;
  for (const [barIndex, bar] of track.bars.entries()) {
    const beats = bar.voices[voiceIndex]?.beats ?? [];
    const old = before.get(barIndex);
    const changes = old ? changesIn(beats, old.voices[voiceIndex]?.beats ?? []) : [];
    const voice = beats.length > 0 ? partAt(masterBars[barIndex]!, [staffIndex, voiceIndex]) : null;
    const places = beatPlaces(voice);
    for (const [index, { grace, notes }] of beats.entries()) {
      const change = changes[index] ?? NO_CHANGE;
      const first = at;
      const { graces, main } = places[index] ?? {};
      const steps = [
        ...graceStepsOf(grace).map((step, graceIndex) => [graces?.[graceIndex], step] as const),
        [main, notes] as const,
      ];
      for (const [row, step] of steps) {
        const rows = (row !== undefined && voice!.parts[row]?.parts) || [];
        const chord = step.flatMap((note: NoteModel | GraceNoteModel, noteIndex): readonly Place[] =>
          rows[noteIndex]
            ? [{ barIndex, note, path: [staffIndex, voiceIndex, row!, noteIndex], isGrace: row !== main, at }]
            : [],
        );
        // A beat whose notes changed may have done so in each step of its grace notes.
        yield { places: chord, change: change === 0 ? at : first + change };
        at += 1;
      }
    }
    yield { places: [], change: at + (changes[beats.length] ?? NO_CHANGE) };
  }
}

const NO_CHANGE = Number.NEGATIVE_INFINITY;

/** Where the voice changed when notes went that stood before its first one. */
const VOICE_START = -0.5;

/**
 * Where a bar's voice changed, for each of its beats and for its end, as seen from there: 0 for a beat whose own notes
 * changed, and half a step back where some went that stood before it.
 */
function changesIn(beats: readonly BeatModel[], old: readonly BeatModel[]): readonly number[] {
  let next = 0;
  const changes = align(beats.map(linksKey), old.map(linksKey)).map((source, index) => {
    if (source === undefined) return 0;
    const hasGap = source > next;
    next = source + 1;
    if (linksKey(old[source]!) !== linksKey(beats[index]!)) return 0;
    return hasGap ? -0.5 : NO_CHANGE;
  });
  return [...changes, next < old.length ? -0.5 : NO_CHANGE];
}

/** What the links of a beat depend on. */
const linksKey = remember(({ grace, notes }: BeatModel): string =>
  [...graceStepsOf(grace), notes]
    .map((step: readonly (NoteModel | GraceNoteModel)[]) =>
      step.map((note) => `${noteKey(note)}${isTied(note)}${note.hammerPullToNext === true}`).join(),
    )
    .join("/"),
);

/** Changes a note, unless it stands in a bar that is also played elsewhere. */
function change(
  draft: ScoreDraft,
  { barIndex, path }: Place,
  update: (note: XmlElement) => XmlElement,
): void {
  const masterBar = draft.masterBars[barIndex]!;
  if (!draft.isShared(partAt(masterBar, [path[0]!]))) draft.change(masterBar, path, update);
}

/** Either note may have led to another one before, or come from it. */
function link(draft: ScoreDraft, from: Place, to: Place | null, isHeld: boolean): void {
  const isTie = isHeld && to !== null && isTied(to.note);
  const isHammered = from.note.hammerPullToNext === true;
  // A hammer-on that leads nowhere isn't in the song, and stays as it is until a note comes for it.
  const isRead = to !== null && isStringNote(from.note as NoteModel) && isInReach(from, to);
  change(draft, from, (note) => {
    const tied = withTie(note, { origin: isTie });
    return isRead ? withPropertyFlag(tied, "HopoOrigin", isHammered) : tied;
  });
  if (to) change(draft, to, (note) => withTie(note, { destination: isTie }));
}

/** Hammer-ons reach the later beats of their bar, and the first of the next. */
const isInReach = (from: Place, to: Place): boolean =>
  to.barIndex === from.barIndex || (to.barIndex === from.barIndex + 1 && to.path[2] === 0);

/** Whether a note goes on with an earlier one, and whether a later one goes on with it. */
interface Tie {
  readonly origin: boolean;
  readonly destination: boolean;
}

/** Sets one side of a note's tie or both. */
export function withTie(note: XmlElement, sides: Partial<Tie>): XmlElement {
  const present = childElement(note, "Tie");
  const isSet = (side: keyof Tie): boolean =>
    sides[side] ?? (present && attributeValue(present, side))?.toLowerCase() === "true";
  const [origin, destination] = [isSet("origin"), isSet("destination")];
  if (!origin && !destination) return withChild(note, "Tie", null);
  return withChildAt(note, "Tie", (tie) =>
    setAttribute(setAttribute(tie, "origin", String(origin)), "destination", String(destination)),
  );
}

/**
 * The made-up strings of a keyboard's voice. A tied note sounds whatever was played last on its string, so it has to
 * lie on the string of the note that it goes on from.
 */
class HeldStrings {
  readonly #draft: ScoreDraft;
  readonly #tuning: Pick<WrittenStaff, "tuning" | "capo">;
  /** What was played last on each string. */
  readonly #pitches = new Map<number, number>();
  /** The last chord of which a note went to another string. */
  lastMove = -1;

  constructor(draft: ScoreDraft, tuning: Pick<WrittenStaff, "tuning" | "capo">) {
    this.#draft = draft;
    this.#tuning = tuning;
  }

  /**
   * Puts a note of a chord on the string of an earlier one, and gives its own to the note that lay there. False when
   * the string played something else in between.
   */
  hold(place: Place, from: Place, chord: readonly Place[]): boolean {
    if (!isPitchedNote(place.note as NoteModel)) return true;
    const [own, wanted] = [this.#stringOf(place), this.#stringOf(from)];
    if (wanted >= 0 && this.#pitches.get(wanted) !== midiNumberOf(place.note)) return false;
    if (own === wanted) return true;
    const bar = partAt(this.#draft.masterBars[place.barIndex]!, place.path.slice(0, 1));
    if (own < 0 || wanted < 0 || this.#draft.isShared(bar)) return false;
    const other = chord.find((note) => this.#stringOf(note) === wanted);
    this.#move(place, wanted);
    if (other) this.#move(other, own);
    return true;
  }

  /** A chord was played. A grace note passes without ending what its string holds. */
  play(chord: readonly Place[]): void {
    for (const place of chord) {
      const string = this.#stringOf(place);
      if (!place.isGrace || !this.#pitches.has(string)) this.#pitches.set(string, midiNumberOf(place.note));
    }
  }

  #stringOf({ barIndex, path }: Place): number {
    return stringIn(partAt(this.#draft.masterBars[barIndex]!, path).element);
  }

  #move({ at, barIndex, note, path }: Place, string: number): void {
    const fret = midiNumberOf(note) - openPitch(this.#tuning, string);
    this.#draft.change(this.#draft.masterBars[barIndex]!, path, (row) => withString(row, string, fret));
    this.lastMove = at;
  }
}
