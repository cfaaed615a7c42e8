import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { pedalboardStore } from "../sound/index.ts";
import { uiSettingsStore } from "../state/index.ts";
import { AudioOutputSection } from "./audio-sections.tsx";

const latency = { baseLatency: 0.005, outputLatency: 0.0122, engineLatency: 0.006 };

test("volume and strings are set where the latency is read", async () => {
  onTestFinished(() => {
    pedalboardStore.setMasterGain(0.8);
    pedalboardStore.setVoiceType("workletKarplus");
  });
  uiSettingsStore.setState({ isAudioOutputOpen: true });
  pedalboardStore.setMasterGain(0.805);
  const next = show(<AudioOutputSection latency={latency} inputLatencyMs={null} />);
  const knob = page.getByRole("slider", { name: "Master volume" });
  await expect.element(page.getByText("81%")).toBeVisible();
  await expect.element(page.getByText("Latency ≥ 23 ms")).toBeVisible();

  (knob.element() as HTMLElement).focus();
  await userEvent.keyboard("{End}");
  expect(pedalboardStore.getState().masterGain).toBe(1);
  await page.getByRole("button", { name: "Voice" }).click();
  await page.getByRole("option", { name: "Analog Synth" }).click();
  expect(pedalboardStore.getState().voiceType).toBe("subtractive");

  next(<AudioOutputSection latency={latency} inputLatencyMs={10} />);
  await expect.element(page.getByText("Latency 33 ms")).toBeVisible();
  await page.getByRole("button", { name: "Audio Output" }).click();
  await expect.element(knob).not.toBeInTheDocument();
});
