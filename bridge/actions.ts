import type { MessageKey, Translator } from "@quavrelle/i18n";
import { formatCombo, isApplePlatform, runtimePlatform } from "./combos.ts";
import { PRODUCT_NAME } from "./version.ts";

/** What an action is called: a message, or the same text in every language. */
type Label = MessageKey | { readonly literal: string };

/** Key combos (see `combos.ts`), the one to show first. */
type Keys = readonly string[] | { readonly apple: readonly string[]; readonly elsewhere: readonly string[] };

interface Action {
  readonly label: Label;
  readonly keys: Keys;
  /** Always, with a document open, or only while that doesn't play. */
  readonly when: "always" | "inDocument" | "stopped";
  /** The menu bar answers the keys, wherever the focus is. All others belong to the score. */
  readonly isMenuKey?: true;
  /** It goes on for as long as its key is held. All else happens once: most of it would only flicker on and off. */
  readonly isRepeated?: true;
}

/**
 * Everything that a menu, a key or a button can ask of the document window. Menu bar, context menu, key map and
 * tooltips take names, keys and conditions from here, and lists of shortcuts the order.
 */
const ACTIONS = {
  "note.deleteNote": stopped("key.deleteNote", "Delete", "Backspace"),
  "note.deleteBeat": held(stopped("key.deleteBeat", "Mod+Delete", "Mod+Backspace")),
  "note.insertRest": held(stopped("key.insertRest", "Mod+i")),
  "note.insertBeat": held(stopped("key.insertBeatAfter", "Mod+Shift+i")),
  "note.durLonger": held(stopped("key.durationLonger", "+")),
  "note.durShorter": held(stopped("key.durationShorter", "-")),
  "note.durWhole": stopped("music.duration.whole", "Alt+1"),
  "note.durHalf": stopped("music.duration.half", "Alt+2"),
  "note.durQuarter": stopped("music.duration.quarter", "Alt+3"),
  "note.durEighth": stopped("music.duration.eighth", "Alt+4"),
  "note.dur16": stopped("music.duration.sixteenth", "Alt+5"),
  "note.dur32": stopped("music.duration.thirtySecond", "Alt+6"),
  "note.dur64": stopped("music.duration.sixtyFourth", "Alt+7"),
  "note.dot": stopped("key.dot", "."),
  "note.doubleDot": stopped("key.doubleDot", "Alt+."),
  "note.tuplet": stopped("key.tuplet", "Alt+t"),
  "note.rest": stopped("key.rest", "r"),
  "note.tie": stopped("key.tie", "t"),
  "note.hammerPull": stopped("key.hammerPull", "h"),
  "note.slide": stopped("key.slide", "s"),
  "note.vibrato": stopped("key.vibrato", "v"),
  "note.wideVibrato": stopped("key.wideVibrato", "Alt+v"),
  "note.bend": stopped("key.bend", "b"),
  "note.whammy": stopped("key.whammy", "w"),
  "note.palmMute": stopped("key.palmMute", "p"),
  "note.letRing": stopped("key.letRing", "l"),
  "note.dead": stopped("key.dead", "x"),
  "note.ghost": stopped("key.ghost", "g"),
  "note.grace": stopped("key.grace", "Shift+g"),
  "note.accent": stopped("key.accent", "a"),
  "note.heavyAccent": stopped("key.heavyAccent", "Alt+a"),
  "note.tenuto": stopped("key.tenuto", "Shift+a"),
  "note.staccato": stopped("key.staccato", "Shift+s"),
  "note.tapping": stopped("key.tapping", "Shift+t"),
  "note.harmonic": stopped("key.harmonic", "Shift+h"),
  "note.ornament": stopped("key.ornament", "o"),
  "note.dynamicsUp": held(stopped("key.dynamicsUp", "Shift+d")),
  "note.dynamicsDown": held(stopped("key.dynamicsDown", "Alt+d")),
  "note.audioInput": inDocument("menu.note.audioInput"),
  "note.tuner": inDocument("panel.palette.tuner"),
  "note.calibrate": inDocument("panel.palette.calibrate"),
  "note.record": inDocument("panel.palette.record"),

  "beat.text": stopped("menu.beat.text"),
  "beat.chord": stopped("menu.beat.chord"),
  "beat.lyrics": stopped("menu.beat.lyrics"),

  "bar.insert": held(stopped("key.insertBar", "Mod+b")),
  "bar.delete": held(stopped("key.deleteBar", "Mod+Shift+b")),
  "bar.fermata": stopped("key.fermata", "f"),
  "bar.section": stopped("key.section", "Mod+Shift+m"),
  "bar.timeKey": stopped("menu.bar.timeKey"),
  "bar.fillRests": stopped("menu.bar.fillRests"),
  "bar.repeatStart": stopped("menu.bar.repeatStart"),
  "bar.repeatEnd": stopped("menu.bar.repeatEnd"),

  "edit.copy": inDocument("key.copy", "Mod+c"),
  "edit.cut": stopped("key.cut", "Mod+x"),
  "edit.paste": held(stopped("key.paste", "Mod+v")),
  "edit.undo": held(stopped("key.undo", "Mod+z")),
  "edit.redo": held(stopped("key.redo", "Mod+Shift+z")),

  "file.new": always("key.new", "Mod+n"),
  "file.open": always("key.open", "Mod+o"),
  "file.save": inDocument("key.save", "Mod+s"),
  "file.saveAs": inDocument("key.saveAs", "Mod+Shift+s"),
  "file.exportGp": inDocument("key.exportGp", "Mod+Shift+e"),
  "file.exportPdf": inDocument("menu.file.exportPdf"),
  "file.exportMidi": inDocument("menu.file.exportMidi"),
  "file.exportAudio": inDocument("menu.file.exportAudio"),
  "file.print": inDocument("key.print", "Mod+p"),
  "file.close": inDocument("menu.file.close"),

  "play.playPause": inDocument("key.playPause", "Space"),
  "play.fromStart": inDocument("key.playFromStart", "Shift+Space"),
  "play.fromCursor": inDocument("key.playFromCursor", "Enter"),
  "play.loop": byMenu(inDocument("menu.play.loop", "Mod+l")),
  "play.metronome": inDocument("menu.play.metronome"),
  "play.countIn": inDocument("menu.play.countIn"),
  "play.liveInput": inDocument("pedal.live.label"),
  "play.speed050": inDocument({ literal: "×0.50" }),
  "play.speed075": inDocument({ literal: "×0.75" }),
  "play.speed100": inDocument("menu.play.speedNormal"),
  "play.speed150": inDocument({ literal: "×1.50" }),
  "play.speed200": inDocument({ literal: "×2.00" }),

  "track.properties": inDocument("menu.track.properties"),
  "track.tuning": stopped("menu.track.tuning"),
  "track.moveUp": stopped("panel.track.moveUp"),
  "track.moveDown": stopped("panel.track.moveDown"),
  "track.delete": stopped("menu.track.delete"),
  "track.hideFromMulti": stopped("menu.track.hideFromMulti"),
  "track.showAll": inDocument("menu.track.showAll"),
  "track.addStandard": stopped("panel.track.preset.standard"),
  "track.addDropD": stopped("panel.track.preset.dropD"),
  "track.addSevenString": stopped("panel.track.preset.sevenString"),
  "track.addBass": stopped("panel.track.preset.bass"),
  "track.addDrums": stopped("panel.track.preset.drums"),
  "track.addPiano": stopped("panel.track.preset.piano"),
  "track.addGrandPiano": stopped("panel.track.preset.grandPiano"),

  "bar.systemBreak": stopped("key.systemBreak", "Mod+Enter"),
  "view.togglePedalboard": always("key.toggleBottomPanel", "Mod+e"),
  "view.toggleLeftPanel": always("menu.view.toggleLeftPanel"),
  "view.toggleInspector": always("menu.view.toggleInspector"),
  "view.scoreSingle": inDocument("menu.view.scoreSingle"),
  "view.scoreMulti": inDocument("menu.view.scoreMulti"),
  "view.scoreToggle": inDocument("key.toggleScoreView", "Mod+Shift+t"),
  "view.nextBarIssue": {
    ...held(inDocument("key.nav.nextBarIssue")),
    keys: { apple: ["Mod+Alt+ArrowRight"], elsewhere: ["Alt+Shift+ArrowRight"] },
  },
  "view.prevBarIssue": {
    ...held(inDocument("key.nav.prevBarIssue")),
    keys: { apple: ["Mod+Alt+ArrowLeft"], elsewhere: ["Alt+Shift+ArrowLeft"] },
  },
  "view.layoutPage": always("menu.view.layoutPage"),
  "view.layoutHorizontal": always("menu.view.layoutHorizontal"),
  "view.zoomIn": byMenu(always("menu.view.zoomIn", "Mod+=")),
  "view.zoomOut": byMenu(always("menu.view.zoomOut", "Mod+-")),
  "view.zoomReset": byMenu(always("menu.view.zoomReset", "Mod+0")),

  "app.settings": byMenu(always("menu.app.settings", "Mod+,")),
  "app.about": always("menu.app.about"),
  "help.shortcuts": always("menu.help.shortcuts"),
  "help.licenses": always("dialog.licenses.title"),
} as const satisfies Readonly<Record<string, Action>>;

