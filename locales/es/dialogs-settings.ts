/*
 * Provides the Spanish labels, hints and messages for the settings dialog, from general and
 * display options through audio input, string calibration and audio commands to usage data. Every
 * entry is a plain string except calibrationOption, which is the result of calling counted as the
 * module loads; that function is the only import left at run time. Related entries share a key
 * stem, so a setting's label, A11y name and hint can be found together. The names of its choices
 * use a further dotted suffix and sit towards the end, as with audioBuffer and audioBuffer.low.
 */
import type { Translation } from "../catalogue.ts";
import { counted } from "../counted.ts";
import type { settingsDialog as english } from "../en/dialogs-settings.ts";

/**
 * counted gets two forms that differ only in the noun: 6 strings calls for "(6 cuerdas)", 1 for
 * "(1 cuerda)". calibrationMeta avoids the choice by putting the noun first: "Cuerdas medidas: 4
 * de 6". audioCommandsPosition is lower case without a full stop, so it fits inside a sentence,
 * unlike the capitalised StringOption and FretOption. Hints quote labels that must change with
 * them, such as “Escala real” here and «Fijar como predeterminada» in the pedal table.
 * autosaveHint takes its limits from {min} and {max}, but the zoom range in displayHint is fixed
 * text and follows no setting. Error suffixes such as not-found are hyphenated, unlike the
 * camelCase keys.
 */
