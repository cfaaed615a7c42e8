import type { SongModel } from "@quavrelle/model";
import { playedSoundChanges } from "../document/sound-changes.ts";
import { type SongPerformance, songPerformance } from "../performance/song-performance.ts";
import { bendEvents } from "./bends.ts";
import { allocateChannels, type ChannelAllocation } from "./channels.ts";
import { encodeSmf } from "./encode.ts";
import {
  channelSetup,
  type MidiEvent,
  programChange,
  tempoEvent,
  timeSignatureEvent,
  trackName,
} from "./events.ts";
import { noteEvents } from "./notes.ts";

/**
 * The song as a Standard MIDI File, written out as it is played. Throws what `songPerformance` throws, and for
 * time signatures that such a file can't hold.
 */
export function encodeMidiExport(song: SongModel): Uint8Array {
  const performance = songPerformance(song);
  const channels = allocateChannels(
    song.tracks.map(({ isPercussion }, trackIndex) => ({
      isPercussion: isPercussion === true,
      needsSecondary: performance.tracks[trackIndex]!.notes.some(({ notated }) => notated.isPitchControlled),
    })),
  );
  return encodeSmf([
    conductor(song, performance),
    ...channels.map((allocation, trackIndex) => trackEvents(song, trackIndex, performance, allocation)),
  ]);
}

function conductor(
  { title }: SongModel,
  { tempos, meters, tickShift }: SongPerformance,
): readonly MidiEvent[] {
  return [
    trackName(title),
    ...tempos.map(({ tick, bpm }) => tempoEvent(Math.round(tick + tickShift), bpm)),
    ...meters.map((meter) => timeSignatureEvent(meter.tick + tickShift, meter)),
  ];
}

function trackEvents(
  song: SongModel,
  trackIndex: number,
  performance: SongPerformance,
  allocation: ChannelAllocation,
): readonly MidiEvent[] {
  const { name, midiProgram, isPercussion } = song.tracks[trackIndex]!;
  const played = performance.tracks[trackIndex]!;
  const { tickShift } = performance;
  const { primary, secondary } = allocation;
  const melodic = isPercussion ? [] : secondary === undefined ? [primary] : [primary, secondary];
  return [
    trackName(name),
    ...melodic.flatMap((channel) => channelSetup(channel, midiProgram)),
    ...playedSoundChanges(song, trackIndex, performance).flatMap((change) =>
      melodic.map((channel) =>
        programChange(Math.round(change.tick + tickShift), channel, change.midiProgram),
      ),
    ),
    ...bendEvents(played, secondary ?? primary, tickShift),
    ...noteEvents(played, allocation, tickShift),
  ];
}
