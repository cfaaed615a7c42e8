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
import {
  advanceCursorAppend,
  advanceCursorMove,
  createVoice,
  moveBar,
  moveHorizontal,
  moveString,
  moveToBarBoundary,
  moveToSongEdge,
  switchVoice,
} from "../cursor/index.ts";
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
  toggleTie,
  toggleVibrato,
} from "../notes/index.ts";
import { cycleFermata, deleteBar, insertBar } from "../structure/index.ts";
import { app, command, type Keymap, move } from "./bindings.ts";
import { NOTE_VALUE_ACTIONS } from "./note-values.ts";
import { isApplePlatform, runtimePlatform } from "./platform.ts";

/** The combo that goes to the next or previous bar of a wrong length. */
export function barIssueCombo(direction: "next" | "prev", platform: string): string {
  const modifiers = isApplePlatform(platform) ? "Mod+Alt" : "Alt+Shift";
  return `${modifiers}+${direction === "next" ? "ArrowRight" : "ArrowLeft"}`;
}

/**
 * Every shortcut of the score. The order counts: lists of shortcuts follow it, and a menu action takes its
 * name and the shortcut it shows from its first binding. Digits are missing: they type frets.
 */
export const createKeymap = (platform: string): Keymap => [
  move("key.nav.prevBeat", "ArrowLeft", (song, at, extend) => moveHorizontal(song, at, -1, extend)),
  move("key.nav.nextBeat", "ArrowRight", advanceCursorMove, true, advanceCursorAppend),
  move("key.nav.barStart", "Mod+ArrowLeft", (song, at, extend) => moveToBarBoundary(song, at, -1, extend)),
  move("key.nav.nextBarStart", "Mod+ArrowRight", (song, at, extend) =>
    moveToBarBoundary(song, at, 1, extend),
  ),
  move("key.nav.songStart", "Home", (song, at, extend) => moveToSongEdge(song, at, "start", extend)),
  move("key.nav.songEnd", "End", (song, at, extend) => moveToSongEdge(song, at, "end", extend)),
  move("key.nav.stringUp", "ArrowUp", (song, at) => moveString(song, at, -1), false),
  move("key.nav.stringDown", "ArrowDown", (song, at) => moveString(song, at, 1), false),
  move("key.nav.switchVoice", "Alt+ArrowUp", switchVoice, false, createVoice),
  move("key.nav.switchVoice", "Alt+ArrowDown", switchVoice, false, createVoice),
  move("key.nav.nextBar", "Tab", (song, at, extend) => moveBar(song, at, 1, extend)),
  move("key.nav.prevBar", "Shift+Tab", (song, at) => moveBar(song, at, -1), false),

  command("key.deleteNote", "Delete", deleteNote, "note.deleteNote"),
  command("key.deleteNote", "Backspace", deleteNote, "note.deleteNote"),
  command("key.deleteBeat", "Mod+Delete", deleteBeat, "note.deleteBeat"),
  command("key.deleteBeat", "Mod+Backspace", deleteBeat, "note.deleteBeat"),
  command("key.insertRest", "Mod+i", () => insertBeat(currentInputDuration()), "note.insertRest"),
  command(
    "key.insertBeatAfter",
    "Mod+Shift+i",
    () => insertBeatAfter(currentInputDuration()),
    "note.insertBeat",
  ),

  command("key.durationLonger", "+", () => changeDuration("longer"), "note.durLonger"),
  command("key.durationShorter", "-", () => changeDuration("shorter"), "note.durShorter"),
  ...NOTE_VALUE_ACTIONS.map(({ menuId, value }, index) =>
    command(`music.duration.${value}`, `Alt+${index + 1}`, () => applyInputDuration(value), menuId),
  ),
  command("key.dot", ".", toggleDot, "note.dot"),
  command("key.doubleDot", "Alt+.", toggleDoubleDot, "note.doubleDot"),
  app("key.tuplet", "Alt+t", "openTupletDialog", "note.tuplet"),
  command("key.rest", "r", toggleRest, "note.rest"),

  command("key.tie", "t", toggleTie, "note.tie"),
  command("key.hammerPull", "h", toggleHammerPull, "note.hammerPull"),
  command("key.slide", "s", cycleSlide, "note.slide"),
  command("key.vibrato", "v", () => toggleVibrato("slight"), "note.vibrato"),
  command("key.wideVibrato", "Alt+v", () => toggleVibrato("wide"), "note.wideVibrato"),
  app("key.bend", "b", "openBendEditor", "note.bend"),
  app("key.whammy", "w", "openWhammyEditor", "note.whammy"),
  command("key.palmMute", "p", togglePalmMute, "note.palmMute"),
  command("key.letRing", "l", toggleLetRing, "note.letRing"),
  command("key.dead", "x", toggleDead, "note.dead"),
  command("key.ghost", "g", toggleGhost, "note.ghost"),
  command("key.grace", "Shift+g", toggleGrace, "note.grace"),
  command("key.accent", "a", () => toggleAccent("normal"), "note.accent"),
  command("key.heavyAccent", "Alt+a", () => toggleAccent("heavy"), "note.heavyAccent"),
  command("key.tenuto", "Shift+a", () => toggleAccent("tenuto"), "note.tenuto"),
  command("key.staccato", "Shift+s", toggleStaccato, "note.staccato"),
  command("key.tapping", "Shift+t", toggleTapping, "note.tapping"),
  command("key.harmonic", "Shift+h", cycleHarmonic, "note.harmonic"),
  command("key.ornament", "o", cycleOrnament, "note.ornament"),
  command("key.dynamicsUp", "Shift+d", () => cycleDynamics(1), "note.dynamicsUp"),
  command("key.dynamicsDown", "Alt+d", () => cycleDynamics(-1), "note.dynamicsDown"),

  command("key.insertBar", "Mod+b", insertBar, "bar.insert"),
  command("key.deleteBar", "Mod+Shift+b", deleteBar, "bar.delete"),
  command("key.fermata", "f", cycleFermata, "bar.fermata"),
  app("key.section", "Mod+Shift+m", "openSectionDialog", "bar.section"),

  app("key.copy", "Mod+c", "copy", "edit.copy"),
  app("key.cut", "Mod+x", "cut", "edit.cut"),
  app("key.paste", "Mod+v", "paste", "edit.paste"),
  app("key.undo", "Mod+z", "undo", "edit.undo"),
  app("key.redo", "Mod+Shift+z", "redo", "edit.redo"),
  app("key.new", "Mod+n", "new", "file.new"),
  app("key.open", "Mod+o", "open", "file.open"),
  app("key.save", "Mod+s", "save", "file.save"),
  app("key.saveAs", "Mod+Shift+s", "saveAs", "file.saveAs"),
  app("key.exportGp", "Mod+Shift+e", "exportGp", "file.exportGp"),
  app("key.print", "Mod+p", "print", "file.print"),

  app("key.playPause", "Space", "playPause", "play.playPause"),
  app("key.playFromStart", "Shift+Space", "playFromStart", "play.fromStart"),
  app("key.playFromCursor", "Enter", "playFromCursor", "play.fromCursor"),

  app("key.systemBreak", "Mod+Enter", "toggleSystemBreak", "bar.systemBreak"),
  app("key.toggleBottomPanel", "Mod+e", "togglePedalboard", "view.togglePedalboard"),
  app("key.toggleScoreView", "Mod+Shift+t", "toggleScoreView", "view.scoreToggle"),
  app("key.nav.nextBarIssue", barIssueCombo("next", platform), "nextBarIssue", "view.nextBarIssue"),
  app("key.nav.prevBarIssue", barIssueCombo("prev", platform), "prevBarIssue", "view.prevBarIssue"),
];

/** The shortcuts on this platform. */
export const KEYMAP: Keymap = createKeymap(runtimePlatform());
