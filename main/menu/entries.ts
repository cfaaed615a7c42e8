import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { MenuRole } from "@quavrelle/shell/api";

type Label = MessageKey | { literal: string };

/**
 * One line of the menu bar, before translation. An action's key is
 * - "registered": the menu handles it, wherever the focus is;
 * - "page": shown as a shortcut, handled by the page;
 * - "hint": a single key of the page's, shown as part of the label.
 */
export type MenuEntry =
  | { kind: "line" }
  | {
      kind: "action";
      label: Label;
      id: MenuActionId;
      key?: { by: "registered" | "page" | "hint"; text: string };
    }
  | { kind: "call"; label: MessageKey; run: () => void }
  | { kind: "submenu"; label: Label; role?: "help"; items: MenuEntry[] }
  | { kind: "role"; role: Exclude<MenuRole, "help">; label?: MessageKey };

/** What the menu bar offers beside the actions of the page; undefined leaves the item out. */
export interface MenuCalls {
  checkUpdates: (() => void) | undefined;
  openManual: (() => void) | undefined;
  openLogs: () => void;
}

export const productName = "Quavrelle";

const line: MenuEntry = { kind: "line" };
const plain = (label: Label, id: MenuActionId): MenuEntry => ({ kind: "action", label, id });
const keyed =
  (by: "registered" | "page" | "hint") =>
  (label: MessageKey, id: MenuActionId, text: string): MenuEntry => ({
    kind: "action",
    label,
    id,
    key: { by, text },
  });
const reg = keyed("registered");
const web = keyed("page");
const hint = keyed("hint");
const submenu = (label: Label, ...items: MenuEntry[]): MenuEntry => ({ kind: "submenu", label, items });
const role = (role: Exclude<MenuRole, "help">, label?: MessageKey): MenuEntry => ({
  kind: "role",
  role,
  ...(label && { label }),
});
const call = (label: MessageKey, run: (() => void) | undefined): MenuEntry[] =>
  run ? [{ kind: "call", label, run }] : [];

const settings = reg("menu.app.settings", "app.settings", "CmdOrCtrl+,");
const about = plain("menu.app.about", "app.about");

const appMenu = ({ checkUpdates }: MenuCalls) =>
  submenu(
    { literal: productName },
    about,
    ...call("menu.app.checkUpdates", checkUpdates),
    line,
    settings,
    line,
    role("services"),
    line,
    role("hide"),
    role("hideOthers"),
    role("unhide"),
    line,
    role("quit"),
  );

const fileMenu = (mac: boolean) =>
  submenu(
    "menu.file",
    web("key.new", "file.new", "CmdOrCtrl+N"),
    web("key.open", "file.open", "CmdOrCtrl+O"),
    plain("menu.file.close", "file.close"),
    line,
    web("key.save", "file.save", "CmdOrCtrl+S"),
    web("key.saveAs", "file.saveAs", "Shift+CmdOrCtrl+S"),
    line,
    web("key.exportGp", "file.exportGp", "Shift+CmdOrCtrl+E"),
    plain("menu.file.exportPdf", "file.exportPdf"),
    plain("menu.file.exportMidi", "file.exportMidi"),
    plain("menu.file.exportAudio", "file.exportAudio"),
    web("key.print", "file.print", "CmdOrCtrl+P"),
    ...(mac ? [] : [line, settings, line, role("quit", "menu.app.quit")]),
  );

const editMenu = submenu(
  "menu.edit",
  web("key.undo", "edit.undo", "CmdOrCtrl+Z"),
  web("key.redo", "edit.redo", "Shift+CmdOrCtrl+Z"),
  line,
  web("key.cut", "edit.cut", "CmdOrCtrl+X"),
  web("key.copy", "edit.copy", "CmdOrCtrl+C"),
  web("key.paste", "edit.paste", "CmdOrCtrl+V"),
);

