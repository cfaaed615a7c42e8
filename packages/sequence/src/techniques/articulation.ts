import type { BeatModel, NoteModel } from "@quavrelle/model";
import type { SequenceArticulation } from "../document/sequence-document.ts";

type Flags = { -readonly [Name in keyof SequenceArticulation]: SequenceArticulation[Name] };

/** How a note is played, for the instrument; null for a plain one. A dead-slapped beat has no note. */
export function articulationOf(
  beat: BeatModel,
  note: NoteModel | undefined,
  autoLetRing: boolean,
): SequenceArticulation | null {
  const flags: Flags = {};
  if (note?.isPalmMute) flags.palmMute = true;
  if (note?.isDead) flags.dead = true;
  if (note?.isStaccato) flags.staccato = true;
  if (autoLetRing || note?.isLetRing) flags.letRing = true;
  if (note?.isGhost) flags.ghost = true;
  if (beat.slap) flags.slap = true;
  if (beat.pop) flags.pop = true;
  if (beat.tap || note?.isTapping) flags.tap = true;
  if (note?.harmonic) flags.harmonic = note.harmonic.type;
  if (note?.vibrato) flags.vibrato = note.vibrato;
  for (const _ in flags) return flags;
  return null;
}
