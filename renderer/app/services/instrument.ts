/*
 * Connects the audio input with the engine and keeps gain, live sound and track in step with the
 * stores. Observers report their value at once, so the engine gets the present state as well as
 * later changes.
 */
import {
  acquireAudioInput,
  audioInputStore,
  enterPlayedNotes,
  followAudioInputDevices,
  releaseAudioInput,
  setAudioInputSink,
} from "../../audio-input/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { getEngine } from "../engine.ts";
import { type End, observe } from "./observe.ts";

/** Leads the user's instrument into the audio engine, where it is analysed and, if asked for, heard. */
export function plugInstrumentIn(): readonly End[] {
  // The sink stands before the observers start, because live input may be on already and is then
  // asked for straight away.
  setAudioInputSink({
    attach: (stream, channel) => getEngine().attachInputStream(stream, channel),
    setChannel: (channel) => getEngine().setInputChannel(channel),
    detach: () => getEngine().detachInput(),
  });
  return [
    () => setAudioInputSink(null),
    observe(
      audioInputStore,
      ({ gain }) => gain,
      (gain) => getEngine().setInputGain(gain),
    ),
    observe(audioInputStore, ({ isLiveOn }) => isLiveOn, holdLiveInput),
    observe(audioInputStore, ({ isLiveOn }) => isLiveOn, hearInput),
    observe(scoreStore, ({ selection }) => selection.focus.trackIndex, hearInput),
    followAudioInputDevices(),
    enterPlayedNotes(getEngine),
  ];
}

async function holdLiveInput(isLiveOn: boolean): Promise<void> {
  // If the input can't be had, the setting is taken back, so that it doesn't claim a sound that
  // isn't there.
  if (!isLiveOn) releaseAudioInput("live");
  else if (!(await acquireAudioInput("live"))) audioInputStore.setLiveOn(false);
}

/** Through the pedals of the track at the cursor. */
function hearInput(): void {
  // Both values are read afresh, so a change of either the setting or the track can lead here.
  const { isLiveOn } = audioInputStore.getState();
  getEngine().setLiveInput(isLiveOn ? scoreStore.getState().selection.focus.trackIndex : null);
}
