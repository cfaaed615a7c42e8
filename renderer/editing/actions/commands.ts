import type { MenuActionId } from "@quavrelle/bridge";
import { type EditCommand, fillBarWithRests } from "@quavrelle/model";
import {
  changeDuration,
  cycleDynamics,
  deleteBeat,
  insertBeat,
  insertBeatAfter,
  toggleDot,
  toggleDoubleDot,
  toggleRest,
} from "../beats/index.ts";
import { applyInputDuration, currentInputDuration } from "../input-value.ts";
import {
  cycleHarmonic,
  cycleOrnament,
  cycleSlide,
  deleteNote,
  toggleAccent,
  toggleDead,
  toggleGhost,
  toggleGrace,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleStaccato,
  toggleTapping,
  toggleVibrato,
} from "../notes/index.ts";
import {
  cycleFermata,
  deleteBar,
  hideFocusedTrackOnMultiTrack,
  insertBar,
  toggleRepeatEnd,
  toggleRepeatStart,
} from "../structure/index.ts";
import { toggleTie } from "../ties/index.ts";
import { NOTE_VALUE_ACTIONS } from "./note-values.ts";

/**
 * The edits that actions make. Each is made anew when its action runs, as some read, or set, the length of the
 * next note.
 */
export const MENU_COMMANDS: Partial<Readonly<Record<MenuActionId, () => EditCommand>>> = {
  ...Object.fromEntries(NOTE_VALUE_ACTIONS.map(({ id, value }) => [id, () => applyInputDuration(value)])),
  "note.durLonger": () => changeDuration("longer"),
  "note.durShorter": () => changeDuration("shorter"),
  "note.dot": toggleDot,
  "note.doubleDot": toggleDoubleDot,
  "note.rest": toggleRest,
  "note.deleteNote": deleteNote,
  "note.deleteBeat": deleteBeat,
  "note.insertRest": () => insertBeat(currentInputDuration()),
  "note.insertBeat": () => insertBeatAfter(currentInputDuration()),
  "note.tie": toggleTie,
  "note.hammerPull": toggleHammerPull,
  "note.slide": cycleSlide,
  "note.vibrato": () => toggleVibrato("slight"),
  "note.wideVibrato": () => toggleVibrato("wide"),
  "note.palmMute": togglePalmMute,
  "note.letRing": toggleLetRing,
  "note.dead": toggleDead,
  "note.ghost": toggleGhost,
  "note.grace": toggleGrace,
  "note.accent": () => toggleAccent("normal"),
  "note.heavyAccent": () => toggleAccent("heavy"),
  "note.tenuto": () => toggleAccent("tenuto"),
  "note.staccato": toggleStaccato,
  "note.tapping": toggleTapping,
  "note.harmonic": cycleHarmonic,
  "note.ornament": cycleOrnament,
  "note.dynamicsUp": () => cycleDynamics(1),
  "note.dynamicsDown": () => cycleDynamics(-1),
  "bar.insert": insertBar,
  "bar.delete": deleteBar,
  "bar.fermata": cycleFermata,
  "bar.repeatStart": toggleRepeatStart,
  "bar.repeatEnd": toggleRepeatEnd,
  "bar.fillRests": fillBarWithRests,
  "track.hideFromMulti": hideFocusedTrackOnMultiTrack,
};
