import {
  type Barre,
  type BeatAddress,
  type BeatModel,
  beatsInRange,
  type CommandResult,
  type CursorPosition,
  clampIndex,
  clampPosition,
  collapseTo,
  compact,
  copyOf,
  createRestBeat,
  type Dots,
  DYNAMICS,
  type Dynamics,
  dynamicsAt,
  dynamicsOfNewNote,
  type EditCommand,
  type EditState,
  findDiagram,
  getBeat,
  isCollapsed,
  isIntegerInRange,
  isPlainRest,
  isSameChordName,
  isSameValue,
  isWhammyCurve,
  MAX_FRET,
  NOTE_VALUES,
  type NoteValue,
  nextBeat,
  normalizeRange,
  PLAYING_FIELDS,
  type Selection,
  type SongModel,
  type Strum,
  selectionAfter,
  toMainBeat,
  updateBar,
  updateBeat,
  voiceAt,
  type Whammy,
  withField,
} from "@quavrelle/model";
import { atMoment } from "./moments.ts";
import { closePickup } from "./pickup-parts.ts";
import { areEven, endsWithinBeat, isTupletOpen } from "./rests.ts";
import {
  asDeed,
  asSetting,
  type CurveTarget,
  changeFocusedBeat,
  copyOfCurve,
  curveTarget,
  type EditLabel,
  editResult,
  forEachBeatInRange,
  mereDeed,
  setOnBeats,
  spliceBeats,
  toggleOnBeats,
} from "./steps.ts";

/*
 * Beats come, go and change their length.
 */

/**
 * A rest before the beat under the cursor, which then stands on it; before a selection, which stays with its beats. As
 * long as that beat if not told, with its dots, and in its tuplet, unless a whole one begins there.
 */
export const insertBeat = (duration?: NoteValue): EditCommand =>
  atMoment(({ model, selection }) => {
    const { startBarIndex: barIndex, startBeatIndex: beatIndex } = normalizeRange(selection);
    const place = { ...selection.focus, barIndex, beatIndex };
    const opposite = { at: collapseTo(place), does: "deleteBeat" };
    const before = { model, selection, label: "command.insertRest", opposite } as const;
    const { beats = [] } = voiceAt(model, place) ?? {};
    const result = spliceBeats(before, place, 0, [restBeside(beats, beatIndex, beatIndex, duration)]);
    if (result === before) return null;
    const isCursor = isCollapsed(selection);
    return { ...result, selection: isCursor ? selection : selectionAfter([result.change!], selection) };
  }, true);

/** The same behind the selected beats, and the cursor goes there. In a voice without beats there is none to be behind. */
export const insertBeatAfter =
  (duration?: NoteValue): EditCommand =>
  (state) => {
    const { model, selection } = state;
    const { endBarIndex: barIndex, endBeatIndex } = normalizeRange(selection);
    const neighbour = { ...toMainBeat(selection.focus), barIndex, beatIndex: endBeatIndex };
    const { beats = [] } = voiceAt(model, neighbour) ?? {};
    if (beats.length === 0) {
      const begun = insertBeat(duration)(state);
      return begun && { ...begun, label: "command.insertBeat" };
    }
    const place = { ...neighbour, beatIndex: Math.min(endBeatIndex + 1, beats.length) };
    const cursor = collapseTo(place);
    const opposite = { at: cursor, does: "deleteBeat" };
    const before = { model, selection: cursor, label: "command.insertBeat", opposite } as const;
    const rest = restBeside(beats, endBeatIndex, place.beatIndex, duration);
    const result = spliceBeats(before, place, 0, [rest]);
    return result === before ? null : result;
  };

/** A rest like that beat, for a place next to it: plain between whole tuplets, and before and behind them. */
function restBeside(
  beats: readonly BeatModel[],
  beatIndex: number,
  place: number,
  duration?: NoteValue,
): BeatModel {
  const rest = restLike(beats[beatIndex], duration);
  const isOther = ({ tuplet }: BeatModel) => !isSameValue(tuplet, rest.tuplet);
  const start = 1 + beats.slice(0, beatIndex).findLastIndex(isOther);
  const end = beats.findIndex((beat, index) => index > beatIndex && isOther(beat));
  const parts = [beats.slice(start, place), beats.slice(place, end < 0 ? beats.length : end)];
  return parts.every(areWholeTuplets) ? withField(rest, "tuplet", null) : rest;
}

