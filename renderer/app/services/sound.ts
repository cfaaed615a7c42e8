import { pedalboardStore } from "../../pedalboard/index.ts";
import { whenSettingsHydrated } from "../../settings/index.ts";
import { closeEngine, getEngine } from "../engine.ts";
import { windowStore } from "../window-store.ts";
import { observe } from "./observe.ts";
import { followBoards } from "./sound-boards.ts";
import { readMeters } from "./sound-meters.ts";
import { followMixer } from "./sound-mixer.ts";

/** The window is drawn first: building the sound takes as long as that. */
const windowAtRest = () =>
  new Promise((resolve) => {
    requestIdleCallback(resolve, { timeout: 1000 });
  });

/** Starts the audio engine once the settings are known, and lets it follow the song, the mixer and the boards. */
export function playSound(): () => void {
  const engine = getEngine();
  const ends: (() => void)[] = [];
  let isOver = false;
  const start = async () => {
    await whenSettingsHydrated();
    await windowAtRest();
    if (isOver) return;
    engine.setAudioBufferMode(pedalboardStore.getState().audioBufferMode);
    engine.setKernelFaultListener((kernelFault) => windowStore.setState({ kernelFault }));
    ends.push(
      observe(pedalboardStore, ({ voiceType }) => voiceType, engine.setVoiceType.bind(engine)),
      observe(pedalboardStore, ({ masterGain }) => masterGain, engine.setMasterGain.bind(engine)),
      ...followMixer(engine),
      ...followBoards(engine),
      readMeters(engine),
    );
    await engine.enable();
  };
  start().catch((error) => {
    if (!isOver) console.error("[pedalboard] failed to enable the output engine:", error);
  });
  return () => {
    isOver = true;
    for (const end of ends) end();
    closeEngine();
  };
}
