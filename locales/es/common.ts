/*
 * Supplies the Spanish text for shared buttons, the untitled song name and the file-type filters,
 * as one flat table checked at compile time against a type built from the English one.
 */
import type { Translation } from "../catalogue.ts";
import type { common as english } from "../en/common.ts";
import { untitled } from "../untitled.ts";

/**
 * The song.untitled text is read from untitled.es as the module loads, so a new wording for it
 * belongs in untitled.ts. {label} is ordinary text at this point: it may move within the sentence
 * but must keep its spelling.
 */
export const common = {
  "common.ok": "OK",
  "common.cancel": "Cancelar",
  "common.close": "Cerrar",
  "common.opensInBrowser": "Se abre en el navegador",
  "common.delete": "Eliminar",
  "common.save": "Guardar",
  "common.apply": "Aplicar",
  "common.add": "Añadir",
  "common.none": "Ninguno",
  "common.increase": "Aumentar",
  "common.decrease": "Disminuir",
  "common.chooseKind": "Elegir el tipo de {label}",
  "song.untitled": untitled.es,
  "file.filter.gp": "Tablatura (.gp)",
  "file.filter.gpOpen": "Tablatura (.gp / .gpx)",
  "file.filter.midi": "MIDI (.mid)",
  "file.filter.wav": "Audio WAV (.wav)",
  "file.filter.supported": "Archivos compatibles",
} satisfies Translation<typeof english>;
