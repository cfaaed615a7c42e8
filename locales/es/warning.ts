import type { Translation } from "../catalogue.ts";
import type { warning as english } from "../en/warning.ts";

export const warning = {
  "warning.no-initial-tempo": "No se encontró un tempo inicial; se usa {bpm} BPM.",
  "warning.keyboard-tuning-dropped":
    "Se descartó la afinación de relleno de una pista de piano/teclado, que se importó como pista con altura.",
  "warning.empty-beat-approximated": "Se sustituyó por un silencio un tiempo que no tenía notas.",
  "warning.note-shape-unknown": "Se descartó una nota cuya forma no corresponde al tipo de pentagrama.",
  "warning.articulation-unknown": "Se aproximó un ID de percusión desconocido: {id}.",
  "warning.grace-run-approximated": "Se aproximó una serie de notas de adorno dejando solo la primera.",
  "warning.dots-clamped": "Se redondearon al límite los puntillos por encima de {max}.",
  "warning.overlapping-note-approximated": "Se fusionaron notas que se solapaban en la misma posición.",
  "warning.fret-beyond-neck": "Las notas fuera del mástil se movieron al traste más cercano.",
  "warning.tremolo-approximated": "No se pudo leer la velocidad del trémolo de púa.",
  "warning.duration-too-long": "Se redondearon a redonda las figuras más largas que una redonda.",
  "warning.duration-too-short": "Se redondearon a semifusa las figuras más cortas que una semifusa.",
  "warning.dynamics-approximated":
    "Se aproximaron las dinámicas ampliadas (pppp, sfz, etc.) a los ocho niveles básicos.",
  "warning.trill-approximated": "No se pudo leer la velocidad del trino.",
  "warning.whammy-points-truncated":
    "La curva de la palanca de vibrato estaba escrita dos veces; se descartaron {dropped} puntos duplicados.",
  "warning.grace-orphan": "Se descartaron notas de adorno que no tenían un tiempo a continuación.",
  "warning.grace-bend-unsupported": "Se descartaron notas de adorno con bend (no admitidas).",
  "warning.grace-effects-dropped":
    "Se descartó un bend o un texto en una nota de adorno (las notas de adorno solo conservan la nota y su conexión).",
  "warning.dead-slap-unsupported": "Se sustituyó por un silencio un dead slap (golpe apagado).",
  "warning.harmonic-unsupported": "Se descartó un tipo de armónico no admitido.",
  "warning.trill-unsupported": "Se descartó un trino no admitido.",
  "warning.no-voices": "Un compás sin voces se importó como compás vacío.",
  "warning.rhythm-ref-unresolved":
    "No se pudo resolver una referencia de figura rítmica ({id}); se usó la figura predeterminada.",
  "warning.note-ref-unresolved": "Se descartó una nota con una referencia sin resolver ({id}).",
  "warning.beat-ref-unresolved": "Se descartó un tiempo con una referencia sin resolver ({id}).",
  "warning.voice-ref-unresolved":
    "Se sustituyó por una voz vacía una voz con una referencia sin resolver ({id}).",
  "warning.track-ref-unresolved": "Se descartó una pista con una referencia sin resolver ({id}).",
  "warning.bar-ref-unresolved": "Se descartó un compás con una referencia sin resolver ({id}).",
  "warning.bar-voices-missing": "Un compás que no declara voces se importó como compás vacío.",
  "warning.no-master-bars": "El archivo no tiene compases; se creó un compás vacío.",
  "warning.part-configuration-invalid":
    "No se pudo leer la configuración de vistas (PartConfiguration); se usaron los valores predeterminados.",
  "warning.binary-stylesheet-invalid":
    "No se pudo leer la hoja de estilos de la partitura (BinaryStylesheet); se usaron los valores predeterminados.",
  "warning.voices-clamped": "Se conservaron solo las primeras {max} voces de un compás.",
  "warning.layout-configuration-invalid":
    "No se pudo leer la visibilidad de pistas (LayoutConfiguration); se muestran todas las pistas.",
  "warning.stylesheet-value-unexpected":
    "Se ignoró un valor de estilo de un tipo inesperado ({key}); se usó el predeterminado.",
  "warning.beaming-unit-unknown":
    "Se ignoró una regla de barrado personalizada cuya unidad ({denominator}) no corresponde a ninguna figura.",
  "warning.sound-automation-unresolved": "Se descartó un cambio de sonido cuyo destino ({id}) no existe.",
  "warning.display-scale-invalid":
    "Se ignoró una escala de anchura de compás no válida ({value}); se usó la anchura predeterminada.",
  "warning.recording-left-out":
    "La grabación de este archivo no se oye. Se conserva solo en el archivo .gp, igual que sus hojas de estilo.",
  "warning.export-metadata-changed": "Parte de la información de la canción se pierde al exportar a .gp.",
  "warning.export-masterbar-changed":
    "Algunos atributos de compás (indicación de compás, armadura, repeticiones, secciones, etc.) se pierden al exportar a .gp.",
  "warning.export-bar-changed":
    "Algunos atributos de compás (clave, ottava, símile, numeración de compases, pedal de resonancia) cambian al exportar a .gp.",
  "warning.export-track-dropped": "Algunas pistas se pierden al exportar a .gp.",
  "warning.export-track-changed":
    "Los atributos de pista (nombre, sonido, afinación, disposición de los pentagramas, visualización, diseño, etc.) cambian al exportar a .gp.",
  "warning.export-note-changed":
    "Las posiciones de las notas (cuerda/traste, altura, articulación) cambian al exportar a .gp.",
  "warning.export-structure-changed":
    "La estructura (número de compases, voces, número de tiempos, tamaño de los acordes) cambia al exportar a .gp.",
  "warning.export-lost-tie": "Las ligaduras pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-hammer": "Los hammer-on / pull-off pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-slide": "Los slides pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-bend": "Los bends pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-vibrato": "El vibrato puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-dead": "Las notas muertas pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-ghost": "Las notas fantasma pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-palmMute": "El palm mute puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-letRing": "El let ring puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-accent": "Los acentos pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-staccato": "El staccato puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-tapping": "El tapping puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-harmonic": "Los armónicos pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-trill": "Los trinos pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-tuplet": "Los grupos irregulares pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-dots": "Los puntillos pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-dynamics": "La dinámica puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-text": "El texto de los tiempos puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-chord": "Los acordes pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-strum": "Los rasgueos pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-pickStroke":
    "La dirección del golpe de púa puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-tremolo": "El trémolo de púa puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-grace": "Las notas de adorno pueden perderse o cambiar al exportar a .gp.",
  "warning.export-lost-whammy": "La palanca de vibrato puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-ottava": "La ottava puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-lyrics": "La letra puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-fingering": "La digitación puede perderse o cambiar al exportar a .gp.",
  "warning.export-lost-systemBreaks": "Los saltos de sistema se pierden al exportar a .gp.",
  "warning.export-lost-pedalboard": "La pedalera se pierde al exportar a .gp.",
  "warning.export-lost-hiddenNotes": "Las notas que hay bajo un símile se omiten al exportar a .gp.",
  "warning.repaired-fields":
    "Se corrigieron o quitaron valores que ninguna canción puede tener para poder abrir el archivo.",
  "warning.repaired-systems-layout":
    "Se quitaron números de compases no válidos de la disposición de sistemas para poder abrir el archivo.",
  "warning.repaired-system-breaks":
    "Se quitaron saltos de sistema que apuntaban fuera de la canción para poder abrir el archivo.",
  "warning.repaired-bend-points":
    "Se corrigieron puntos de bend fuera de rango o desordenados para poder abrir el archivo.",
  "warning.repaired-whammy-points":
    "Se corrigieron puntos de palanca fuera de rango o desordenados para poder abrir el archivo.",
  "warning.repaired-string-out-of-range":
    "Se quitaron notas en cuerdas que la pista no tiene para poder abrir el archivo.",
  "warning.repaired-duplicate-notes":
    "Se quitaron notas que compartían cuerda, tecla o instrumento de percusión con otra de su tiempo para poder abrir el archivo.",
  "warning.repaired-sustain-pedals":
    "Se quitaron marcas de pedal de resonancia que no alternaban entre pisar y soltar para poder abrir el archivo.",
} satisfies Translation<typeof english>;
