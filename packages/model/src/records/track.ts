import type { BarModel } from "./bar.ts";
import type { Chord } from "./beat.ts";

/**
 * One staff of the song, its bars parallel to the song's master bars. A track with `staffOfPrevious`
 * is a further staff of the instrument above it.
 */
export interface TrackModel {
  readonly name: string;
  readonly shortName?: string;
  /** General MIDI program from 0; 0 on percussion tracks. */
  readonly midiProgram: number;
  /** Bank select MSB × 128 + LSB. Absent: 0. */
  readonly midiBank?: number;
  /** The open strings as MIDI numbers, lowest string first; never empty. Makes this a string track. */
  readonly tuning?: readonly number[];
  readonly tuningName?: string;
  readonly isPercussion?: true;
  /** The drum kit, on percussion tracks only. Their notes are indexes into this list. */
  readonly percussionArticulations?: readonly PercussionArticulation[];
  readonly staffOfPrevious?: true;
  /** "#" and six hex digits, but unchecked when it comes from a file: read it with `trackColorOf`. */
  readonly color?: string;
  /** Absent: 0. */
  readonly capo?: number;
  /** Every note rings on until the next one on its string. */
  readonly autoLetRing?: true;
  /** The notation is drawn this many semitones from the sounding pitch. Absent: 0. */
  readonly displayTransposition?: number;
  /** How many semitones lower it sounds. Absent: 0. */
  readonly transposition?: number;
  readonly showTablature?: false;
  readonly showStandardNotation?: false;
  readonly showSlash?: true;
  readonly showNumbered?: true;
  /** Absent: 5. */
  readonly standardNotationLineCount?: number;
  /** As on the song, for this track shown alone. */
  readonly defaultSystemsLayout?: number;
  readonly systemsLayout?: readonly number[];
  /** 0 to 16. Absent: `UNITY_VOLUME`. */
  readonly volume?: number;
  /** 0 (left) to 16 (right). Absent: `CENTRE_BALANCE`. */
  readonly balance?: number;
  readonly isMute?: true;
  readonly isSolo?: true;
  readonly isVisibleOnMultiTrack?: false;
  /** Imported chords that no beat uses. */
  readonly chords?: readonly Chord[];
  /** As on the song, for this staff group shown alone. */
  readonly systemBreaks?: readonly number[];
  /** Absent: the song's chain for the track's sound. */
  readonly pedalboard?: PedalboardModel;
  readonly bars: readonly BarModel[];
}

/** The volume of a track that is as loud as its instrument. The gain of others is in proportion. */
export const UNITY_VOLUME = 15;

export const CENTRE_BALANCE = 8;

/** "strings" tracks hold string notes, "pitched" and "percussion" tracks those of their own kind. */
export type TrackKind = "percussion" | "strings" | "pitched";

/** One way to hit one drum: how it is drawn and what it sounds like. */
export interface PercussionArticulation {
  /** Kept through import and export; pasted beats find their drums in another kit by it. */
  readonly id: number;
  /** The drum, for example "Snare". */
  readonly elementType?: string;
  readonly staffLine: number;
  /** The General MIDI percussion note played, 0 to 127. */
  readonly outputMidiNumber: number;
  readonly noteHeadDefault?: string;
  readonly noteHeadHalf?: string;
  readonly noteHeadWhole?: string;
  readonly techniqueSymbol?: string;
  /** Absent: "inside". */
  readonly techniqueSymbolPlacement?: string;
}

/** A stored chain of pedals, from the instrument to the amplifier; ids are unique within it. */
export interface PedalboardModel {
  readonly chain: readonly PedalSlotModel[];
}

/** One pedal as stored. Its type and model may name a pedal that this program does not know. */
export interface PedalSlotModel {
  readonly id: string;
  readonly type: string;
  readonly model: string;
  readonly bypass: boolean;
  readonly params: Readonly<Record<string, number>>;
}

/** The song's own chain for each instrument sound that has one. */
export type PedalboardsBySound = Readonly<Partial<Record<SoundId, PedalboardModel>>>;

/** The instrument sounds. The order is also that of the string kernel's sound codes. */
export const SOUND_IDS = [
  "cleanGuitar",
  "jazzGuitar",
  "mutedGuitar",
  "overdriveGuitar",
  "distortionGuitar",
  "harmonicsGuitar",
  "steelGuitar",
  "nylonGuitar",
  "pluckedOther",
  "fingerBass",
  "pickBass",
  "fretlessBass",
  "slapBass",
  "synthBass",
  "acousticBass",
  "synthesized",
  "percussion",
] as const;

export type SoundId = (typeof SOUND_IDS)[number];