/** Equal notes are whole by themselves, wherever they end. */
const areWholeTuplets = (beats: readonly BeatModel[]): boolean =>
  !endsWithinBeat(beats) || (!isTupletOpen(beats) && areEven(beats));

/** A rest of that length, or as long as the beat, dots and tuplet included. */
function restLike(beat: BeatModel | null | undefined, duration?: NoteValue): BeatModel {
  if (duration || !beat) return createRestBeat(duration ?? "quarter");
  const { dots, tuplet } = beat;
  return compact<BeatModel>({ ...createRestBeat(beat.duration), dots, tuplet: tuplet && { ...tuplet } });
}

/**
 * Removes the selected beats and moves the cursor to the one before, from a mere rest to another one beside it. A voice that
 * would lose all its beats keeps a rest as long as the first of them; with that, a further voice goes.
 */
export const deleteBeat = (): EditCommand => (state) => {
  const { model, selection } = state;
  const { startBarIndex, startBeatIndex, endBarIndex, endBeatIndex } = normalizeRange(selection);
  const gone: BeatAddress[] = [];
  let result: CommandResult = { model, selection, label: "command.deleteBeat" };
  for (let barIndex = startBarIndex; barIndex <= endBarIndex; barIndex += 1) {
    const voice = { ...selection.focus, barIndex };
    const beats = voiceAt(model, voice)?.beats ?? [];
    const first = barIndex === startBarIndex ? startBeatIndex : 0;
    const end = barIndex === endBarIndex ? Math.min(endBeatIndex + 1, beats.length) : beats.length;
    const isWhole = first === 0 && end === beats.length;
    if (first >= end || (isWhole && end === 1 && beats[0]!.isRest)) continue;
    const kept = isWhole ? [restLike(beats[0])] : [];
    gone.push({ ...voice, beatIndex: first });
    result = spliceBeats(result, gone.at(-1)!, end - first, kept);
  }
  if (result.model === model)
    return deleteSilentVoice(state) ?? mereDeed(state, "command.deleteBeat", "deleteBeat");
  const place = { ...toMainBeat(selection.focus), barIndex: startBarIndex, beatIndex: startBeatIndex };
  const cursorAt = (song: SongModel, beat: CursorPosition) => collapseTo(clampPosition(song, beat));
  const deleted: CommandResult = {
    ...result,
    selection: cursorAt(result.model, beatBefore(place)),
    deed: { at: selection, does: "deleteBeat" },
  };
  const closed = gone.reduce((kept, place) => closePickup(model, kept, place), deleted);
  const isMereRest = isCollapsed(selection) && getBeat(model, place)?.isRest;
  return isMereRest
    ? { ...closed, selection: cursorAt(closed.model, besideGoneRest(closed.model, place)) }
    : closed;
};

/**
 * To the rests beside it first, and to a note before it last: whoever goes on deleting means rests. Never past a bar in which
 * the voice is silent.
 */
function besideGoneRest(song: SongModel, place: CursorPosition): CursorPosition {
  const before = beatBefore(place);
  const rest = [place, before].find((beat) => getBeat(song, beat)?.isRest);
  const next = nextBeat(song, before);
  return rest ?? (next && next.barIndex <= place.barIndex + 1 ? next : before);
}

const beatBefore = (place: CursorPosition): CursorPosition => ({ ...place, beatIndex: place.beatIndex - 1 });

/** Takes away a voice that is silent in its bar, unless it is the main one. The cursor stays in it. */
export function deleteSilentVoice({ model, selection }: EditState): CommandResult | null {
  const voice = { ...toMainBeat(selection.focus), beatIndex: 0 };
  const beats = voiceAt(model, voice)?.beats ?? [];
  const isSilent = beats.length === 1 ? beats[0]!.isRest : beats.length > 0 && beats.every(isPlainRest);
  if (voice.voiceIndex === 0 || !isSilent) return null;
  const emptied = spliceBeats({ model, selection, label: "command.deleteBeat" }, voice, beats.length, []);
  const changed = updateBar(emptied.model, voice, ({ voices, ...bar }) => {
    const last = voices.findLastIndex((other) => other.beats.length > 0);
    return { ...bar, voices: voices.slice(0, Math.max(last, 0) + 1) };
  });
  return { ...emptied, model: changed, selection: collapseTo(voice) };
}