const noteMenu = submenu(
  "menu.note",
  submenu(
    "music.noteValue",
    hint("music.duration.whole", "note.durWhole", "⌥1"),
    hint("music.duration.half", "note.durHalf", "⌥2"),
    hint("music.duration.quarter", "note.durQuarter", "⌥3"),
    hint("music.duration.eighth", "note.durEighth", "⌥4"),
    hint("music.duration.sixteenth", "note.dur16", "⌥5"),
    hint("music.duration.thirtySecond", "note.dur32", "⌥6"),
    hint("music.duration.sixtyFourth", "note.dur64", "⌥7"),
    line,
    hint("key.durationLonger", "note.durLonger", "+"),
    hint("key.durationShorter", "note.durShorter", "-"),
  ),
  line,
  hint("key.dot", "note.dot", "."),
  hint("key.doubleDot", "note.doubleDot", "⌥."),
  plain("key.tuplet", "note.tuplet"),
  line,
  hint("key.rest", "note.rest", "R"),
  line,
  web("key.deleteNote", "note.deleteNote", "Backspace"),
  web("key.insertRest", "note.insertRest", "CmdOrCtrl+I"),
  web("key.insertBeatAfter", "note.insertBeat", "Shift+CmdOrCtrl+I"),
  web("key.deleteBeat", "note.deleteBeat", "CmdOrCtrl+Backspace"),
  line,
  submenu(
    "menu.note.techniques",
    hint("key.tie", "note.tie", "T"),
    hint("key.hammerPull", "note.hammerPull", "H"),
    hint("key.slide", "note.slide", "S"),
    hint("key.vibrato", "note.vibrato", "V"),
    hint("key.wideVibrato", "note.wideVibrato", "⌥V"),
    hint("key.bend", "note.bend", "B"),
    hint("key.whammy", "note.whammy", "W"),
    line,
    hint("key.palmMute", "note.palmMute", "P"),
    hint("key.letRing", "note.letRing", "L"),
    hint("key.dead", "note.dead", "X"),
    hint("key.ghost", "note.ghost", "G"),
    hint("key.grace", "note.grace", "⇧G"),
    hint("key.accent", "note.accent", "A"),
    hint("key.heavyAccent", "note.heavyAccent", "⌥A"),
    hint("key.tenuto", "note.tenuto", "⇧A"),
    hint("key.staccato", "note.staccato", "⇧S"),
    line,
    hint("key.tapping", "note.tapping", "⇧T"),
    hint("key.harmonic", "note.harmonic", "⇧H"),
    hint("key.ornament", "note.ornament", "O"),
    line,
    hint("key.dynamicsUp", "note.dynamicsUp", "⇧D"),
    hint("key.dynamicsDown", "note.dynamicsDown", "⌥D"),
  ),
  line,
  plain("panel.palette.tuner", "note.tuner"),
  plain("panel.palette.calibrate", "note.calibrate"),
  plain("panel.palette.record", "note.record"),
  plain("menu.note.audioInput", "note.audioInput"),
);

const barMenu = submenu(
  "menu.bar",
  web("key.insertBar", "bar.insert", "CmdOrCtrl+B"),
  web("key.deleteBar", "bar.delete", "Shift+CmdOrCtrl+B"),
  line,
  web("key.systemBreak", "bar.systemBreak", "CmdOrCtrl+Return"),
  plain("menu.bar.fillRests", "bar.fillRests"),
  line,
  web("key.section", "bar.section", "Shift+CmdOrCtrl+M"),
  plain("menu.bar.timeKey", "bar.timeKey"),
  line,
  hint("key.fermata", "bar.fermata", "F"),
  line,
  plain("menu.bar.repeatStart", "bar.repeatStart"),
  plain("menu.bar.repeatEnd", "bar.repeatEnd"),
);

