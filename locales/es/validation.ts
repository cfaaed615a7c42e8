import type { Translation } from "../catalogue.ts";
import { counted } from "../counted.ts";
import type { validation as english } from "../en/validation.ts";

export const validation = {
  "validation.at": "{location}: {message}",
  "validation.no-tracks": "La canción no tiene pistas.",
  "validation.no-master-bars": "La canción no tiene compases.",
  "validation.invalid-field": "El campo “{field}” tiene un tipo incorrecto o un valor fuera de intervalo.",
  "validation.invalid-tempo": "El tempo inicial no es válido: {tempo}.",
  "validation.bar-count-mismatch":
    "La pista “{track}” tiene un número de compases distinto al de la canción ({bars} frente a {masterBars}).",
  "validation.invalid-tempo-change":
    "Este compás tiene un cambio de tempo no válido (BPM {bpm}, posición {position}).",
  "validation.invalid-fermata":
    "Este compás tiene un calderón no válido (desplazamiento {offset}, duración {length}).",
  "validation.duplicate-fermata": "Este compás tiene más de un calderón en el desplazamiento {offset}.",
  "validation.barline-conflict":
    "No se pueden definir a la vez una doble barra y una barra derecha explícita.",
  "validation.barline-lightlight-right":
    "Para una doble línea a la derecha, usa el ajuste de doble barra, no el tipo de barra de compás.",
  "validation.duplicate-directions": "Este compás repite la misma indicación de salto.",
  "validation.alternate-endings-mismatch":
    "Las casillas de repetición de este compás no coinciden con el fin de repetición.",
  "validation.invalid-default-systems-layout": "El número de compases por sistema no es válido: {bars}.",
  "validation.invalid-systems-layout": "La disposición de sistemas contiene un número de compases no válido.",
  "validation.invalid-system-breaks":
    "Los saltos de sistema contienen un índice de compás no válido (los índices deben ir en orden ascendente, después del primer compás y dentro de la canción).",
  "validation.invalid-capo": "La pista “{track}” tiene una posición de cejilla no válida: {capo}.",
  "validation.auto-let-ring-non-string":
    "Pista “{track}”: el let ring automático solo está disponible en pistas de cuerda.",
  "validation.empty-tuning": "La pista “{track}” tiene una afinación vacía (mejor omitirla).",
  "validation.percussion-with-tuning": "Pista “{track}”: las pistas de percusión no pueden tener afinación.",
  "validation.percussion-program": "Pista “{track}”: las pistas de percusión necesitan el programa MIDI 0.",
  "validation.percussion-track-attrs":
    "Pista “{track}”: las pistas de percusión no pueden tener cejilla ni transposición.",
  "validation.percussion-no-articulations":
    "Pista “{track}”: las pistas de percusión necesitan una tabla de articulaciones.",
  "validation.articulations-on-melodic":
    "Pista “{track}”: las tablas de articulaciones son solo para pistas de percusión.",
  "validation.tablature-on-non-strings": "Pista “{track}”: la tablatura solo se muestra en pistas de cuerda.",
  "validation.capo-on-pitched": "Pista “{track}”: la cejilla es solo para pistas de cuerda.",
  "validation.invalid-line-count":
    "Pista “{track}”: el número de líneas del pentagrama ({lines}) no es válido.",
  "validation.orphan-staff": "La primera pista no puede ser un pentagrama adicional.",
  "validation.percussion-multi-staff": "Pista “{track}”: la percusión no puede ocupar varios pentagramas.",
  "validation.staff-group-mismatch":
    "Pista “{track}”: el atributo de pista “{attribute}” difiere dentro del grupo de pentagramas.",
  "validation.invalid-articulation": "Pista “{track}”: la definición de articulación (id {id}) no es válida.",
  "validation.sustain-pedal-sequence":
    "Las marcas de pedal de resonancia deben alternar entre pisar y soltar.",
  "validation.no-voices": "Este compás no tiene voces.",
  "validation.too-many-voices": "Este compás tiene {voices} voces, más que el límite de {max}.",
  "validation.invalid-sustain-pedal":
    "Una marca de pedal de resonancia no es válida (posición 0–1 en orden ascendente, tipo pisar o soltar).",
  "validation.bar-not-full":
    "La duración del compás no coincide con la indicación de compás ({total}/{capacity} ticks).",
  "validation.rest-with-notes": "Un silencio no puede contener notas.",
  "validation.empty-beat": "Un tiempo que no es un silencio necesita al menos una nota.",
  "validation.invalid-dots": "El número de puntillos ({dots}) debe ser un entero de 0 a {max}.",
  "validation.invalid-tuplet": "El grupo irregular {numerator}:{denominator} no es válido.",
  "validation.empty-lyrics": "La letra está vacía (mejor omitir el campo).",
  "validation.empty-whammy": "Una palanca necesita al menos un punto.",
  "validation.invalid-whammy-points":
    "Un punto de palanca no es válido (desplazamiento 0–{maxOffset} en orden ascendente, valor {min}–{max}).",
  "validation.invalid-chord-first-fret": "El primer traste del acorde ({fret}) no es válido.",
  "validation.invalid-chord-fret": "El traste {fret} del diagrama de acorde no es válido.",
  "validation.non-canonical-chord":
    "El acorde indica expresamente un valor por defecto (mejor omitir los valores por defecto).",
  "validation.empty-grace": "La nota de adorno no tiene notas (mejor omitir el campo).",
  "validation.invalid-grace-duration": "La nota de adorno tiene una figura no válida: “{duration}”.",
  "validation.grace-run-mismatch": counted(
    "La serie de notas de adorno tiene {count} tiempo, pero el valor “{duration}” codifica otra cantidad.",
    "La serie de notas de adorno tiene {count} tiempos, pero el valor “{duration}” codifica otra cantidad.",
  ),
  "validation.duplicate-note-string": "Hay más de una nota en la cuerda {value} en este tiempo.",
  "validation.duplicate-note-pitch": "Hay más de una nota con la altura {value} en este tiempo.",
  "validation.duplicate-note-articulation": "Hay más de una nota en la articulación {value} en este tiempo.",
  "validation.note-shape-invalid":
    "Una nota debe ser exactamente una de estas: de cuerda, con altura o de percusión.",
  "validation.note-shape-mismatch-string": "Las notas de cuerda son solo para pistas de cuerda.",
  "validation.note-shape-mismatch-pitched": "Las notas con altura son solo para pistas con altura.",
  "validation.note-shape-mismatch-percussion": "Las notas de percusión son solo para pistas de percusión.",
  "validation.string-out-of-range": "La cuerda {string} está fuera del intervalo 1–{max}.",
  "validation.fret-out-of-range": "El traste {fret} está fuera del intervalo 0–{max}.",
  "validation.pitch-out-of-range": "La altura (octava {octave}, tono {tone}) no es válida.",
  "validation.articulation-out-of-range": "La articulación {articulation} está fuera de intervalo.",
  "validation.empty-fingering": "La digitación está vacía (mejor omitir el campo).",
  "validation.invalid-bend-points":
    "Un punto de bend no es válido (desplazamiento 0–{maxOffset} en orden ascendente, valor 0–{maxQuarterTones}).",
  "validation.effect-not-supported-pitched":
    "Las notas con altura no pueden usar hammer-on / pull-off, slide, armónico ni trino.",
  "validation.effect-not-supported-percussion":
    "Las notas de percusión no pueden usar hammer-on / pull-off, slide, armónico, trino, bend, vibrato ni digitación.",
  "validation.dangling-hammer":
    "No hay destino para el hammer-on / pull-off (nota siguiente en esta cuerda).",
  "validation.dangling-tie": "No hay origen para la ligadura (nota anterior en esta cuerda).",
  "validation.invalid-pedalboard":
    "La pedalera tiene una estructura no válida (cada pedal necesita un id, un tipo, un modelo, un indicador de bypass y parámetros numéricos, y los id no se pueden repetir).",
  "validation.location.track": "Pista {index}",
  "validation.location.bar": "Compás {index}",
  "validation.location.voice": "Voz {index}",
  "validation.location.beat": "Tiempo {index}",
  "validation.location.grace": "Nota de adorno",
  "validation.location.separator": " / ",
} satisfies Translation<typeof english>;
