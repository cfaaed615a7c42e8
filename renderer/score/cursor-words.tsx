import { bendValueText } from "@quavrelle/engrave";
import type { MessageKey, Translator } from "@quavrelle/i18n";
import {
  type BeatModel,
  type Bend,
  beatsInRange,
  type CursorPosition,
  drumLabel,
  type GraceNoteModel,
  getBeat,
  graceIndexOf,
  graceStepNotes,
  hasSystemBreak,
  isCollapsed,
  isSameList,
  isSameValue,
  isStringsTrack,
  midiNumberOf,
  type NoteModel,
  resolveDrumLabel,
  type Selection,
  type SongModel,
  systemBreakScope,
  type TrackModel,
  withTrueTies,
} from "@quavrelle/model";
import { memo, useEffect, useEffectEvent, useState } from "react";
import { useStore } from "zustand";
import { focusedElement } from "../controls/index.ts";
import {
  beatNumberAt,
  focusedFermata,
  levelAt,
  selectedBar,
  shownTracks,
  stringNoteAtCursor,
  trailingScore,
} from "../editing/index.ts";
import { pedalboardStore } from "../sound/index.ts";
import { durationName, noteName, playbackStore, uiSettingsStore, useT } from "../state/index.ts";
import { useHasFlats } from "./boards/note-entry.ts";

/** Of the element that describes the page of music to screen readers. */
export const CURSOR_WORDS_ID = "cursor-words";

/**
 * Tells screen readers where the cursor goes and what is written there: of its place only what has changed, so that an
 * edit is followed by the edited music alone. What is switched on or off is said here, too.
 */
export const CursorWords = memo(function CursorWords() {
  const translator = useT();
  const score = useStore(trailingScore);
  const { selection } = score;
  const song = withTrueTies(score.model);
  const track = song.tracks[selection.focus.trackIndex];
  const beat = getBeat(song, selection.focus);
  const hasFlats = useHasFlats();
  const speech = { translator, track, hasFlats };
  const place = placeWords(speech, song, selection);
  const details = detailWords(speech, song, selection.focus);
  const music = beat ? musicWords(speech, beat, selection.focus) : [];
  if (focusedFermata(score)) music.push(translator.t("command.fermata"));
  const switches = [...barSigns(speech, song, selection), ...useWindowSwitches(speech)];
  const [said, setSaid] = useState({ place, details, music, switches, words: music });
  const isSameBeat = isSameList(place, said.place) && isSameList(music, said.music);
  if (!isSameBeat || !isSameList(details, said.details) || !isSameValue(switches, said.switches)) {
    const moves = changedWords(place, said.place);
    const changes = changedWords(details, said.details);
    const switched = switchWords(speech, switches, said.switches);
    const string = details.at(-1)!;
    const note = stringNoteAtCursor(song, selection);
    const isOnNextString = isSameBeat && changes.includes(string);
    // Whoever writes there needs to know it, and no note tells it.
    if (moves.length > 0 && !note && !changes.includes(string)) changes.push(string);
    const words =
      isOnNextString && note
        ? [noteWords(speech, note)]
        : [...moves, ...switched, ...changes, ...(isSameBeat ? [] : music)];
    setSaid({ place, details, music, switches, words: words.filter(Boolean) });
  }
  const signs = switches.flatMap(({ name, isOn, place }) => (isOn && place !== undefined ? name : []));
  return (
    <>
      <Description>{[...place, ...signs, ...details, ...music].filter(Boolean).join(". ")}</Description>
      <output className="visually-hidden" aria-live="polite">
        {said.words.join(". ")}
      </output>
    </>
  );
});

/**
 * What is said when the score gets the focus. It stands while the score has it: what changes then is told already, and
 * would be said twice.
 */
