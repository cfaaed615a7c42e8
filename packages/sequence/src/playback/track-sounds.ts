import type { SequenceDocument } from "../document/sequence-document.ts";
import type { EngineMessage } from "./engine-messages.ts";

/**
 * The sounds that the tracks have changed to before a time, for whoever starts to play there. Tracks that never
 * change theirs are left out.
 */
export function trackSoundsAt({ tracks, events }: SequenceDocument, time: number): readonly EngineMessage[] {
  const programs = new Map<number, number>();
  for (const event of events) {
    if (event.kind !== "soundChange") continue;
    const { trackIndex, midiProgram } = event;
    if (event.at < time) programs.set(trackIndex, midiProgram);
    else if (!programs.has(trackIndex)) programs.set(trackIndex, tracks[trackIndex]!.program);
  }
  return [...programs].map(([trackIndex, program]) => ({ kind: "trackSound", trackIndex, program }));
}
