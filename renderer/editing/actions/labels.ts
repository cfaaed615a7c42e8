import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";

/** What an action is called: a message, or the same text in every language. */
export type ActionLabel = { readonly key: MessageKey } | { readonly literal: string };

/** The names of the actions that no key does. All others are called as their shortcut is. */
export const MENU_ACTION_LABELS: Partial<Readonly<Record<MenuActionId, ActionLabel>>> = {
  "file.close": { key: "menu.file.close" },
  "file.exportPdf": { key: "menu.file.exportPdf" },
  "file.exportMidi": { key: "menu.file.exportMidi" },
  "file.exportAudio": { key: "menu.file.exportAudio" },

  "note.audioInput": { key: "menu.note.audioInput" },
  "note.tuner": { key: "panel.palette.tuner" },
  "note.calibrate": { key: "panel.palette.calibrate" },
  "note.record": { key: "panel.palette.record" },

  "beat.text": { key: "menu.beat.text" },
  "beat.chord": { key: "menu.beat.chord" },
  "beat.lyrics": { key: "menu.beat.lyrics" },

  "bar.timeKey": { key: "menu.bar.timeKey" },
  "bar.repeatStart": { key: "menu.bar.repeatStart" },
  "bar.repeatEnd": { key: "menu.bar.repeatEnd" },
  "bar.fillRests": { key: "menu.bar.fillRests" },

  "track.hideFromMulti": { key: "menu.track.hideFromMulti" },
  "track.showAll": { key: "menu.track.showAll" },
  "track.addStandard": { key: "panel.track.preset.standard" },
  "track.addDropD": { key: "panel.track.preset.dropD" },
  "track.addSevenString": { key: "panel.track.preset.sevenString" },
  "track.addBass": { key: "panel.track.preset.bass" },
  "track.addDrums": { key: "panel.track.preset.drums" },
  "track.addPiano": { key: "panel.track.preset.piano" },
  "track.addGrandPiano": { key: "panel.track.preset.grandPiano" },
  "track.properties": { key: "menu.track.properties" },
  "track.tuning": { key: "menu.track.tuning" },
  "track.moveUp": { key: "panel.track.moveUp" },
  "track.moveDown": { key: "panel.track.moveDown" },
  "track.delete": { key: "menu.track.delete" },

  "play.loop": { key: "menu.play.loop" },
  "play.metronome": { key: "menu.play.metronome" },
  "play.countIn": { key: "menu.play.countIn" },
  "play.liveInput": { key: "pedal.live.label" },
  "play.speed050": { literal: "×0.50" },
  "play.speed075": { literal: "×0.75" },
  "play.speed100": { key: "menu.play.speedNormal" },
  "play.speed150": { literal: "×1.50" },
  "play.speed200": { literal: "×2.00" },

  "view.zoomIn": { key: "menu.view.zoomIn" },
  "view.zoomOut": { key: "menu.view.zoomOut" },
  "view.zoomReset": { key: "menu.view.zoomReset" },
  "view.layoutPage": { key: "menu.view.layoutPage" },
  "view.layoutHorizontal": { key: "menu.view.layoutHorizontal" },
  "view.scoreSingle": { key: "menu.view.scoreSingle" },
  "view.scoreMulti": { key: "menu.view.scoreMulti" },
  "view.toggleLeftPanel": { key: "menu.view.toggleLeftPanel" },
  "view.toggleInspector": { key: "menu.view.toggleInspector" },

  "app.settings": { key: "menu.app.settings" },
  "app.about": { key: "menu.app.about" },
  "help.shortcuts": { key: "menu.help.shortcuts" },
  "help.licenses": { key: "dialog.licenses.title" },
};
