import {
  barCapacities,
  type CursorPosition,
  clampSelection,
  collapseTo,
  createPresetTracks,
  type EditCommand,
  groupMemberIndexes,
  insertAt,
  isTrackPresetId,
  removeAt,
  type Selection,
  staffGroups,
  TRACK_PRESETS,
  type TrackPresetId,
  withTracks,
} from "@quavrelle/model";

/*
 * Which tracks the song has, and their order. The staves of one instrument stay together.
 */

/** Adds the preset's tracks below all others, filled with rests, and puts the cursor at their start. */
export const addTrack =
  (presetId: TrackPresetId, name?: string): EditCommand =>
  ({ model }) => {
    if (!isTrackPresetId(presetId)) return null;
    const preset = TRACK_PRESETS[presetId];
    const added = createPresetTracks({ ...preset, name: name?.trim() || preset.name }, barCapacities(model));
    return {
      model: withTracks(model, [...model.tracks, ...added]),
      selection: collapseTo({
        trackIndex: model.tracks.length,
        barIndex: 0,
        voiceIndex: 0,
        beatIndex: 0,
        string: 1,
      }),
      label: "command.addTrack",
    };
  };

/** Removes the track's whole instrument, unless it is the only one. */
export const removeTrack =
  (trackIndex: number): EditCommand =>
  ({ model, selection }) => {
    if (!model.tracks[trackIndex]) return null;
    const removed = groupMemberIndexes(model, trackIndex);
    const kept = model.tracks.filter((_, index) => !removed.includes(index));
    if (kept.length === 0) return null;
    const changed = withTracks(model, kept);
    const shifted = mapEnds(selection, (end) => shiftAfterRemoval(end, removed[0]!, removed.length));
    return { model: changed, selection: clampSelection(changed, shifted), label: "command.removeTrack" };
  };

/** A place in a removed track goes to the track above; those below keep their track. */
function shiftAfterRemoval(position: CursorPosition, head: number, count: number): CursorPosition {
  if (position.trackIndex < head) return position;
  return { ...position, trackIndex: Math.max(head - 1, position.trackIndex - count) };
}

/** Moves the track's instrument past the one above (−1) or below (1). */
export const moveTrack =
  (trackIndex: number, step: -1 | 1): EditCommand =>
  (state) => {
    const groups = staffGroups(state.model);
    const from = groups.findIndex((group) => group.includes(trackIndex));
    const neighbour = from < 0 ? undefined : groups[from + step]?.[0];
    return neighbour === undefined ? null : moveTrackTo(trackIndex, neighbour)(state);
  };

/** Moves the instrument of one track to the place of another's. The selection goes with its tracks. */
export const moveTrackTo =
  (fromIndex: number, toIndex: number): EditCommand =>
  ({ model, selection }) => {
    const groups = staffGroups(model);
    const from = groups.findIndex((group) => group.includes(fromIndex));
    const to = groups.findIndex((group) => group.includes(toIndex));
    const moved = groups[from];
    if (!moved || to < 0 || from === to) return null;
    const order = insertAt(removeAt(groups, from), to, moved).flat();
    return {
      model: withTracks(
        model,
        order.map((index) => model.tracks[index]!),
      ),
      selection: mapEnds(selection, (end) => ({ ...end, trackIndex: order.indexOf(end.trackIndex) })),
      label: "command.moveTrack",
    };
  };

const mapEnds = (
  { anchor, focus }: Selection,
  change: (end: CursorPosition) => CursorPosition,
): Selection => ({ anchor: change(anchor), focus: change(focus) });