/** An edit of how long beats are. Nothing happens to them while the cursor stands on a grace note, which has no length. */
export const ofLength =
  (command: EditCommand): EditCommand =>
  (state) =>
    state.selection.focus.isGrace && isCollapsed(state.selection) ? null : command(state);

/** Gives the selected beats another note value; dots and tuplets stay. */
export const setDuration = (value: NoteValue): EditCommand =>
  ofLength((state) => setOnBeats(state, "duration", value, "command.setDuration"));

/** Moves every selected beat one note value on; dots and tuplets stay. */
export const changeDuration = (direction: "longer" | "shorter"): EditCommand =>
  ofLength((state) => {
    const result = forEachBeatInRange(state, "command.setDuration", (beat) =>
      withField(beat, "duration", stepDuration(beat.duration, direction)),
    );
    return result
      ? asDeed(state, result, direction, direction === "longer" ? "shorter" : "longer")
      : mereDeed(state, "command.setDuration", direction);
  });

/** The next longer or shorter note value; the same at either end. */
export function stepDuration(value: NoteValue, direction: "longer" | "shorter"): NoteValue {
  const next = NOTE_VALUES.indexOf(value) + (direction === "longer" ? -1 : 1);
  return NOTE_VALUES[clampIndex(next, NOTE_VALUES.length)]!;
}

export const toggleDot = (): EditCommand =>
  ofLength((state) => toggleOnBeats(state, "dots", 1, "command.dot"));

export const toggleDoubleDot = (): EditCommand =>
  ofLength((state) => toggleOnBeats(state, "dots", 2, "command.doubleDot"));

/** Null makes plain beats of the selected ones. Numerators that are not in the table do nothing. */
export const setTuplet = (numerator: number | null): EditCommand =>
  ofLength((state) => {
    const denominator = numerator === null ? undefined : TUPLET_DENOMINATORS[numerator];
    if (numerator !== null && !denominator) return null;
    return forEachBeatInRange(state, "command.tuplet", (beat) =>
      withField(beat, "tuplet", numerator && denominator ? { numerator, denominator } : null),
    );
  });

/** Tuplets that can be written, by their numerator: 3 notes in the time of 2, and so on. */
export const TUPLET_DENOMINATORS: Readonly<Record<number, number>> = {
  3: 2,
  5: 4,
  6: 4,
  7: 4,
  9: 8,
  10: 8,
  11: 8,
  12: 8,
  13: 8,
};

/** Gives the notes under the cursor another length; what is not given stays. Not for rests and grace notes. */
export const setNoteBeatRhythm = ({
  duration,
  dots,
}: {
  readonly duration?: NoteValue;
  readonly dots?: Dots;
}): EditCommand =>
  ofLength((state) => {
    const label = duration === undefined ? "command.dot" : "command.setDuration";
    return getBeat(state.model, state.selection.focus)?.isRest
      ? null
      : changeFocusedLength(state, label, duration, dots);
  });

function changeFocusedLength(
  state: EditState,
  label: EditLabel,
  duration?: NoteValue,
  dots?: Dots,
): CommandResult | null {
  const result = changeFocusedBeat(state, label, (beat) => withLength(beat, duration, dots));
  const lengthIn = ({ model }: EditState) => {
    const beat = getBeat(model, state.selection.focus);
    return beat && [beat.duration, beat.dots ?? 0];
  };
  return result && asSetting(state, result, "length", lengthIn(result), [lengthIn(state)]);
}

/** Makes the beat under the cursor a rest. Does nothing on rests: typing a fret makes notes of them. */
export const toggleRest = (): EditCommand =>
  ofLength((state) => changeFocusedBeat(state, "command.toggleRest", asRest));

/** Gives the rest under the cursor another length. Notes become a rest first, of their own length. */
export const setRest = (duration: NoteValue, dots?: Dots): EditCommand =>
  ofLength((state) =>
    getBeat(state.model, state.selection.focus)?.isRest
      ? changeFocusedLength(state, "command.setDuration", duration, dots)
      : toggleRest()(state),
  );