const trackMenu = submenu(
  "menu.track",
  submenu(
    "panel.track.add",
    plain("panel.track.preset.standard", "track.addStandard"),
    plain("panel.track.preset.dropD", "track.addDropD"),
    plain("panel.track.preset.sevenString", "track.addSevenString"),
    plain("panel.track.preset.bass", "track.addBass"),
    line,
    plain("panel.track.preset.drums", "track.addDrums"),
    plain("panel.track.preset.piano", "track.addPiano"),
    plain("panel.track.preset.grandPiano", "track.addGrandPiano"),
  ),
  line,
  plain("menu.track.properties", "track.properties"),
  plain("menu.track.tuning", "track.tuning"),
  line,
  plain("panel.track.moveUp", "track.moveUp"),
  plain("panel.track.moveDown", "track.moveDown"),
  line,
  plain("menu.track.showAll", "track.showAll"),
  plain("menu.track.hideFromMulti", "track.hideFromMulti"),
  line,
  plain("menu.track.delete", "track.delete"),
);

const playMenu = submenu(
  "menu.play",
  web("key.playPause", "play.playPause", "Space"),
  web("key.playFromStart", "play.fromStart", "Shift+Space"),
  web("key.playFromCursor", "play.fromCursor", "Return"),
  line,
  reg("menu.play.loop", "play.loop", "CmdOrCtrl+L"),
  plain("menu.play.metronome", "play.metronome"),
  plain("menu.play.countIn", "play.countIn"),
  plain("pedal.live.label", "play.liveInput"),
  line,
  submenu(
    "menu.play.speed",
    plain({ literal: "×0.50" }, "play.speed050"),
    plain({ literal: "×0.75" }, "play.speed075"),
    plain("menu.play.speedNormal", "play.speed100"),
    plain({ literal: "×1.50" }, "play.speed150"),
    plain({ literal: "×2.00" }, "play.speed200"),
  ),
);

const viewMenu = (mac: boolean) => {
  const issueKeys = mac ? "CmdOrCtrl+Alt" : "Alt+Shift";
  return submenu(
    "menu.view",
    reg("menu.view.zoomIn", "view.zoomIn", "CmdOrCtrl+="),
    reg("menu.view.zoomOut", "view.zoomOut", "CmdOrCtrl+-"),
    reg("menu.view.zoomReset", "view.zoomReset", "CmdOrCtrl+0"),
    line,
    plain("menu.view.layoutPage", "view.layoutPage"),
    plain("menu.view.layoutHorizontal", "view.layoutHorizontal"),
    line,
    plain("menu.view.scoreSingle", "view.scoreSingle"),
    plain("menu.view.scoreMulti", "view.scoreMulti"),
    web("key.toggleScoreView", "view.scoreToggle", "CmdOrCtrl+Shift+T"),
    line,
    web("key.nav.nextBarIssue", "view.nextBarIssue", `${issueKeys}+Right`),
    web("key.nav.prevBarIssue", "view.prevBarIssue", `${issueKeys}+Left`),
    line,
    plain("menu.view.toggleLeftPanel", "view.toggleLeftPanel"),
    plain("menu.view.toggleInspector", "view.toggleInspector"),
    web("key.toggleBottomPanel", "view.togglePedalboard", "CmdOrCtrl+E"),
  );
};

const helpMenu = (mac: boolean, { checkUpdates, openManual, openLogs }: MenuCalls): MenuEntry => ({
  kind: "submenu",
  label: "menu.help",
  role: "help",
  items: [
    ...call("menu.help.manual", openManual),
    ...(openManual ? [line] : []),
    plain("menu.help.shortcuts", "help.shortcuts"),
    plain("dialog.licenses.title", "help.licenses"),
    line,
    ...call("menu.help.openLogs", openLogs),
    ...(mac ? [] : [line, ...call("menu.app.checkUpdates", checkUpdates), about]),
  ],
});

/** The whole menu bar. macOS has a menu of the application and one of its windows beside the others. */
export const menuEntries = (mac: boolean, calls: MenuCalls): MenuEntry[] => [
  ...(mac ? [appMenu(calls)] : []),
  fileMenu(mac),
  editMenu,
  noteMenu,
  barMenu,
  trackMenu,
  playMenu,
  viewMenu(mac),
  ...(mac ? [role("windowMenu")] : []),
  helpMenu(mac, calls),
];
