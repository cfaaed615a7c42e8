/*
 * Runs note input on a fake guitar and checks that the status text follows the audio input from
 * off, through a refused microphone, to listening.
 */
import { createTranslator } from "@quavrelle/i18n";
import { expect, onTestFinished, test, vi } from "vitest";
import { scoreStore } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { captureStore } from "../input-stores.ts";
import { disableAudioInput, enableAudioInput } from "../session.ts";
import { plugInGuitar } from "../testing/fake-guitar.ts";
import { captureStatusView } from "./capture-status.ts";
import { enterPlayedNotes } from "./note-input.ts";

startAfresh();

test("note input says what keeps it from listening, and only as long as that does", async () => {
  const guitar = await plugInGuitar();
  open("q");
  onTestFinished(enterPlayedNotes(() => guitar.engine));
  onTestFinished(() => captureStore.setOn(false));
  const translator = createTranslator("en");
  const says = () => {
    const { error: inputError, commandTrigger: trigger } = audioInputStore.getState();
    // With the commands off, the trigger can't add a message of its own to the ones under test.
    const commands = { isEnabled: false, trigger, isDialOpen: false };
    const [track] = scoreStore.getState().model.tracks;
    return captureStatusView(translator, { ...captureStore.getState(), inputError }, track, commands)?.text;
  };

  captureStore.setOn(true);
  expect(says()).toContain("Audio input is off");
  guitar.open = () => Promise.reject(new DOMException("", "NotAllowedError"));
  await enableAudioInput();
  // A rejection would be shown before a device error, so this text also proves that the earlier
  // "off" rejection was lifted when the input was enabled.
  expect(says()).toContain("Microphone access was denied");
  disableAudioInput();
  expect(says()).toContain("Audio input is off");
  guitar.open = () => {};
  await enableAudioInput();
  // Listening starts some time after the input is enabled, so the text is polled.
  await vi.waitFor(() => expect(says()).toContain("Listening"));
});
