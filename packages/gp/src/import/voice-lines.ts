import type { Whammy } from "@quavrelle/model";
import type { ResolvedBeat, ResolvedStaff } from "../gpif/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { type ParsedBeatEffects, parseBeatEffects } from "./beat-effects.ts";
import { type ParsedNote, parseNote } from "./note-record.ts";

/** A note on its way into the song, with what it has to do with other notes. */
export interface NoteEntry {
  parsed: ParsedNote;
  isTied: boolean;
  /** The note that it is tied to was bent. */
  continuesBend: boolean;
  isHammered: boolean;
}

/** A beat on its way into the song. */
export interface BeatEntry {
  readonly rhythm: XmlElement | null;
  readonly effects: ParsedBeatEffects;
  readonly notes: readonly NoteEntry[];
  whammy: Whammy | undefined;
  lyrics: readonly string[] | undefined;
}

/** The beats of one voice in every bar of a staff; none where the bar lacks the voice. */
export type VoiceLine = readonly (readonly BeatEntry[])[];

/** The lines of all voices that the staff has anywhere. */
export function voiceLinesOf({ bars }: ResolvedStaff): readonly VoiceLine[] {
  const voiceCount = Math.max(...bars.map(({ voices }) => voices.length));
  return Array.from({ length: voiceCount }, (_, voiceIndex) =>
    bars.map(({ voices }) => (voices[voiceIndex]?.beats ?? []).map(toEntry)),
  );
}

function toEntry({ element, notes, rhythm }: ResolvedBeat): BeatEntry {
  const effects = parseBeatEffects(element);
  return {
    rhythm,
    effects,
    notes: notes.map((note) => {
      const parsed = parseNote(note);
      return { parsed, isTied: parsed.isTieDestination, continuesBend: false, isHammered: false };
    }),
    whammy: undefined,
    lyrics: effects.lyrics,
  };
}
