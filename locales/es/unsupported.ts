/*
 * Explains in Spanish which parts of a score are not drawn or not applied, and in several cases
 * why, with one fixed sentence for each reason.
 */
import type { Translation } from "../catalogue.ts";
import type { unsupported as english } from "../en/unsupported.ts";

/**
 * No sentence has a placeholder, so each must make sense without naming the track or bar
 * concerned. percussion-hidden, tablature-hidden and pitched-staff end alike, with nothing to
 * draw, and only their openings tell the user which kind of track is affected; keep that part
 * distinct when rewording.
 */
export const unsupported = {
  "unsupported.beaming-rule-duration":
    "Las reglas de agrupación de barras para figuras distintas de la corchea no se aplican.",
  "unsupported.numbered-notation": "La notación numerada no se dibuja.",
  "unsupported.triplet-feel": "La indicación de aire de tresillo (swing) no se dibuja.",
  "unsupported.slashed-beat": "Los tiempos marcados como notación de barras se dibujan como notas normales.",
  "unsupported.tablature-fingering":
    "Las digitaciones solo se dibujan en la notación estándar, que aquí está oculta.",
  "unsupported.timer-position": "Los cronómetros sin tiempo guardado no se dibujan.",
  "unsupported.percussion-hidden": "Una pista de percusión con la notación oculta no tiene nada que dibujar.",
  "unsupported.tablature-hidden":
    "Una pista de cuerdas con todos los pentagramas ocultos no tiene nada que dibujar.",
  "unsupported.pitched-staff": "Una pista de alturas con el pentagrama oculto no tiene nada que dibujar.",
  "unsupported.bar-display-scale":
    "Las anchuras manuales de compás no se aplican aquí, porque este sistema no se divide donde se fijaron.",
  "unsupported.multi-bar-rest": "Los silencios de varios compases no se agrupan.",
} satisfies Translation<typeof english>;
