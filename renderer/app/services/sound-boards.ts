import type { PedalboardEngine } from "../../audio/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import {
  chainForBoard,
  pedalboardStore,
  trackInstrumentAssignments,
  trackRackRoutes,
} from "../../pedalboard/index.ts";
import { defaultChainFor } from "../engine.ts";
import { observe } from "./observe.ts";

/** Keeps every track's pedals and strings as the song has them, also where it changes its sound on the way. */
export function followBoards(engine: PedalboardEngine): readonly (() => void)[] {
  /** What the tracks have changed to since playback began. */
  let programs: ReadonlyMap<number, number> = new Map();

  const apply = () => {
    const { model } = scoreStore.getState();
    const { live } = pedalboardStore.getState();
    const board = model.pedalboards?.cleanGuitar;
    engine.setChain(board ? chainForBoard(board) : defaultChainFor("cleanGuitar"));
    engine.setTrackRoutes(trackRackRoutes(model, defaultChainFor, live, programs));
    for (const { trackIndex, profile } of trackInstrumentAssignments(model, programs))
      engine.setChannelInstrument(trackIndex, profile);
  };
  const changeSound = (next: ReadonlyMap<number, number>) => {
    programs = next;
    apply();
  };

  engine.setTrackSoundListener((track, program) => changeSound(new Map(programs).set(track, program)));
  return [
    observe(scoreStore, ({ model }) => model, apply),
    observe(pedalboardStore, ({ live }) => live, apply),
    observe(pedalboardStore, ({ soundDefaults }) => soundDefaults, apply),
    observe(
      playbackStore,
      ({ isPlaying }) => isPlaying,
      (isPlaying) => {
        if (isPlaying) return;
        engine.allNotesOff();
        if (programs.size > 0) changeSound(new Map());
      },
    ),
  ];
}
