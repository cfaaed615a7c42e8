/*
 * Gives the Brazilian Portuguese explanations for score features that the notation view does not
 * draw or apply, as fixed sentences without slots.
 */
import type { Translation } from "../catalogue.ts";
import type { unsupported as english } from "../en/unsupported.ts";

/**
 * The messages separate three outcomes, and a rewording should keep them apart: a feature is left
 * out, it is drawn in a plainer form (slashed beats appear as ordinary notes), or a track has
 * nothing to draw because its staves are hidden. The beaming message is limited to values other
 * than the eighth note, so it must not suggest that beaming rules are ignored altogether.
 */
export const unsupported = {
  "unsupported.beaming-rule-duration":
    "As regras de barras de ligação para figuras diferentes da colcheia não são aplicadas.",
  "unsupported.numbered-notation": "A notação numerada não é desenhada.",
  "unsupported.triplet-feel": "A indicação de sensação de tercina (swing) não é desenhada.",
  "unsupported.slashed-beat": "Os tempos marcados como notação de barras são desenhados como notas comuns.",
  "unsupported.tablature-fingering":
    "As digitações só são desenhadas na notação padrão, que está oculta aqui.",
  "unsupported.timer-position": "Os cronômetros sem tempo armazenado não são desenhados.",
  "unsupported.percussion-hidden": "Uma faixa de percussão com a notação oculta não tem nada a desenhar.",
  "unsupported.tablature-hidden": "Uma faixa de cordas com todas as pautas ocultas não tem nada a desenhar.",
  "unsupported.pitched-staff": "Uma faixa de alturas com a pauta oculta não tem nada a desenhar.",
  "unsupported.bar-display-scale":
    "As larguras manuais de compasso não são aplicadas aqui, porque esta pauta não quebra onde foram definidas.",
  "unsupported.multi-bar-rest": "As pausas de vários compassos não são agrupadas.",
} satisfies Translation<typeof english>;
