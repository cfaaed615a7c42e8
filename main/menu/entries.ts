import { type MenuActionId, PRODUCT_NAME } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { MenuRole } from "@quavrelle/shell/api";

/**
 * One line of the menu bar, before translation. An action is its id: names and keys come from the table that all
 * menus share.
 */
export type MenuEntry =
  | MenuActionId
  | "line"
  | { kind: "call"; label: MessageKey; run: () => void }
  | { kind: "submenu"; label: MessageKey | { literal: string }; role?: "help"; items: MenuEntry[] }
  | { kind: "role"; role: Exclude<MenuRole, "help">; label?: MessageKey };

/** What the menu bar offers beside the actions of the page; undefined leaves the item out. */
export interface MenuCalls {
  checkUpdates: (() => void) | undefined;
  openManual: (() => void) | undefined;
  openLogs: () => void;
}

/** The whole menu bar. macOS has a menu of the application and one of its windows beside the others. */
export const menuEntries = (mac: boolean, calls: MenuCalls): MenuEntry[] => [
  ...(mac ? [appMenu(calls)] : []),
  fileMenu(mac),
  editMenu,
  noteMenu,
  barMenu,
  trackMenu,
  playMenu,
  viewMenu,
  ...(mac ? [role("windowMenu")] : []),
  helpMenu(mac, calls),
];

const appMenu = ({ checkUpdates }: MenuCalls) =>
  submenu(
    { literal: PRODUCT_NAME },
    "app.about",
    ...call("menu.app.checkUpdates", checkUpdates),
    "line",
    "app.settings",
    "line",
    role("services"),
    "line",
    role("hide"),
    role("hideOthers"),
    role("unhide"),
    "line",
    role("quit"),
  );

const fileMenu = (mac: boolean) =>
  submenu(
    "menu.file",
    "file.new",
    "file.open",
    "file.close",
    "line",
    "file.save",
    "file.saveAs",
    "line",
    "file.exportGp",
    "file.exportPdf",
    "file.exportMidi",
    "file.exportAudio",
    "file.print",
    ...(mac ? [] : (["line", "app.settings", "line", role("quit", "menu.app.quit")] as const)),
  );

const editMenu = submenu(
  "menu.edit",
  "edit.undo",
  "edit.redo",
  "line",
  "edit.cut",
  "edit.copy",
  "edit.paste",
);

const noteMenu = submenu(
  "menu.note",
  submenu(
    "music.noteValue",
    "note.durWhole",
    "note.durHalf",
    "note.durQuarter",
    "note.durEighth",
    "note.dur16",
    "note.dur32",
    "note.dur64",
    "line",
    "note.durLonger",
    "note.durShorter",
  ),
  "line",
  "note.dot",
  "note.doubleDot",
  "note.tuplet",
  "line",
  "note.rest",
  "line",
  "note.deleteNote",
  "note.insertRest",
  "note.insertBeat",
  "note.deleteBeat",
  "line",
  submenu(
    "menu.note.techniques",
    "note.tie",
    "note.hammerPull",
    "note.slide",
    "note.vibrato",
    "note.wideVibrato",
    "note.bend",
    "note.whammy",
    "line",
    "note.palmMute",
    "note.letRing",
    "note.dead",
    "note.ghost",
    "note.grace",
    "note.accent",
    "note.heavyAccent",
    "note.tenuto",
    "note.staccato",
    "line",
    "note.tapping",
    "note.harmonic",
    "note.ornament",
    "line",
    "note.dynamicsUp",
    "note.dynamicsDown",
  ),
  "line",
  "note.tuner",
  "note.calibrate",
  "note.record",
  "note.audioInput",
);

const barMenu = submenu(
  "menu.bar",
  "bar.insert",
  "bar.delete",
  "line",
  "bar.systemBreak",
  "bar.fillRests",
  "line",
  "bar.section",
  "bar.timeKey",
  "line",
  "bar.fermata",
  "line",
  "bar.repeatStart",
  "bar.repeatEnd",
);

const trackMenu = submenu(
  "menu.track",
  submenu(
    "panel.track.add",
    "track.addStandard",
    "track.addDropD",
    "track.addSevenString",
    "track.addBass",
    "line",
    "track.addDrums",
    "track.addPiano",
    "track.addGrandPiano",
  ),
  "line",
  "track.properties",
  "track.tuning",
  "line",
  "track.moveUp",
  "track.moveDown",
  "line",
  "track.showAll",
  "track.hideFromMulti",
  "line",
  "track.delete",
);

const playMenu = submenu(
  "menu.play",
  "play.playPause",
  "play.fromStart",
  "play.fromCursor",
  "line",
  "play.loop",
  "play.metronome",
  "play.countIn",
  "play.liveInput",
  "line",
  submenu(
    "menu.play.speed",
    "play.speed050",
    "play.speed075",
    "play.speed100",
    "play.speed150",
    "play.speed200",
  ),
);

const viewMenu = submenu(
  "menu.view",
  "view.zoomIn",
  "view.zoomOut",
  "view.zoomReset",
  "line",
  "view.layoutPage",
  "view.layoutHorizontal",
  "line",
  "view.scoreSingle",
  "view.scoreMulti",
  "view.scoreToggle",
  "line",
  "view.nextBarIssue",
  "view.prevBarIssue",
  "line",
  "view.toggleLeftPanel",
  "view.toggleInspector",
  "view.togglePedalboard",
);

const helpMenu = (mac: boolean, { checkUpdates, openManual, openLogs }: MenuCalls): MenuEntry => ({
  kind: "submenu",
  label: "menu.help",
  role: "help",
  items: [
    ...call("menu.help.manual", openManual),
    ...(openManual ? (["line"] as const) : []),
    "help.shortcuts",
    "help.licenses",
    "line",
    ...call("menu.help.openLogs", openLogs),
    ...(mac ? [] : (["line", ...call("menu.app.checkUpdates", checkUpdates), "app.about"] as const)),
  ],
});

function submenu(label: MessageKey | { literal: string }, ...items: MenuEntry[]): MenuEntry {
  return { kind: "submenu", label, items };
}
function role(role: Exclude<MenuRole, "help">, label?: MessageKey): MenuEntry {
  return { kind: "role", role, ...(label && { label }) };
}
function call(label: MessageKey, run: (() => void) | undefined): MenuEntry[] {
  return run ? [{ kind: "call", label, run }] : [];
}