export type MenuActionId = keyof typeof ACTIONS;

export const MENU_ACTION_IDS = Object.keys(ACTIONS) as readonly MenuActionId[];

const recordOf = (id: MenuActionId): Action => ACTIONS[id];

export function actionLabel(id: MenuActionId, translate: Translator["t"]): string {
  const { label } = recordOf(id);
  return typeof label === "string" ? translate(label, { app: PRODUCT_NAME }) : label.literal;
}

/** The message that names the action; null where its name is the same in every language. */
export function actionLabelKey(id: MenuActionId): MessageKey | null {
  const { label } = recordOf(id);
  return typeof label === "string" ? label : null;
}

/** The combos that call the action, the one to show first. */
export function actionKeys(id: MenuActionId, platform = runtimePlatform()): readonly string[] {
  const { keys } = recordOf(id);
  if (!("apple" in keys)) return keys;
  return isApplePlatform(platform) ? keys.apple : keys.elsewhere;
}

/** The shortcut as menus and hints show it; undefined when there is none. */
export function actionShortcut(id: MenuActionId): string | undefined {
  const [combo] = actionKeys(id);
  return combo === undefined ? undefined : formatCombo(combo);
}

/** Whether the menu bar answers the action's keys itself. */
export const isMenuKey = (id: MenuActionId): boolean => recordOf(id).isMenuKey === true;

