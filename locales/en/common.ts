import type { Messages } from "../catalogue.ts";
import { untitled } from "../untitled.ts";

export const common = {
  "common.ok": "OK",
  "common.cancel": "Cancel",
  "common.close": "Close",
  "common.opensInBrowser": "Opens in your browser",
  "common.delete": "Delete",
  "common.save": "Save",
  "common.apply": "Apply",
  "common.add": "Add",
  "common.none": "None",
  "common.increase": "Increase",
  "common.decrease": "Decrease",
  "common.chooseKind": "Choose the {label} type",
  "song.untitled": untitled.en,
  "file.filter.gp": "Tab (.gp)",
  "file.filter.gpOpen": "Tab (.gp / .gpx)",
  "file.filter.midi": "MIDI (.mid)",
  "file.filter.wav": "WAV audio (.wav)",
  "file.filter.supported": "Supported Files",
} satisfies Messages;
