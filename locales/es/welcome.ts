import type { Translation } from "../catalogue.ts";
import { counted } from "../counted.ts";
import type { welcome as english } from "../en/welcome.ts";

export const welcome = {
  "welcome.tagline": "Escribe tu música y óyela sonar",
  "welcome.formats": "Compatible: .quavrelle / .gp (Guitar Pro 7–8) / .gpx (Guitar Pro 6)",
  "welcome.new.title": "Nuevo",
  "welcome.new.primaryName": "Guitarra eléctrica",
  "welcome.new.primarySub": "6 cuerdas / Estándar E",
  "welcome.preset.dropD": "Drop D",
  "welcome.preset.bass": "Bajo",
  "welcome.preset.sevenString": "7 cuerdas",
  "welcome.open.name": "Abrir…",
  "welcome.open.sub": "Abrir un proyecto o importar un archivo",
  "welcome.samples.title": "Partituras de ejemplo",
  "welcome.samples.note":
    "Se abre como una canción nueva (al guardar se crea un archivo aparte, así que el ejemplo no se toca).",
  "welcome.recent.title": "Archivos recientes",
  "welcome.recent.count": counted("{count} archivo", "{count} archivos"),
  "welcome.recent.empty": "Todavía nada",
  "welcome.recent.emptyHint": "Aquí aparecerán las canciones que abras o guardes",
  "welcome.recent.hintSelect": "Seleccionar",
  "welcome.recent.hintOpen": "Abrir",
  "welcome.recent.autosaveNote": "El guardado automático protege tu trabajo",
  "welcome.recent.today": "Hoy {time}",
  "welcome.recent.yesterday": "Ayer {time}",
  "welcome.recovery.title": "Tu trabajo anterior sigue aquí",
  "welcome.recovery.summary": counted(
    "{count} cambio sin guardar (último guardado {time})",
    "{count} cambios sin guardar (último guardado {time})",
  ),
  "welcome.recovery.discard": "Descartar",
  "welcome.recovery.discardTitle": "¿Descartar este trabajo para siempre?",
  "welcome.recovery.discardMessage": "Se eliminarán estos cambios sin guardar.",
  "welcome.recovery.restore": "Restaurar",
  "welcome.recovery.dismiss": "Más tarde (cerrar)",
  "welcome.recovery.changedFile":
    "El archivo ha cambiado desde que empezaste este trabajo: se guardó el {time}. Se queda como está hasta que guardes encima el trabajo anterior.",
  "welcome.telemetry.title": "Quavrelle envía datos de uso anónimos",
  "welcome.telemetry.body":
    "Solo cuenta cosas como la frecuencia con que usas una función; nunca tus partituras, nombres de archivo ni títulos de canciones. Puedes desactivarlo en Ajustes › General.",
  "welcome.telemetry.openSettings": "Abrir Ajustes",
  "welcome.sample.scarletEngine": "Banda de rock con piano — A menor, 132 BPM, 57 compases",
  "welcome.sample.rosewoodLetters": "Guitarra sola neo-soul — E mayor, 72 BPM, 48 compases",
  "welcome.sample.lagrima": "F. Tárrega, guitarra clásica — E mayor, 3/4, 16 compases",
} satisfies Translation<typeof english>;
