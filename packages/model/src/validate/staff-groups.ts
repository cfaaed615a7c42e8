/*
 * Checks that each track marked as a further staff of the one before agrees with the head of its
 * group. The outer call finds the heads for the whole list; the check it returns takes an index
 * into that same list and reports to the issues it is given.
 */
import type { TrackModel } from "../records/track.ts";
import type { IssueList } from "./issue-list.ts";

/** What the staves of one instrument have in common. */
const GROUP_ATTRIBUTES = [
  "name",
  "shortName",
  "color",
  "midiProgram",
  "volume",
  "balance",
  "isMute",
  "isSolo",
  "systemsLayout",
  "defaultSystemsLayout",
  "isVisibleOnMultiTrack",
  "systemBreaks",
  "pedalboard",
] as const satisfies readonly (keyof TrackModel)[];

type GroupValues = Readonly<Record<(typeof GROUP_ATTRIBUTES)[number], string | undefined>>;

/** The check of one track's place in its staff group. Each group's head is written out only once. */
export function staffGroupChecks(
  tracks: readonly TrackModel[],
): (trackIndex: number, issues: IssueList) => void {
  const heads: TrackModel[] = [];
  // Staves in a row share one head: flags no, yes, yes, no give heads 0, 0, 0, 3.
  for (const track of tracks) heads.push(track.staffOfPrevious ? (heads.at(-1) ?? track) : track);
  const headValues = new Map<TrackModel, GroupValues>();

  return (trackIndex, issues) => {
    const track = tracks[trackIndex]!;
    if (trackIndex === 0 && track.staffOfPrevious) {
      issues.error("orphan-staff", undefined, { trackIndex });
      return;
    }
    // Looking at the next track too reports the head of a percussion group, not just its later
    // staves.
    if (track.isPercussion && (track.staffOfPrevious || tracks[trackIndex + 1]?.staffOfPrevious)) {
      issues.error("percussion-multi-staff", { track: track.name }, { trackIndex });
    }
    if (!track.staffOfPrevious) return;
    const head = heads[trackIndex]!;
    const expected = headValues.get(head) ?? groupValues(head);
    headValues.set(head, expected);
    const own = groupValues(track);
    // Only the first difference in list order is reported.
    const attribute = GROUP_ATTRIBUTES.find((name) => own[name] !== expected[name]);
    if (attribute) issues.error("staff-group-mismatch", { track: track.name, attribute }, { trackIndex });
  };
}

/**
 * As text, lists and records compare by content, though key order counts; an absent field stays
 * undefined.
 */
const groupValues = (track: TrackModel): GroupValues =>
  Object.fromEntries(GROUP_ATTRIBUTES.map((name) => [name, JSON.stringify(track[name])])) as GroupValues;