export const settingsDialog = {
  "dialog.settings.title": "Ajustes",
  "dialog.settings.system": "Sistema",
  "dialog.settings.autosave": "Intervalo de guardado automático",
  "dialog.settings.autosaveA11y": "Intervalo de guardado automático (segundos)",
  "dialog.settings.autosaveUnit": "s",
  "dialog.settings.autosaveHint":
    "De {min} a {max} segundos. Los datos que se pierden en un cierre forzado están acotados por este intervalo.",
  "dialog.settings.autoReflow": "Pasar al compás siguiente",
  "dialog.settings.autoReflowToggle": "Pasar al compás siguiente las notas que ya no caben",
  "dialog.settings.autoReflowHint":
    "Cuando una figura más larga hace que el compás se desborde, las notas que ya no caben pasan al compás siguiente, con una ligadura sobre la barra. Si hace falta, se añaden compases al final de la canción. Con esta opción desactivada, los compases demasiado largos se señalan con el medidor de la paleta de edición y con una marca en el compás.",
  "dialog.settings.restFill": "Rellenar con silencios",
  "dialog.settings.restFillToggle": "Rellenar con silencios el final de los compases incompletos",
  "dialog.settings.restFillHint":
    "Cuando al eliminar tiempos o acortar una figura el compás queda incompleto, se añaden silencios al final. Con esta opción desactivada, los compases incompletos se señalan con el medidor de la paleta de edición y con una marca en el compás. Haz clic en el medidor para rellenarlo al momento.",
  "dialog.settings.language": "Idioma",
  "dialog.settings.languageA11y": "Idioma de la interfaz",
  "dialog.settings.languageHint":
    "“Sistema” sigue el idioma del sistema operativo (no hace falta reiniciar). La notación dentro de la partitura (P.M. y demás) y los nombres de las notas están en inglés en todos los idiomas.",
  "dialog.settings.theme": "Tema",
  "dialog.settings.themeA11y": "Tema de color",
  "dialog.settings.layout": "Diseño",
  "dialog.settings.layoutA11y": "Diseño de la partitura",
  "dialog.settings.fretSpacing": "Separación de trastes",
  "dialog.settings.fretSpacingA11y": "Separación de trastes en el diapasón",
  "dialog.settings.stringVibration": "Vibración de las cuerdas (experimental)",
  "dialog.settings.displayHint":
    "El zoom (50–200 %) se ajusta desde la barra de herramientas. El estado de los paneles y el diseño se recuerdan automáticamente. “Escala real” dibuja el diapasón virtual como el de una guitarra de verdad (trastes más anchos hacia la cejuela y más estrechos hacia el puente). “Vibración de las cuerdas” es un efecto experimental que hace temblar las cuerdas que suenan durante la reproducción (desactivado por defecto).",
  "dialog.settings.barFill": "Avisos de duración del compás",
  "dialog.settings.barFillToggle": "Marcar los compases cuya duración no cuadra",
  "dialog.settings.barFillHint":
    "Marca en la partitura, con un recuadro de color, los compases cuyas figuras no cuadran con la indicación de compás (activado por defecto). Desactivarlo no detiene la detección: siguen estando el medidor de duración de la paleta de edición, la pestaña “Avisos” del panel inferior y el recuento de la barra de estado.",
  "dialog.settings.systemBreaks": "Marcas de salto de sistema",
  "dialog.settings.systemBreaksToggle": "Mostrar una marca donde se fuerza un salto de sistema",
  "dialog.settings.systemBreaksHint":
    "Muestra una marca ↵ en el borde derecho del compás anterior a cada salto de sistema forzado (activado por defecto). Desactivarlo no quita los saltos: la partitura sigue empezando un sistema nuevo ahí.",
  "dialog.settings.drumPads": "Disposición de los pads de batería",
  "dialog.settings.drumPadsReset": "Restablecer los valores por defecto",
  "dialog.settings.drumPadsHint":
    "Elige qué percusiones aparecen como pads principales en la batería virtual (números GM, comunes a todas las pistas de percusión). Las demás están en el desplegable “+” de cada grupo.",
  "dialog.settings.audioHint":
    "El volumen general y la voz (Live String, Studio String, Analog Synth) se cambian en la sección “Salida de audio” del panel izquierdo.",
  "dialog.settings.latencyBase": "Latencia de procesamiento (base)",
  "dialog.settings.latencyOutput": "Latencia de salida (output)",
  "dialog.settings.latencyEngine": "Latencia del motor (pedalera y limitador)",
  "dialog.settings.latencyTotal": "Total estimado",
  "dialog.settings.latencyTotalHint":
    "Tiempo aproximado desde que tocas una nota hasta que la oyes. «≥» significa que el dispositivo de entrada no indicó su propio búfer, así que la cifra real es mayor.",
  "dialog.settings.audioBuffer": "Búfer de audio",
  "dialog.settings.audioBufferA11y": "Tamaño del búfer de audio",
  "dialog.settings.audioBufferHint":
    "La latencia baja reduce el búfer a la mitad y acorta el retardo hasta oír la nota (el efecto se ve en las cifras de abajo). Cambia a Estándar si oyes cortes. Se aplica al iniciar la aplicación de nuevo.",
  "dialog.settings.latencyHint": "La latencia se muestra cuando el Thrumwell Engine termina de iniciarse.",
  "dialog.settings.soundDefaults": "Pedaleras predeterminadas de la app",
  "dialog.settings.soundDefaultsHint":
    "Pedaleras guardadas con «Fijar como predeterminada» en el panel. Los sonidos sin una usan la de fábrica",
  "dialog.settings.soundDefaultsEmpty":
    "No hay predeterminadas. Todos los sonidos usan su pedalera de fábrica",
  "dialog.settings.soundDefaultReset": "Restaurar de fábrica",
  "dialog.settings.audioInput": "Entrada de audio",
  "dialog.settings.audioInputEnable": "Usar entrada de audio",
  "dialog.settings.audioInputEnableA11y": "Usar entrada de audio",
  "dialog.settings.audioInputHint":
    "La usan el afinador, la entrada de notas por audio, la calibración de cuerdas, la grabación en tiempo real y el sonido por la pedalera. El sistema pedirá permiso para el micrófono al activarla. El audio se procesa solo en este equipo y nunca se guarda ni se envía.",
  "dialog.settings.audioInputDevice": "Dispositivo de entrada",
  "dialog.settings.audioInputDeviceA11y": "Dispositivo de entrada",
  "dialog.settings.audioInputDeviceDefault": "Predeterminado del sistema",
  "dialog.settings.audioInputDeviceUnnamed": "Entrada {index}",
  "dialog.settings.audioInputRefresh": "Actualizar",
  "dialog.settings.audioInputChannel": "Canal de entrada",
  "dialog.settings.audioInputChannelA11y": "Canal de entrada",
  "dialog.settings.tunerA4": "Referencia del afinador (La4)",
  "dialog.settings.tunerA4A11y": "Tono de referencia del afinador",
  "dialog.settings.tunerA4Unit": "Hz",
  "dialog.settings.tunerFrame": "Rango del afinador",
  "dialog.settings.tunerFrameA11y": "Rango del afinador",
  "dialog.settings.tunerFrameHint":
    "Para el bajo (Mi1 en uno de 4 cuerdas, Si grave en uno de 5) elige el rango extendido; responde un poco más lento.",
  "dialog.settings.audioInputLatency": "Latencia de entrada (dispositivo)",
  "dialog.settings.calibration": "Calibración de cuerdas",
  "dialog.settings.calibrationHint":
    "La entrada de notas por audio distingue las cuerdas por su timbre. Calibrar con tu propia guitarra mejora la precisión. Normalmente el perfil se elige según el número de cuerdas; al guardar una calibración se selecciona esa guitarra.",
  "dialog.settings.calibrationProfile": "Perfil en uso",
  "dialog.settings.calibrationProfileA11y": "Perfil de calibración en uso",
  "dialog.settings.calibrationAuto": "Automático (según el número de cuerdas)",
  "dialog.settings.calibrationOption": counted("{name} ({count} cuerda)", "{name} ({count} cuerdas)"),
  "dialog.settings.calibrationStart": "Calibrar…",
  "dialog.settings.calibrationNone": "Todavía no hay guitarras calibradas. Se usan los valores de fábrica.",
  "dialog.settings.calibrationList": "Guitarras calibradas",
  "dialog.settings.calibrationMeta": "Cuerdas medidas: {measured} de {total} · {date}",
  "dialog.settings.calibrationDeleteA11y": "Eliminar {name}",
  "dialog.settings.audioCommands": "Comandos de audio",
  "dialog.settings.audioCommandsEnabled": "Usar comandos de audio",
  "dialog.settings.audioCommandsHint":
    "Toca una nota elegida (el disparador) para abrir un dial y elige una acción con una cuerda al aire. Lo que toques con el dial abierto no se escribe. Desactivado por defecto.",
  "dialog.settings.audioCommandsTrigger": "Disparador (abre el dial)",
  "dialog.settings.audioCommandsTriggerStringA11y": "Cuerda del disparador",
  "dialog.settings.audioCommandsTriggerFretA11y": "Traste del disparador",
  "dialog.settings.audioCommandsPosition": "cuerda {string}, traste {fret}",
  "dialog.settings.audioCommandsShared": "La misma nota suena en {position}. Tocar ahí también abre el dial.",
  "dialog.settings.audioCommandsSharedMore":
    "La misma nota suena en {position} ({count} más). Tocar ahí también abre el dial.",
  "dialog.settings.audioCommandsOpenString": "Es la misma nota que la cuerda {string} al aire.",
  "dialog.settings.audioCommandsOpenStringDetail":
    "No se distingue el disparador de las cuerdas al aire con las que eliges, así que los comandos de audio están en pausa. Elige otra posición.",
  "dialog.settings.audioCommandsUnavailable":
    "Esta posición no se puede tocar en esta pista, así que los comandos de audio están en pausa.",
  "dialog.settings.audioCommandsPerString": "Acción de cada cuerda",
  "dialog.settings.audioCommandsPerStringHint":
    "Toca la cuerda al aire para ejecutarla · Mismo orden que el dial",
  "dialog.settings.audioCommandsActionA11y": "Acción de la cuerda {string}",
  "dialog.settings.audioCommandsOptionsNote":
    "Cada acción solo puede estar en una cuerda. «Valor de nota…» abre un subdial con valores más largos en las cuerdas más gruesas.",
  "dialog.settings.audioCommandsPreview": "Vista previa",
  "dialog.settings.audioCommandsPreviewHint": "El dial tal como se abre (aquí las casillas no hacen nada)",
  "dialog.settings.audioCommandsPreviewBlocked": "El dial no se abrirá hasta que corrijas el disparador",
  "dialog.settings.audioCommandsResetCurrent": "Estos son los valores recomendados",
  "dialog.settings.audioCommandsResetHint":
    "Pone el disparador en {trigger} y la acción de cada cuerda por defecto",
  "dialog.settings.audioCommandsReferenceTrack": "Las alturas se calculan con la afinación de «{track}».",
  "dialog.settings.audioCommandsReferenceStandard": "Las alturas se calculan con la afinación estándar.",
  "dialog.settings.audioCommandsStringOption": "Cuerda {string}",
  "dialog.settings.audioCommandsFretOption": "Traste {fret}",
  "dialog.settings.audioCommandsReset": "Restablecer lo recomendado",
  "dialog.settings.tab.general": "General",
  "dialog.settings.tab.display": "Pantalla",
  "dialog.settings.tab.audio": "Audio",
  "dialog.settings.tab.integration": "Integración",
  "dialog.settings.tab.shortcuts": "Atajos",
  "dialog.settings.telemetry.heading": "Datos de uso",
  "dialog.settings.telemetry.enable": "Enviar datos de uso anónimos",
  "dialog.settings.telemetry.hint":
    "Solo se envían recuentos, como la frecuencia con que usas una función; nunca tus partituras, nombres de archivo ni títulos de canciones.",
  "dialog.settings.telemetry.learnMore": "Qué se envía",
  "dialog.settings.telemetry.regenerate": "Restablecer el ID de instalación",
  "dialog.settings.telemetry.regenerated": "Se ha cambiado a un nuevo ID de instalación.",
  "dialog.settings.theme.light": "Claro",
  "dialog.settings.theme.dark": "Oscuro",
  "dialog.settings.layout.page": "Página",
  "dialog.settings.layout.horizontal": "Horizontal",
  "dialog.settings.fretSpacing.even": "Uniforme",
  "dialog.settings.fretSpacing.scale": "Escala real",
  "dialog.settings.audioBuffer.low": "Latencia baja",
  "dialog.settings.audioBuffer.standard": "Estándar",
  "dialog.settings.audioInputChannel.mono": "Mono (L+R)",
  "dialog.settings.audioInputChannel.left": "Izquierdo",
  "dialog.settings.audioInputChannel.right": "Derecho",
  "dialog.settings.tunerFrame.standard": "Guitarra (hasta 43 Hz)",
  "dialog.settings.tunerFrame.low": "Graves extendidos (bajo)",
  "dialog.settings.audioInputError.denied":
    "Se denegó el acceso al micrófono. Permite Quavrelle en los ajustes de privacidad del sistema.",
  "dialog.settings.audioInputError.not-found": "No se encontró ningún dispositivo de entrada de audio.",
  "dialog.settings.audioInputError.in-use":
    "No se pudo abrir el dispositivo de entrada de audio. Puede que otra aplicación lo esté usando.",
  "dialog.settings.audioInputError.timeout":
    "La entrada de audio no respondió. Revisa el dispositivo y los ajustes de audio del sistema e inténtalo de nuevo.",
  "dialog.settings.audioInputError.unknown": "No se pudo abrir la entrada de audio.",
} satisfies Translation<typeof english>;
