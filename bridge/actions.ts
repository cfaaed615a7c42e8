/**
 * Every action that a menu can issue. The native menu, the key map, the action catalogue and the
 * context menu share these names.
 */
export const MENU_ACTION_IDS = [
  "file.new",
  "file.open",
  "file.close",
  "file.save",
  "file.saveAs",
  "file.exportGp",
  "file.exportPdf",
  "file.exportMidi",
  "file.exportAudio",
  "file.print",

  "edit.undo",
  "edit.redo",
  "edit.cut",
  "edit.copy",
  "edit.paste",

  "note.durWhole",
  "note.durHalf",
  "note.durQuarter",
  "note.durEighth",
  "note.dur16",
  "note.dur32",
  "note.dur64",
  "note.durLonger",
  "note.durShorter",
  "note.dot",
  "note.doubleDot",
  "note.tuplet",
  "note.rest",
  "note.deleteNote",
  "note.insertRest",
  "note.insertBeat",
  "note.deleteBeat",
  "note.tie",
  "note.hammerPull",
  "note.slide",
  "note.vibrato",
  "note.bend",
  "note.whammy",
  "note.palmMute",
  "note.letRing",
  "note.dead",
  "note.ghost",
  "note.grace",
  "note.accent",
  "note.staccato",
  "note.tapping",
  "note.harmonic",
  "note.ornament",
  "note.wideVibrato",
  "note.heavyAccent",
  "note.tenuto",
  "note.dynamicsUp",
  "note.dynamicsDown",
  "note.audioInput",
  "note.tuner",
  "note.calibrate",
  "note.record",

  "beat.text",
  "beat.chord",
  "beat.lyrics",

  "bar.insert",
  "bar.delete",
  "bar.systemBreak",
  "bar.fillRests",
  "bar.section",
  "bar.timeKey",
  "bar.repeatStart",
  "bar.repeatEnd",
  "bar.fermata",

  "track.hideFromMulti",
  "track.showAll",
  "track.addStandard",
  "track.addDropD",
  "track.addSevenString",
  "track.addBass",
  "track.addDrums",
  "track.addPiano",
  "track.addGrandPiano",
  "track.properties",
  "track.tuning",
  "track.moveUp",
  "track.moveDown",
  "track.delete",

  "play.playPause",
  "play.fromStart",
  "play.fromCursor",
  "play.loop",
  "play.metronome",
  "play.countIn",
  "play.liveInput",
  "play.speed050",
  "play.speed075",
  "play.speed100",
  "play.speed150",
  "play.speed200",

  "view.zoomIn",
  "view.zoomOut",
  "view.zoomReset",
  "view.layoutPage",
  "view.layoutHorizontal",
  "view.scoreSingle",
  "view.scoreMulti",
  "view.scoreToggle",
  "view.nextBarIssue",
  "view.prevBarIssue",
  "view.toggleLeftPanel",
  "view.toggleInspector",
  "view.togglePedalboard",

  "app.settings",
  "app.about",

  "help.shortcuts",
  "help.licenses",
] as const;

export type MenuActionId = (typeof MENU_ACTION_IDS)[number];

/** What the key map and the menus hand to the application, beyond the commands that edit the song. */
export type AppActionId =
  | "undo"
  | "redo"
  | "new"
  | "open"
  | "save"
  | "saveAs"
  | "exportGp"
  | "exportMidi"
  | "exportAudio"
  | "print"
  | "playPause"
  | "playFromStart"
  | "playFromCursor"
  | "copy"
  | "cut"
  | "paste"
  | "openBendEditor"
  | "openWhammyEditor"
  | "openTupletDialog"
  | "openSectionDialog"
  | "togglePedalboard"
  | "nextBarIssue"
  | "prevBarIssue"
  | "toggleScoreView"
  | "toggleSystemBreak";

/**
 * One entry of a drop-down or context menu of the page. `Label` is what the menu can show: text, or
 * an element where the page draws one. A divider's other fields are ignored.
 */
export interface MenuItem<Label = string> {
  key: string;
  label: Label;
  /** Shown at the right; the menu doesn't listen for it. */
  shortcut?: string;
  disabled?: boolean;
  /** Carries the checked mark. */
  active?: boolean;
  divider?: boolean;
  /** Makes the entry a submenu (context menus only). */
  children?: MenuItem<Label>[];
  onSelect: () => void;
}

/** A text-editing command that the platform runs in the focused field. */
export type NativeEditCommand = "undo" | "redo" | "cut" | "copy" | "paste";