/** Whether the action goes on for as long as its key is held. */
export const isRepeated = (id: MenuActionId): boolean => recordOf(id).isRepeated === true;

/** Whether the window is in a state for the action at all; the song may still give it nothing to do. */
export function isActionAllowed(
  id: MenuActionId,
  { isDocumentOpen = true, isPlaying }: { readonly isDocumentOpen?: boolean; readonly isPlaying: boolean },
): boolean {
  const { when } = recordOf(id);
  return when === "always" || (isDocumentOpen && (when === "inDocument" || !isPlaying));
}

/** A text-editing command that the platform runs in the focused field. */
export type NativeEditCommand = "undo" | "redo" | "cut" | "copy" | "paste";

/*
 * Rows of the table: allowed always, with a document open, or only while that doesn't play.
 */

function always(label: Label, ...keys: readonly string[]): Action {
  return { label, keys, when: "always" };
}

function inDocument(label: Label, ...keys: readonly string[]): Action {
  return { label, keys, when: "inDocument" };
}

function stopped(label: Label, ...keys: readonly string[]): Action {
  return { label, keys, when: "stopped" };
}

function held(action: Action): Action {
  return { ...action, isRepeated: true };
}

function byMenu(action: Action): Action {
  return { ...action, isMenuKey: true };
}
