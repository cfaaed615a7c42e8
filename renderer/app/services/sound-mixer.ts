import { trackKind } from "@quavrelle/model";
import { toneCutoffHzFromKnob, toneKnobOf, trackMixerAssignments } from "@quavrelle/sequence";
import type { PedalboardEngine } from "../../audio/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { type End, observe } from "./observe.ts";

/** Keeps volume, balance, mute, solo and tone of every track as the song and the transport have them. */
export function followMixer(engine: PedalboardEngine): readonly End[] {
  const applyMuted = () => {
    const { mutedTracks, soloTracks } = playbackStore.getState();
    for (const { trackIndex, state } of trackMixerAssignments(songOf(), mutedTracks, soloTracks))
      engine.setChannelMuted(trackIndex, state.muted);
  };
  const applyTones = () => {
    const { toneKnobs } = playbackStore.getState();
    songOf().tracks.forEach((track, index) => {
      const knob = toneKnobOf(toneKnobs, index);
      engine.setChannelTone(index, trackKind(track) === "strings" ? toneCutoffHzFromKnob(knob) : null);
    });
  };
  // Apart from muting: a volume may be tried out while the song plays and can't be edited.
  const applyLevels = () => {
    for (const { trackIndex, state } of trackMixerAssignments(songOf(), [], [])) {
      engine.setChannelGain(trackIndex, state.gain);
      engine.setChannelPan(trackIndex, state.pan);
    }
  };
  const applySong = () => {
    applyLevels();
    applyMuted();
    applyTones();
  };
  return [
    observe(scoreStore, ({ model }) => model.tracks, applySong),
    observe(playbackStore, ({ mutedTracks }) => mutedTracks, applyMuted),
    observe(playbackStore, ({ soloTracks }) => soloTracks, applyMuted),
    observe(playbackStore, ({ toneKnobs }) => toneKnobs, applyTones),
  ];
}

const songOf = () => scoreStore.getState().model;