function Description({ children: words }: { children: string }) {
  const [described, setDescribed] = useState(words);
  const describe = useEffectEvent(() => {
    const isSaid = document.activeElement?.getAttribute("aria-describedby") === CURSOR_WORDS_ID;
    if (!isSaid) setDescribed(words);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: for other words
  useEffect(() => describe(), [words]);
  useEffect(() => {
    const leave = () => describe();
    document.addEventListener("focusout", leave);
    return () => document.removeEventListener("focusout", leave);
  }, []);
  return (
    <span id={CURSOR_WORDS_ID} hidden>
      {described}
    </span>
  );
}

interface Speech {
  readonly translator: Translator;
  readonly track: TrackModel | undefined;
  readonly hasFlats: boolean;
}

const changedWords = (now: readonly string[], before: readonly string[]): string[] =>
  now.filter((word, index) => word && word !== before[index]);

/** What is on or off. */
interface Switch {
  readonly name: string;
  readonly isOn: boolean;
  /** What its button is called, where that has a name of its own. */
  readonly button?: string;
  /** Of a sign: where it stands, as any text. */
  readonly place?: string;
}

/**
 * "Metronome: on" for what was switched, unless its button has the focus and tells that itself; and "Repeat Start" in another
 * bar that has one.
 */
function switchWords(
  { translator: { t } }: Speech,
  now: readonly Switch[],
  before: readonly Switch[],
): readonly string[] {
  const focused = focusedElement()?.ariaLabel;
  return now.flatMap(({ name, isOn, button = name, place }, index) => {
    const was = before[index]!;
    if (place !== was.place) return isOn ? name : [];
    if (isOn === was.isOn || button === focused) return [];
    return `${name}: ${t(isOn ? "diff.value.on" : "diff.value.off")}`;
  });
}

/** Where the selected bars are repeated, and a system begins, as the commands for that mean it. */
function barSigns({ translator: { t } }: Speech, song: SongModel, selection: Selection): readonly Switch[] {
  const [first, last] = (["first", "last"] as const).map((which) => selectedBar(which, selection).barIndex);
  const { barIndex } = selection.focus;
  const scope = systemBreakScope(song, shownTracks());
  const breaksIn = scope.kind === "track" ? scope.trackIndex : "song";
  return [
    {
      name: t("inspector.bar.repeatStart"),
      isOn: song.masterBars[first!]?.repeatStart === true,
      place: `${first}`,
    },
    {
      name: t("command.repeatEnd"),
      isOn: song.masterBars[last!]?.repeatEnd !== undefined,
      place: `${last}`,
    },
    {
      name: t("command.toggleSystemBreak"),
      isOn: hasSystemBreak(song, scope, barIndex),
      place: `${breaksIn} ${barIndex}`,
    },
  ];
}

/** How the song is played, and the panels around it. */
function useWindowSwitches({ translator: { t } }: Speech): readonly Switch[] {
  const { isLoopEnabled, isMetronomeOn, isCountInOn } = useStore(playbackStore);
  const { isTrackPanelOpen, isInspectorOpen, isBottomPanelOpen } = useStore(uiSettingsStore);
  const isInputHeard = useStore(pedalboardStore, ({ liveTrack }) => liveTrack !== null);
  return [
    { name: t("panel.player.loop"), isOn: isLoopEnabled },
    { name: t("panel.player.metronome"), isOn: isMetronomeOn },
    { name: t("panel.player.countIn"), isOn: isCountInOn },
    { name: t("pedal.live.label"), isOn: isInputHeard, button: t("pedal.live.a11y") },
    { name: t("panel.left.a11y"), isOn: isTrackPanelOpen, button: t("app.toolbar.toggleLeftPanel") },
    { name: t("panel.bottom.a11y"), isOn: isBottomPanelOpen, button: t("app.toolbar.toggleBottomPanel") },
    { name: t("inspector.a11y"), isOn: isInspectorOpen, button: t("app.toolbar.toggleInspector") },
  ];
}

/** "Track 1 Guitar", "voice 1", "Bar 2", "Beat 3", and the number of selected beats; empty words for what it lacks. */
function placeWords({ translator, track }: Speech, song: SongModel, selection: Selection): readonly string[] {
  const { t } = translator;
  const { trackIndex, voiceIndex, barIndex } = selection.focus;
  return [
    `${t("validation.location.track", { index: trackIndex + 1 })} ${track?.name ?? ""}`.trim(),
    t("panel.status.voiceSuffix", { voice: voiceIndex + 1 }),
    t("inspector.sum.barN", { number: barIndex + 1 }),
    t("inspector.sum.beatN", { number: beatNumberAt(song, selection.focus) }),
    isCollapsed(selection) ? "" : t("inspector.sum.range", { count: beatsInRange(song, selection).length }),
  ];
}

/** "Dynamics mf" and "String 4" */
function detailWords(
  { translator, track }: Speech,
  song: SongModel,
  focus: CursorPosition,
): readonly string[] {
  const { t } = translator;
  return [
    `${t("command.dynamics")} ${levelAt(song, focus)}`,
    track && isStringsTrack(track) ? t("inspector.note.stringChip", { number: focus.string }) : "",
  ];
}

/** "Quarter Note", "String 2, fret 5, Vibrato", "Strum" */
function musicWords(speech: Speech, beat: BeatModel, focus: CursorPosition): string[] {
  const { t } = speech.translator;
  if (focus.isGrace && beat.grace)
    return [
      t("music.technique.grace"),
      ...graceStepNotes(beat.grace, graceIndexOf(focus)).map((note) => noteWords(speech, note)),
    ];
  return [
    durationName(speech.translator, beat.duration, beat.dots ?? 0),
    ...(beat.isRest ? [t("diff.field.isRest")] : beat.notes.map((note) => noteWords(speech, note))),
    ...BEAT_WORDS.filter(([field]) => beat[field] !== undefined).map(([, word]) => t(word)),
    ...[beat.chord?.name, beat.text, ...(beat.lyrics ?? [])].filter((text) => text !== undefined),
  ];
}

function noteWords({ translator, track, hasFlats }: Speech, note: NoteModel | GraceNoteModel): string {
  const { t } = translator;
  const pitch = () => {
    if (note.string !== undefined)
      return t("inspector.grace.noteString", { string: note.string, fret: note.fret });
    if (note.articulation === undefined) return noteName(midiNumberOf(note), hasFlats);
    const drum = track?.percussionArticulations?.[note.articulation];
    return drum ? resolveDrumLabel(drumLabel(drum), drum.outputMidiNumber, t) : "";
  };
  const bend = ({ points }: Bend) =>
    `${t("music.technique.bend")} ${bendValueText(Math.max(...points.map(({ quarterTones }) => quarterTones)))}`;
  return [pitch(), ...techniquesOf(note).map((key) => t(key)), ...(note.bend ? [bend(note.bend)] : [])].join(
    ", ",
  );
}

/** How the note is played, in the order of the tools above the score. */
function techniquesOf(note: Partial<NoteModel>): readonly MessageKey[] {
  const keys: readonly (MessageKey | undefined)[] = [
    note.tiedToPrevious && "music.technique.tie",
    note.hammerPullToNext && "music.technique.hammerPull",
    note.slide?.in && `music.slide.${note.slide.in}`,
    note.slide?.out && `music.slide.${note.slide.out}`,
    note.vibrato && `music.technique.${note.vibrato === "wide" ? "wideVibrato" : "vibrato"}`,
    note.isPalmMute && "music.technique.palmMute",
    note.isLetRing && "music.technique.letRing",
    note.isDead && "music.technique.dead",
    note.isGhost && "music.technique.ghost",
    note.accent && `music.technique.${ACCENT_WORDS[note.accent]}`,
    note.isStaccato && "music.technique.staccato",
    note.isTapping && "music.technique.tapping",
    note.harmonic && "music.technique.harmonic",
    note.ornament && `music.ornament.${note.ornament}`,
    note.trill && "music.technique.trill",
  ];
  return keys.filter((key) => key !== undefined);
}

const ACCENT_WORDS = { normal: "accent", heavy: "heavyAccent", tenuto: "tenuto" } as const;

/** What a whole beat may have. */
const BEAT_WORDS: readonly (readonly [keyof BeatModel, MessageKey])[] = [
  ["tuplet", "music.tuplet"],
  ["grace", "music.technique.grace"],
  ["strum", "command.strum"],
  ["pickStroke", "command.pickStroke"],
  ["tremoloPicking", "command.tremoloPicking"],
  ["slap", "command.slap"],
  ["pop", "command.pop"],
  ["tap", "command.tap"],
  ["whammy", "command.whammy"],
  ["fade", "command.fade"],
  ["crescendo", "command.crescendo"],
  ["wah", "command.wah"],
  ["golpe", "command.golpe"],
  ["rasgueado", "command.rasgueado"],
  ["barre", "command.barre"],
];
