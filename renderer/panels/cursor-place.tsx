/*
 * Tells where the cursor is, once as visible text and once for screen readers along with the
 * duration and the notes of the beat. Focus, track and beat come from the score store, and two
 * helpers turn them into translated text. The visible copy is hidden from screen readers so that
 * the place isn't read twice.
 */
import type { Translator } from "@quavrelle/i18n";
import {
  type CursorPosition,
  drumLabel,
  getBeat,
  isPercussionNote,
  isStringNote,
  isStringsTrack,
  midiNoteName,
  midiNumberOf,
  type NoteModel,
  resolveDrumLabel,
  type TrackModel,
} from "@quavrelle/model";
import { useStore } from "zustand";
import { scoreStore } from "../editing/index.ts";
import { durationName, useT } from "../i18n/index.ts";

/** Where the cursor stands. Screen readers also hear what is written there, whenever it changes. */
export function CursorPlace() {
  const translator = useT();
  const { t } = translator;
  // The next two selectors close over this focus, so all three describe the same place.
  const focus = useStore(scoreStore, (state) => state.selection.focus);
  const track = useStore(scoreStore, (state) => state.model.tracks[focus.trackIndex]);
  const beat = useStore(scoreStore, (state) => getBeat(state.model, focus));
  const place = placeText(translator, track, focus);
  // Stays undefined where there is no beat, and then only the place is announced. A rest is named
  // as such without looking at its notes.
  const content = beat && [
    durationName(translator, beat.duration, beat.dots ?? 0),
    ...(beat.isRest ? [t("key.rest")] : beat.notes.map((note) => noteText(translator, track, note))),
  ];
  return (
    <>
      <span className="place num" title={place} aria-hidden="true">
        {place}
      </span>
      <output className="visually-hidden" aria-live="polite">
        {[place, ...(content ?? [])].join(". ")}
      </output>
    </>
  );
}

/**
 * Indices count from zero and are shown from one, while the string number goes in as it is. The
 * voice is added only from the second on: voiceIndex 1 reads as voice 2.
 */
function placeText({ t }: Translator, track: TrackModel | undefined, focus: CursorPosition): string {
  const place = {
    track: focus.trackIndex + 1,
    name: track?.name ?? "",
    bar: focus.barIndex + 1,
    beat: focus.beatIndex + 1,
  };
  const text =
    track && isStringsTrack(track)
      ? t("panel.status.positionString", { ...place, string: focus.string })
      : t("panel.status.position", place);
  return focus.voiceIndex > 0
    ? `${text} ${t("panel.status.voiceSuffix", { voice: focus.voiceIndex + 1 })}`
    : text;
}

/**
 * The order of the checks matters: what is neither on a string nor percussion has a pitch to name.
 * A percussion note whose articulation the track doesn't list gives an empty text.
 */
function noteText({ t }: Translator, track: TrackModel | undefined, note: NoteModel): string {
  if (isStringNote(note)) return t("inspector.grace.noteString", { string: note.string, fret: note.fret });
  if (!isPercussionNote(note)) return midiNoteName(midiNumberOf(note));
  const drum = track?.percussionArticulations?.[note.articulation];
  return drum ? resolveDrumLabel(drumLabel(drum), drum.outputMidiNumber, t) : "";
}