/** The beat in another length; what is not given stays. */
export function withLength(beat: BeatModel, duration: NoteValue = beat.duration, dots?: Dots): BeatModel {
  const lengthened = withField(beat, "duration", duration);
  return dots === undefined ? lengthened : withField(lengthened, "dots", dots || null);
}

/** The beat without notes and what says how they are played; all else stays. The very same beat when it is a mere rest. */
export const asRest = (beat: BeatModel): BeatModel =>
  ([...PLAYING_FIELDS, "grace", "deadSlapped"] as const).reduce<BeatModel>(
    (rest, field) => withField(rest, field, null),
    beat.isRest ? beat : { ...beat, notes: [], isRest: true },
  );

/*
 * What is played or written at every selected beat. Null removes it, as does "f" for the dynamics: that is
 * how a song starts.
 */

const setBeatField =
  <Field extends keyof BeatModel>(field: Field, label: EditLabel) =>
  (value: NonNullable<BeatModel[Field]> | null): EditCommand =>
  (state) =>
    setOnBeats(state, field, value, label);

export const setPickStroke = setBeatField("pickStroke", "command.pickStroke");

export const setOttava = setBeatField("ottava", "command.ottava");

export const setFade = setBeatField("fade", "command.fade");

export const setCrescendo = setBeatField("crescendo", "command.crescendo");

export const setWah = setBeatField("wah", "command.wah");

export const setGolpe = setBeatField("golpe", "command.golpe");

export const setRasgueado = setBeatField("rasgueado", "command.rasgueado");

const toggleBeatFlag =
  (field: "slap" | "pop" | "tap" | "slashed", label: EditLabel) => (): EditCommand => (state) =>
    toggleOnBeats(state, field, true, label);

export const toggleSlap = toggleBeatFlag("slap", "command.slap");

export const togglePop = toggleBeatFlag("pop", "command.pop");

export const toggleTap = toggleBeatFlag("tap", "command.tap");

export const toggleSlashed = toggleBeatFlag("slashed", "command.slashed");

/** Levels tried one after the other on the same beats make one step of the history. */
export const setDynamics =
  (level: Dynamics): EditCommand =>
  (state) => {
    const coalesceKey = `dynamics:${JSON.stringify(normalizeRange(state.selection))}`;
    const were = beatsInRange(state.model, state.selection).map((address) => levelAt(state.model, address));
    return asSetting(
      state,
      changeDynamics(state, () => level, coalesceKey),
      "dynamics",
      level,
      were,
    );
  };

/** One level louder (1) or softer (−1), each beat from its own. */
export const cycleDynamics =
  (step: 1 | -1): EditCommand =>
  (state) => {
    const changed = (level: Dynamics) =>
      DYNAMICS[clampIndex(DYNAMICS.indexOf(level) + step, DYNAMICS.length)]!;
    return asDeed(state, changeDynamics(state, changed), { louder: step }, { louder: -step });
  };

/** A beat names *f* only where its voice would go with a softer or louder one. */
function changeDynamics(
  state: EditState,
  change: (level: Dynamics) => Dynamics,
  coalesceKey?: string,
): CommandResult | null {
  const addresses = beatsInRange(state.model, state.selection);
  const levels = new Map(
    addresses.map((address) => [getBeat(state.model, address)!, levelAt(state.model, address)]),
  );
  const result = forEachBeatInRange(state, "command.dynamics", (beat) => {
    const level = change(levels.get(beat)!);
    if (beat.isRest) return level === levels.get(beat) ? beat : withField(beat, "chosenDynamics", level);
    return beat.dynamics === level ? beat : withField(beat, "dynamics", level === "f" ? null : level);
  });
  const model = result?.model ?? state.model;
  const unheard = addresses.find((address) => {
    const beat = getBeat(state.model, address)!;
    return !beat.isRest && change(levels.get(beat)!) === "f" && dynamicsAt(model, address) !== "f";
  });
  const named = unheard ? updateBeat(model, unheard, (beat) => ({ ...beat, dynamics: "f" })) : model;
  return editResult(state, named, "command.dynamics", coalesceKey);
}

/** How loud the beat is written, also where an earlier one says so; at a rest how loud the next note there gets. */
export function levelAt(model: SongModel, address: BeatAddress): Dynamics {
  const beat = getBeat(model, address);
  return (beat?.isRest && dynamicsOfNewNote(model, address)) || dynamicsAt(model, address);
}

