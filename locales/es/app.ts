import type { Translation } from "../catalogue.ts";
import type { app as english } from "../en/app.ts";

export const app = {
  "app.toolbar.new": "Nuevo",
  "app.toolbar.open": "Abrir…",
  "app.toolbar.save": "Guardar",
  "app.toolbar.saveDirty": "Guardar (cambios sin guardar)",
  "app.toolbar.exportGp": "Exportar como .gp",
  "app.toolbar.printPdf": "Exportar PDF / Imprimir",
  "app.toolbar.undo": "Deshacer",
  "app.toolbar.redo": "Rehacer",
  "app.toolbar.undoWith": "Deshacer: {label}",
  "app.toolbar.redoWith": "Rehacer: {label}",
  "app.toolbar.zoom": "Zoom",
  "app.toolbar.layout": "Diseño",
  "app.toolbar.layoutPage": "Página",
  "app.toolbar.layoutHorizontal": "Desplazamiento horizontal",
  "app.toolbar.scoreView": "Vista de la partitura",
  "app.toolbar.scoreSingle": "Una pista",
  "app.toolbar.scoreMulti": "Varias pistas",
  "app.toolbar.toggleLeftPanel": "Mostrar/ocultar el panel izquierdo (pistas, historial de edición)",
  "app.toolbar.toggleBottomPanel": "Mostrar/ocultar el panel inferior (pedalera, diapasón, avisos)",
  "app.toolbar.toggleInspector": "Mostrar/ocultar el inspector",
  "app.error.banner": "Error: {detail}",
  "app.error.saveFailed": "No se pudo guardar: {detail}",
  "app.error.autosaveFailed": "No se pudo guardar automáticamente: {detail}",
  "app.error.sampleNotFound": "No se encontró la partitura de ejemplo: {id}",
  "app.error.sampleLoadFailed": "No se pudo cargar la partitura de ejemplo: {detail}",
  "app.error.drawFailed":
    "No se puede dibujar esta canción. No se ha perdido nada: puedes guardarla o deshacer el último cambio.",
  "app.error.exportGpFailed": "No se pudo exportar a .gp: {detail}",
  "app.error.exportMidiFailed": "No se pudo exportar a MIDI: {detail}",
  "app.error.exportAudioFailed": "No se pudo exportar a WAV: {detail}",
  "app.error.exportWhilePlaying": "Detén la reproducción antes de exportar.",
  "app.error.noSong": "Para esto hace falta una canción. Crea una o abre antes un archivo.",
  "app.error.pasteMisfit":
    "Las cuerdas, las teclas y la batería solo admiten notas de su propio tipo; no se ha pegado nada.",
  "app.error.pasteStrings":
    "El instrumento no tiene las cuerdas de las notas copiadas, así que no se pegó nada.",
  "app.error.pasteSomeStrings":
    "Al instrumento le faltan algunas cuerdas de las notas copiadas, así que se omitieron las notas de esas cuerdas.",
  "app.error.noSoundDevice":
    "Ningún dispositivo de sonido responde, por lo que no se oye nada. Conecta unos altavoces o auriculares: el sonido volverá solo.",
  "app.error.pdfExportFailed": "No se pudo exportar el PDF: {detail}",
  "app.error.printFailed": "No se pudo imprimir: {detail}",
  "app.error.restoreFailed": "No se pudo restaurar: {detail}",
  "app.error.legacyGpUnsupported":
    "Este formato (.gp3 / .gp4 / .gp5) no se puede abrir. Conviértelo a .gp con Guitar Pro 8 y vuelve a abrirlo.",
  "app.error.unreadableGp": "El archivo está dañado o no es un archivo de Guitar Pro.",
  "app.error.unreadableSong": "Este archivo está dañado o no es una canción de Quavrelle.",
  "app.error.unfitSong": "Esta canción tiene un error y no se puede abrir. {detail}",
  "app.error.endlessSong": "La canción no termina nunca: sus repeticiones y saltos dan vueltas en círculo.",
  "app.error.neverPlayed": "La canción nunca llega a este compás.",
  "app.error.songTooLong": "La canción es demasiado larga para reproducirla.",
  "app.error.wavTooLong": "La canción es demasiado larga para un archivo WAV.",
  "app.error.exportBusy":
    "Todavía se está creando otro archivo de audio. Vuelve a intentarlo cuando termine.",
  "app.error.restarted": "La ventana ha tenido que reiniciarse, quizá por falta de memoria.",
  "app.error.recoveryGone": "El guardado automático ya no está disponible.",
  "app.error.newerFormatVersion":
    "Este archivo se guardó con una versión más reciente de Quavrelle. Actualiza la aplicación y vuelve a abrirlo.",
  "app.confirm.exporting.title": "Hay una exportación en curso",
  "app.confirm.exporting.message": "La ventana se cerrará en cuanto se haya escrito el archivo.",
  "app.confirm.exporting.close": "Cerrar ahora",
  "app.confirm.deleteTrack.title": "Eliminar pista",
  "app.confirm.deleteTrack.message": "¿Eliminar la pista “{name}”?",
  "app.confirm.deleteTrack.staves": "¿Eliminar “{name}” con todos sus pentagramas?",
  "app.crash.title": "Quavrelle encontró un problema",
  "app.crash.body":
    "No se pudo mostrar la pantalla por un error inesperado. Si se escribió un guardado automático, puedes restaurar los cambios sin guardar desde la pantalla de bienvenida.",
  "app.crash.backToWelcome": "Volver a la pantalla de bienvenida",
  "app.scoreMenu.a11y": "Editar",
} satisfies Translation<typeof english>;
