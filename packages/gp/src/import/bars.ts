import {
  type BarModel,
  type BeatModel,
  type Clef,
  compact,
  type KeySignature,
  MAX_VOICES,
  mapBeats,
  type Ottava,
  type SoundChange,
  type SustainPedal,
  type VoiceModel,
} from "@quavrelle/model";
import { childText, type ResolvedStaff } from "../gpif/index.ts";
import { CLEF_WORDS, OTTAVA_WORDS, SIMILE_MARK_WORDS, X_PROPERTIES } from "../tables/index.ts";
import { addWarning } from "../warnings.ts";
import { unless, unlessEmpty } from "./absent.ts";
import { convertVoice } from "./beats.ts";
import { resolveLegato, resolveTies, resolveWhammies } from "./connections.ts";
import { readDisplayScale } from "./display-scale.ts";
import { applyTrackLyrics, type LyricsLine } from "./lyrics.ts";
import type { StaffContext } from "./staff-context.ts";
import { voiceLinesOf } from "./voice-lines.ts";

/** What a track has at some of its bars, by their index. */
export interface BarExtras {
  readonly keySignatures: readonly (KeySignature | undefined)[];
  readonly sustainPedals: ReadonlyMap<number, readonly SustainPedal[]>;
  readonly soundChanges: ReadonlyMap<number, readonly SoundChange[]>;
  readonly lyrics: readonly LyricsLine[];
}

/** The bars of one staff. */
export function convertStaffBars(
  staff: ResolvedStaff,
  context: StaffContext,
  extras: BarExtras,
): readonly BarModel[] {
  const lines = voiceLinesOf(staff);
  for (const line of lines) {
    resolveTies(line, context.kind === "percussion");
    if (context.kind === "strings") resolveLegato(line);
    resolveWhammies(line);
  }
  if (lines[0]) applyTrackLyrics(lines[0], extras.lyrics);

  let clef: Clef | undefined;
  let clefOttava: Ottava | undefined;
  return staff.bars.map(({ element, hasMoreVoices, voices }, barIndex) => {
    const location = { trackIndex: context.trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 };
    if (element) {
      clef = CLEF_WORDS.read(childText(element, "Clef"));
      clefOttava = OTTAVA_WORDS.read(childText(element, "Ottavia"));
    }
    const key = extras.keySignatures[barIndex];
    if (hasMoreVoices) {
      addWarning(context.warnings, "voices-clamped", { max: MAX_VOICES }, location);
    }
    const converted = voices.map((_, voiceIndex) =>
      convertVoice(lines[voiceIndex]?.[barIndex] ?? [], { barIndex, voiceIndex }, context),
    );
    return compact<BarModel>({
      simileMark: element ? SIMILE_MARK_WORDS.read(childText(element, "SimileMark")) : undefined,
      displayScale: element
        ? readDisplayScale(element, X_PROPERTIES.barScale, location, context.warnings)
        : undefined,
      clef: unless("g2", clef),
      clefOttava,
      sustainPedals: unlessEmpty(extras.sustainPedals.get(barIndex)),
      keySignature: key && { ...key },
      soundChanges: unlessEmpty(extras.soundChanges.get(barIndex)),
      voices: withoutTrailingEmpty(converted),
    });
  });
}

/** The first voice always stays. */
const withoutTrailingEmpty = (voices: readonly VoiceModel[]): readonly VoiceModel[] =>
  voices.slice(0, Math.max(1, voices.findLastIndex(({ beats }) => beats.length > 0) + 1));

/**
 * The bars without "let ring" on their notes, when all of them have it; undefined otherwise. The track says
 * it then once.
 */
export function withoutCommonLetRing(bars: readonly BarModel[]): readonly BarModel[] | undefined {
  const notes = bars.flatMap(({ voices }) =>
    voices.flatMap(({ beats }) => beats.flatMap((beat) => beat.notes)),
  );
  if (notes.length === 0 || !notes.every((note) => note.isLetRing)) return undefined;
  const quiet = (beat: BeatModel): BeatModel => ({
    ...beat,
    notes: beat.notes.map(({ isLetRing: _, ...note }) => note),
  });
  return bars.map((bar) => mapBeats(bar, quiet));
}
