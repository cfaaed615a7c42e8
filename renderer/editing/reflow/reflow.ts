import {
  type BeatAddress,
  type BeatModel,
  clampSelection,
  collapseTo,
  createFollowingBar,
  type EditState,
  getBeat,
  isExemptBar,
  replaceAt,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import type { ReflowOptions } from "../../contracts/index.ts";
import { createCapacityResolver, lengthenSong, withVoiceBeats } from "../steps/index.ts";
import { changedBars } from "./changed-bars.ts";
import { reflowVoice } from "./reflow-voice.ts";

/**
 * Makes the bars add up again after an edit lengthened or shortened the voice under the cursor. Beats
 * never come back from a later bar. Gives back the very same records when there is nothing to do.
 */
export function reflowAfterEdit(
  before: SongModel,
  { model, selection }: EditState,
  options: ReflowOptions,
): EditState {
  if (!options.pushOverflow && !options.fillShortage) return { model, selection };
  const { trackIndex, voiceIndex } = selection.focus;
  const reflowed = changedBars(before, model, trackIndex, voiceIndex).reduce(
    (song, barIndex) => reflowFrom(song, { trackIndex, voiceIndex, barIndex }, options),
    model,
  );
  return {
    model: reflowed,
    selection: reflowed === model ? selection : followSelection(model, reflowed, selection),
  };
}

/**
 * Fits one voice into its bars from the given bar on, until nothing is left to carry over.
 * Bars that are needed at the end of the song are added to every track.
 */
function reflowFrom(
  song: SongModel,
  { trackIndex, voiceIndex, barIndex }: Omit<BeatAddress, "beatIndex">,
  options: ReflowOptions,
): SongModel {
  const track = song.tracks[trackIndex];
  if (!track?.bars[barIndex]) return song;
  const capacityOf = createCapacityResolver(song);
  const bars = [...track.bars];
  let carried: readonly BeatModel[] = [];
  let isChanged = false;

  for (let index = barIndex; ; index++) {
    if (index === bars.length) {
      const following = createFollowingBar(bars[index - 1], capacityOf(index));
      bars.push(withVoiceBeats(following, voiceIndex, []));
    }
    const bar = bars[index]!;
    const own = bar.voices[voiceIndex]?.beats ?? [];
    const candidate = carried.length > 0 ? [...carried, ...own] : own;
    if (candidate.length === 0) break;

    // Pickups and bars in free time hold whatever comes. So does a bar whose first beat is longer than the
    // bar and can't be cut: carried on, it would never fit anywhere.
    let { beats, overflow } = isExemptBar(song.masterBars[index])
      ? { beats: candidate, overflow: [] }
      : reflowVoice(candidate, capacityOf(index), options);
    if (overflow[0] === candidate[0]) {
      beats = candidate;
      overflow = [];
    }
    if (beats !== own) {
      bars[index] = withVoiceBeats(bar, voiceIndex, beats);
      isChanged = true;
    }
    carried = overflow;
    if (carried.length === 0) break;
  }
  if (!isChanged) return song;

  const reflowed = { ...song, tracks: replaceAt(song.tracks, trackIndex, { ...track, bars }) };
  return lengthenSong(reflowed, bars.length);
}

/** The cursor goes with its beat into another bar; when the beat was cut, it stays where it was. */
function followSelection(before: SongModel, after: SongModel, { focus }: Selection): Selection {
  const beat = getBeat(before, focus);
  const bars = after.tracks[focus.trackIndex]?.bars ?? [];
  if (beat) {
    for (const [barIndex, bar] of bars.entries()) {
      const beatIndex = bar.voices[focus.voiceIndex]?.beats.indexOf(beat) ?? -1;
      if (beatIndex >= 0) return collapseTo({ ...focus, barIndex, beatIndex });
    }
  }
  return clampSelection(after, collapseTo(focus));
}
