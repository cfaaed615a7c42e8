/*
 * Keeps the engine's pedal chain, track routes, instruments and programs in line with the stores.
 * One function works all of this out anew from the song, the live boards and a map of the programs
 * that tracks have switched to during playback. Edits of the song wait for an idle moment, while
 * live boards, sound defaults and sound changes go through at once.
 */
import { trackProgramAssignments } from "@quavrelle/sequence";
import type { PedalboardEngine } from "../../audio/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import {
  chainForBoard,
  pedalboardStore,
  trackInstrumentAssignments,
  trackRackRoutes,
} from "../../pedalboard/index.ts";
import { defaultChainFor } from "../engine.ts";
import { type End, observe } from "./observe.ts";

/** Pedals take a while to build: a document is shown first. */
const LONGEST_WAIT_MS = 500;

/** Keeps every track's pedals, strings and program as the song has them, also where it changes its sound on the way. */
export function followBoards(engine: PedalboardEngine): readonly End[] {
  /** What the tracks have changed to since playback began. */
  let programs: ReadonlyMap<number, number> = new Map();
  // Zero means that no edit is waiting: idle callback handles are greater than zero.
  let pending = 0;

  const apply = () => {
    // Whoever applies at once also does the work of a waiting edit, so that one is dropped.
    cancelIdleCallback(pending);
    pending = 0;
    const { model } = scoreStore.getState();
    const { live } = pedalboardStore.getState();
    const board = model.pedalboards?.cleanGuitar;
    engine.setChain(board ? chainForBoard(board) : defaultChainFor("cleanGuitar"));
    engine.setTrackRoutes(trackRackRoutes(model, defaultChainFor, live, programs));
    for (const { trackIndex, profile } of trackInstrumentAssignments(model, programs))
      engine.setChannelInstrument(trackIndex, profile);
    for (const { trackIndex, program } of trackProgramAssignments(model))
      engine.setChannelProgram(trackIndex, program === null ? null : (programs.get(trackIndex) ?? program));
  };
  // Each further edit drops the waiting call and starts the wait again, so a quick run of edits
  // costs one rebuild.
  const applySoon = () => {
    cancelIdleCallback(pending);
    pending = requestIdleCallback(apply, { timeout: LONGEST_WAIT_MS });
  };
  const changeSound = (next: ReadonlyMap<number, number>) => {
    programs = next;
    apply();
  };

  apply();
  // The map is copied with its earlier entries, so a change on track 1 keeps the one that track 0
  // made before.
  engine.setTrackSoundListener((track, program) => changeSound(new Map(programs).set(track, program)));
  return [
    scoreStore.subscribe(({ model }, previous) => {
      if (model !== previous.model) applySoon();
    }),
    pedalboardStore.subscribe(({ live, soundDefaults }, previous) => {
      if (live !== previous.live || soundDefaults !== previous.soundDefaults) apply();
    }),
    observe(
      playbackStore,
      ({ isPlaying }) => isPlaying,
      (isPlaying) => {
        if (!isPlaying) engine.allNotesOff();
        // Stopping forgets the changes and puts the song's own programs back. Otherwise an edit
        // still waiting is applied now, not up to 500 ms later.
        if (!isPlaying && programs.size > 0) changeSound(new Map());
        else if (pending) apply();
      },
    ),
    () => cancelIdleCallback(pending),
  ];
}
