/*
 * Gives the Spanish text for the pedalboard panel: pedal models and their knobs, presets with
 * their import errors, live input through the board, and the scope a board belongs to. Model keys
 * follow family, variant, then name or description, so a variant needs both entries to be
 * complete. Knob labels are kept apart from the models under pedal.param, which lets one word
 * serve several pedals. The scope texts describe a fallback order that the wording has to keep
 * distinct: a track's own board, then the song's board for that sound, then the app default, then
 * the factory board.
 */
import type { Translation } from "../catalogue.ts";
import type { pedal as english } from "../en/pedal.ts";

/**
 * Each way back in the scope texts goes one level down: revert drops the track's board for the
 * song's, revertSong drops the song's for the app default, and resetAppDefault returns to the
 * factory one. The songInherited texts also warn that editing an inherited board records it in the
 * song. The eq knobs have their own keys because their wording differs: eq.low is "Bajos" where
 * bass is "Graves". Among the import errors, only read carries a {detail}; the 1 MB in too-large
 * is fixed text, so it must be edited by hand if the limit changes. readoutSuffix starts at the
 * unit, leaving the level figure to come before it: latency 12 gives "dB | Latencia 12 ms".
 */
export const pedal = {
  "pedal.model.ampsim.standard.name": "Amplificador",
  "pedal.model.ampsim.standard.description":
    "Amplificador polivalente con tres etapas de saturación y control de tonos",
  "pedal.model.ampsim.brit.name": "Amplificador británico",
  "pedal.model.ampsim.brit.description":
    "Crunch británico con los medios agudos por delante. Satura pronto y con aspereza",
  "pedal.model.ampsim.us.name": "Amplificador limpio americano",
  "pedal.model.ampsim.us.description": "Limpio con mucho margen. Medios hundidos y agudos cristalinos",
  "pedal.model.ampsim.higain.name": "Amplificador de alta ganancia",
  "pedal.model.ampsim.higain.description":
    "Cuatro etapas de saturación con graves firmes. Sustain denso para riffs y solos modernos",
  "pedal.model.ampsim.bass.name": "Amplificador de bajo",
  "pedal.model.ampsim.bass.description":
    "Dos etapas de saturación suave y un control de tonos centrado en los medios graves. Conserva el cuerpo grave del bajo",
  "pedal.model.cabinet.standard.name": "Pantalla",
  "pedal.model.cabinet.standard.description":
    "Resonancia de la pantalla de altavoces (convolución con IR procedural)",
  "pedal.model.chorus.standard.name": "Chorus",
  "pedal.model.chorus.standard.description":
    "Retardo modulado a dos voces. El brillo clásico del sonido limpio",
  "pedal.model.compressor.standard.name": "Compresor",
  "pedal.model.compressor.standard.description":
    "Compresor de tipo estudio. Iguala los golpes de púa y estabiliza el nivel antes de la etapa de drive",
  "pedal.model.delay.standard.name": "Delay",
  "pedal.model.delay.standard.description":
    "Delay con realimentación de voz analógica que se oscurece en cada repetición",
  "pedal.model.distortion.standard.name": "Distorsión",
  "pedal.model.distortion.standard.description":
    "Recorte duro en dos etapas. Densa y mordiente, para riffs y solos",
  "pedal.model.distortion.yellow.name": "Distorsión amarilla",
  "pedal.model.distortion.yellow.description":
    "Recorte asimétrico seguido de recorte duro. Áspera y rica en armónicos",
  "pedal.model.distortion.fuzz.name": "Fuzz",
  "pedal.model.distortion.fuzz.description":
    "Distorsión con puerta de ruido, aplastada por completo. Chisporrotea como velcro cuando la nota se apaga",
  "pedal.model.eq3.standard.name": "EQ de 3 bandas",
  "pedal.model.eq3.standard.description":
    "Ecualizador de tres bandas con frecuencia de medios ajustable. Da forma al sonido en cualquier punto de la cadena",
  "pedal.model.modulation.phaser.name": "Phaser",
  "pedal.model.modulation.phaser.description":
    "Las muescas de los filtros todo-paso recorren el sonido. Un remolino lento y líquido",
  "pedal.model.modulation.flanger.name": "Flanger",
  "pedal.model.modulation.flanger.description":
    "Barrido de un retardo muy corto con realimentación. El silbido metálico de un avión a reacción",
  "pedal.model.modulation.tremolo.name": "Trémolo",
  "pedal.model.modulation.tremolo.description":
    "Hace latir el volumen. El pulso de los amplificadores vintage",
  "pedal.model.overdrive.standard.name": "Overdrive",
  "pedal.model.overdrive.standard.description":
    "Recorte suave tanh directo. La base desde el crunch hasta el lead",
  "pedal.model.overdrive.transparent.name": "Overdrive transparente",
  "pedal.model.overdrive.transparent.description":
    "Recorte suave que antes quita los graves. Mantiene nítidos el ataque de la púa y los acordes",
  "pedal.model.reverb.hall.name": "Reverb de sala",
  "pedal.model.reverb.hall.description":
    "Cola amplia de sala (IR procedural). La opción de siempre para dar profundidad",
  "pedal.model.reverb.plate.name": "Reverb de placa",
  "pedal.model.reverb.plate.description":
    "Cola densa y brillante de tipo placa. Nítida y presente, un clásico de estudio",
  "pedal.model.reverb.spring.name": "Reverb de muelles",
  "pedal.model.reverb.spring.description":
    "El rebote disperso de unos muelles de verdad. El sabor de los amplificadores vintage",
  "pedal.model.reverb.ambient.name": "Reverb ambiental",
  "pedal.model.reverb.ambient.description":
    "Capas tenues que crecen despacio. Envuelve las notas como un pad",
  "pedal.model.reverb.shimmer.name": "Reverb shimmer",
  "pedal.model.reverb.shimmer.description":
    "Realimenta una octava por encima en la cola. Los acordes se vuelven pilares de luz",
  "pedal.param.attack": "Ataque",
  "pedal.param.bass": "Graves",
  "pedal.param.damp": "Amortiguación",
  "pedal.param.depth": "Profundidad",
  "pedal.param.drive": "Drive",
  "pedal.param.feedback": "Realimentación",
  "pedal.param.fuzz": "Fuzz",
  "pedal.param.gain": "Ganancia",
  "pedal.param.irModel": "Modelo",
  "pedal.param.level": "Nivel",
  "pedal.param.makeup": "Compensación",
  "pedal.param.master": "Master",
  "pedal.param.mid": "Medios",
  "pedal.param.mix": "Mezcla",
  "pedal.param.presence": "Presencia",
  "pedal.param.rate": "Velocidad",
  "pedal.param.ratio": "Ratio",
  "pedal.param.release": "Release",
  "pedal.param.shimmer": "Shimmer",
  "pedal.param.size": "Tamaño",
  "pedal.param.threshold": "Umbral",
  "pedal.param.time": "Tiempo",
  "pedal.param.tone": "Tono",
  "pedal.param.treble": "Agudos",
  "pedal.param.eq.low": "Bajos",
  "pedal.param.eq.mid": "Medios",
  "pedal.param.eq.high": "Altos",
  "pedal.param.eq.midFreq": "Frec. medios",
  "pedal.preset.clean": "Limpio",
  "pedal.preset.crunch": "Crunch",
  "pedal.preset.lead": "Lead",
  "pedal.preset.sparkleClean": "Limpio brillante",
  "pedal.preset.bluesDrive": "Blues Drive",
  "pedal.preset.fuzzRock": "Fuzz Rock",
  "pedal.preset.modernMetal": "Metal moderno",
  "pedal.preset.shimmerAmbient": "Shimmer ambiental",
  "pedal.preset.label": "Preajuste",
  "pedal.preset.groupFactory": "De fábrica",
  "pedal.preset.groupUser": "Usuario",
  "pedal.preset.editing": "(editado)",
  "pedal.preset.save": "Guardar…",
  "pedal.preset.saveTooltip": "Guardar la cadena actual como preajuste",
  "pedal.preset.saveTitle": "Guardar preajuste",
  "pedal.preset.nameLabel": "Nombre del preajuste",
  "pedal.preset.delete": "Eliminar",
  "pedal.preset.deleteTooltip": "Eliminar este preajuste de usuario",
  "pedal.preset.deleteTitle": "Eliminar preajuste",
  "pedal.preset.deleteConfirm": "¿Eliminar el preajuste “{name}”?",
  "pedal.preset.export": "Exportar…",
  "pedal.preset.exportTooltip": "Guardar todos los preajustes de usuario en un archivo JSON",
  "pedal.preset.import": "Importar…",
  "pedal.preset.importTooltip":
    "Cargar preajustes de usuario desde un archivo JSON (los del mismo nombre se reemplazan)",
  "pedal.preset.fileFilter": "Preajustes de pedalera (.json)",
  "pedal.action.enable": "Activar",
  "pedal.action.bypass": "Bypass",
  "pedal.action.remove": "Quitar",
  "pedal.action.removeTooltip": "Quitar el pedal",
  "pedal.a11y.switchModel": "Cambiar el modelo de {pedal}",
  "pedal.a11y.remove": "Quitar {pedal}",
  "pedal.a11y.bypass": "Bypass de {pedal}",
  "pedal.a11y.actions": "Acciones de {pedal}",
  "pedal.add.button": "Pedal",
  "pedal.add.menu": "Pedal que añadir",
  "pedal.live.label": "Sonar por la pedalera",
  "pedal.live.a11y": "Hacer sonar la entrada de audio por la pedalera de la pista actual",
  "pedal.live.pathInput": "Entrada",
  "pedal.live.pathBoard": "pedalera de {track}",
  "pedal.live.pathOutput": "Salida",
  "pedal.live.howlingTitle": "Aviso de retroalimentación",
  "pedal.live.howlingMessage":
    "La entrada seleccionada parece el micrófono integrado. Reproducirla por los altavoces puede causar una retroalimentación fuerte. Usa auriculares o una interfaz de audio.",
  "pedal.live.howlingConfirm": "Activar de todos modos",
  "pedal.scope.label": "Ámbito",
  "pedal.scope.song": "Toda la canción",
  "pedal.scope.track": "Pista: {name}",
  "pedal.scope.fork": "Hacer exclusiva",
  "pedal.scope.forkTooltip": "Copia la pedalera actual en esta pista para poder ajustarla por separado",
  "pedal.scope.revert": "Usar la de la canción",
  "pedal.scope.revertTooltip": "Descarta la pedalera exclusiva y vuelve a seguir la de toda la canción",
  "pedal.scope.songSound": "Canción: {sound}",
  "pedal.scope.inheritedSong": "Esta pista suena a través de la pedalera de la canción para {sound}",
  "pedal.scope.inheritedApp":
    "Esta pista suena a través de la pedalera predeterminada de la app para {sound}",
  "pedal.scope.inheritedFactory": "Esta pista suena a través de la pedalera de fábrica para {sound}",
  "pedal.scope.songInheritedApp":
    "Hereda la pedalera predeterminada de la app para {sound}. Al editar se registra en la canción",
  "pedal.scope.songInheritedFactory":
    "Hereda la pedalera de fábrica para {sound}. Al editar se registra en la canción",
  "pedal.scope.noSongBoard":
    "Este sonido no tiene pedalera de canción. Solo se aplica una pedalera dedicada de pista",
  "pedal.scope.notHeard": "No se oye: esta pista suena por su pedalera dedicada",
  "pedal.scope.revertSong": "Usar valor de la app",
  "pedal.scope.revertSongTooltip":
    "Descartar la pedalera de la canción para {sound} y volver a seguir el valor predeterminado de la app",
  "pedal.scope.setAppDefault": "Fijar como predeterminada",
  "pedal.scope.setAppDefaultTooltip":
    "Usar esta pedalera como predeterminada de la app para {sound} en todas las canciones",
  "pedal.scope.resetAppDefault": "Restaurar de fábrica",
  "pedal.scope.resetAppDefaultTooltip":
    "Descartar la pedalera predeterminada de la app para {sound} y volver a la de fábrica",
  "pedal.preset.importError.invalid-json": "El archivo no es JSON válido.",
  "pedal.preset.importError.not-preset-file":
    "El archivo no es un archivo de preajustes de pedalera de Quavrelle.",
  "pedal.preset.importError.empty": "El archivo no contiene preajustes utilizables.",
  "pedal.preset.importError.too-large":
    "El archivo es demasiado grande para ser un archivo de preajustes (más de 1 MB).",
  "pedal.preset.importError.read": "No se pudo leer el archivo: {detail}",
  "pedal.meter.tooltip": "Nivel de salida de la pedalera",
  "pedal.meter.readoutSuffix": "dB | Latencia {latency} ms",
} satisfies Translation<typeof english>;