/** Does nothing when the cursor stands on no beat. */
export const setTremolo =
  (value: NoteValue | null): EditCommand =>
  (state) =>
    getBeat(state.model, state.selection.focus)
      ? setOnBeats(state, "tremoloPicking", value, "command.tremoloPicking")
      : null;

export const setStrum =
  (strum: Strum | null): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.strum", (beat) => withField(beat, "strum", strum && { ...strum }));

/** Another direction or speed for the strums of the selected beats; those without one get none. */
export const changeStrum =
  (change: Partial<Strum>): EditCommand =>
  (state) =>
    forEachBeatInRange(state, "command.strum", (beat) =>
      beat.strum ? withField(beat, "strum", { ...beat.strum, ...change }) : beat,
    );

/** Any shape but "half" is a full barre. */
export const setBarre =
  (barre: { readonly fret: number; readonly shape?: "half" | "full" } | null): EditCommand =>
  (state) => {
    if (barre && !isIntegerInRange(barre.fret, 0, MAX_FRET)) return null;
    return forEachBeatInRange(state, "command.barre", (beat) =>
      withField(beat, "barre", barre && barreOf(barre.fret, barre.shape)),
    );
  };

/** Another fret or shape for the barres of the selected beats; those without one get none. */
export const changeBarre =
  ({ fret, shape }: { readonly fret?: number; readonly shape?: "half" | "full" }): EditCommand =>
  (state) => {
    if (fret !== undefined && !isIntegerInRange(fret, 0, MAX_FRET)) return null;
    return forEachBeatInRange(state, "command.barre", (beat) =>
      beat.barre
        ? withField(beat, "barre", barreOf(fret ?? beat.barre.fret, shape ?? beat.barre.shape))
        : beat,
    );
  };

const barreOf = (fret: number, shape?: "half" | "full"): Barre =>
  shape === "half" ? { fret, shape } : { fret };

/** Moves the whammy bar at every selected beat but rests. Null leaves it alone at all of them. */
export const setWhammy =
  (whammy: Whammy | null): EditCommand =>
  (state) => {
    if (whammy && !isValidWhammy(whammy)) return null;
    return forEachBeatInRange(state, "command.whammy", (beat) =>
      whammy && beat.isRest ? beat : withField(beat, "whammy", whammy && copyOfCurve(whammy)),
    );
  };

/** A whammy that does nothing is none: it needs at least one point. */
const isValidWhammy = (whammy: Whammy): boolean => whammy.points.length > 0 && isWhammyCurve(whammy);

/** What the whammy bar editor edits: the selected beats but rests. */
export const whammyEditorTarget = (model: SongModel, selection: Selection): CurveTarget<Whammy> | null =>
  curveTarget(
    beatsInRange(model, selection)
      .map((address) => getBeat(model, address)!)
      .filter(({ notes }) => notes.length > 0)
      .map(({ whammy }) => whammy),
  );

/*
 * What is written at the beat under the cursor, whatever the selection covers. Blank texts remove it.
 */

export const setBeatText =
  (text: string): EditCommand =>
  (state) =>
    changeFocusedBeat(state, "command.beatText", (beat) => withField(beat, "text", text.trim() || null));

/** One syllable for each line of lyrics. */
export const setLyrics =
  (lines: readonly string[] | null): EditCommand =>
  (state) =>
    changeFocusedBeat(state, "command.lyrics", (beat) =>
      withField(beat, "lyrics", lines?.some((line) => line !== "") ? [...lines] : null),
    );

/**
 * Names the beat's chord. Its diagram stays under a name that says the same chord, or where it had none; another chord has
 * the diagram that the song knows for it. Without a name the whole chord goes.
 */
export const setChordName =
  (text: string): EditCommand =>
  (state) => {
    const name = text.trim();
    const { focus } = state.selection;
    const result = changeFocusedBeat(state, "command.chordName", (beat) => {
      if (!name) return withField(beat, "chord", null);
      const isSame = beat.chord && (beat.chord.name === "" || isSameChordName(beat.chord.name, name));
      const known = isSame ? beat.chord : findDiagram(state.model, focus.trackIndex, name);
      return withField(beat, "chord", { ...copyOf(known), name });
    });
    return asDeed(state, result, { chord: name }, { chord: getBeat(state.model, focus)?.chord?.name ?? "" });
  };
