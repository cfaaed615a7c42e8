/*
 * Supplies the Brazilian Portuguese text for shared buttons, file type filters and the untitled
 * song name, as one flat table checked at compile time against the English one.
 */
import type { Translation } from "../catalogue.ts";
import type { common as english } from "../en/common.ts";
import { untitled } from "../untitled.ts";

/**
 * Braces mark a slot, so {label} must stay spelled as it is while the words around it may move.
 * The untitled name is read from a table indexed by locale, so a new wording belongs there. The
 * two tablature filters differ on purpose: one lists .gp alone, the other also .gpx.
 */
export const common = {
  "common.ok": "OK",
  "common.cancel": "Cancelar",
  "common.close": "Fechar",
  "common.opensInBrowser": "Abre no navegador",
  "common.delete": "Excluir",
  "common.save": "Salvar",
  "common.apply": "Aplicar",
  "common.add": "Adicionar",
  "common.none": "Nenhum",
  "common.increase": "Aumentar",
  "common.decrease": "Diminuir",
  "common.chooseKind": "Escolher o tipo de {label}",
  "song.untitled": untitled["pt-BR"],
  "file.filter.gp": "Tablatura (.gp)",
  "file.filter.gpOpen": "Tablatura (.gp / .gpx)",
  "file.filter.midi": "MIDI (.mid)",
  "file.filter.wav": "Áudio WAV (.wav)",
  "file.filter.supported": "Arquivos compatíveis",
} satisfies Translation<typeof english>;
