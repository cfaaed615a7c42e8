/*
 * Turns the results of checking a song into Brazilian Portuguese sentences. The entries range from
 * whole-song problems through tracks, bars and voices down to beats and notes, and a small set of
 * location words names the place where a problem was found. Most messages state the rule along
 * with the offending value, so ranges and limits arrive through slots where they are not written
 * out. One message depends on a number for its grammar and is built by a helper from a singular
 * and a plural form. The rest are plain strings in the same flat table.
 */
import type { Translation } from "../catalogue.ts";
import { counted } from "../counted.ts";
import type { validation as english } from "../en/validation.ts";

/**
 * The location words, the " / " separator and validation.at are worded to combine into one line,
 * such as “Faixa 2 / Compasso 5 / Voz 1 / Tempo 3: Uma pausa não pode conter notas.” The spaces
 * around the slash are part of the text. Messages ending in “melhor omitir o campo” express one
 * rule: absence is the way to say nothing, so an empty tuning, lyric, grace or fingering is
 * reported. In the bar count message the track comes first: 12 bars in a 16-bar song reads “12
 * contra 16”. Both forms passed to counted need {count} and {duration}.
 */
export const validation = {
  "validation.at": "{location}: {message}",
  "validation.no-tracks": "A música não tem faixas.",
  "validation.no-master-bars": "A música não tem compassos.",
  "validation.invalid-field": "O campo “{field}” tem um tipo incorreto ou um valor fora do intervalo.",
  "validation.invalid-tempo": "O andamento inicial é inválido: {tempo}.",
  "validation.bar-count-mismatch":
    "A faixa “{track}” tem um número de compassos diferente do da música ({bars} contra {masterBars}).",
  "validation.invalid-tempo-change":
    "Este compasso tem uma mudança de andamento inválida (BPM {bpm}, posição {position}).",
  "validation.invalid-fermata":
    "Este compasso tem uma fermata inválida (deslocamento {offset}, duração {length}).",
  "validation.duplicate-fermata": "Este compasso tem mais de uma fermata no deslocamento {offset}.",
  "validation.barline-conflict":
    "Uma barra dupla e um tipo explícito de barra de compasso direita não podem ser definidos ao mesmo tempo.",
  "validation.barline-lightlight-right":
    "Para uma linha dupla à direita, use a configuração de barra dupla, não o tipo de barra de compasso.",
  "validation.duplicate-directions": "Este compasso repete a mesma indicação de salto.",
  "validation.alternate-endings-mismatch":
    "As casas de repetição deste compasso não correspondem ao fim de repetição.",
  "validation.invalid-default-systems-layout": "O número de compassos por sistema é inválido: {bars}.",
  "validation.invalid-systems-layout": "A disposição de sistemas contém um número de compassos inválido.",
  "validation.invalid-system-breaks":
    "As quebras de sistema contêm um índice de compasso inválido (os índices devem estar em ordem crescente, depois do primeiro compasso e dentro da música).",
  "validation.invalid-capo": "A faixa “{track}” tem uma posição de capotraste inválida: {capo}.",
  "validation.auto-let-ring-non-string":
    "Faixa “{track}”: o let ring automático só está disponível em faixas de cordas.",
  "validation.empty-tuning": "A faixa “{track}” tem uma afinação vazia (melhor omitir o campo).",
  "validation.percussion-with-tuning": "Faixa “{track}”: faixas de percussão não podem ter afinação.",
  "validation.percussion-program": "Faixa “{track}”: faixas de percussão precisam do programa MIDI 0.",
  "validation.percussion-track-attrs":
    "Faixa “{track}”: faixas de percussão não podem ter capotraste nem transposição.",
  "validation.percussion-no-articulations":
    "Faixa “{track}”: faixas de percussão precisam de uma tabela de articulações.",
  "validation.articulations-on-melodic":
    "Faixa “{track}”: tabelas de articulações são apenas para faixas de percussão.",
  "validation.tablature-on-non-strings":
    "Faixa “{track}”: a exibição de tablatura é apenas para faixas de cordas.",
  "validation.capo-on-pitched": "Faixa “{track}”: o capotraste é apenas para faixas de cordas.",
  "validation.invalid-line-count": "Faixa “{track}”: o número de linhas da pauta ({lines}) é inválido.",
  "validation.orphan-staff": "A primeira faixa não pode ser uma pauta adicional.",
  "validation.percussion-multi-staff": "Faixa “{track}”: a percussão não pode ocupar várias pautas.",
  "validation.staff-group-mismatch":
    "Faixa “{track}”: o atributo de faixa “{attribute}” difere dentro do grupo de pautas.",
  "validation.invalid-articulation": "Faixa “{track}”: a definição de articulação (id {id}) é inválida.",
  "validation.sustain-pedal-sequence":
    "As marcas de pedal de sustentação devem alternar entre pisar e soltar.",
  "validation.no-voices": "Este compasso não tem vozes.",
  "validation.too-many-voices": "Este compasso tem {voices} vozes, mais que o limite de {max}.",
  "validation.invalid-sustain-pedal":
    "Uma marca de pedal de sustentação é inválida (posição 0–1 em ordem crescente, tipo pisar ou soltar).",
  "validation.bar-not-full":
    "A duração do compasso não corresponde à fórmula de compasso ({total}/{capacity} ticks).",
  "validation.rest-with-notes": "Uma pausa não pode conter notas.",
  "validation.empty-beat": "Um tempo que não é pausa precisa de pelo menos uma nota.",
  "validation.invalid-dots": "O número de pontos de aumento ({dots}) deve ser um inteiro de 0 a {max}.",
  "validation.invalid-tuplet": "A quiáltera {numerator}:{denominator} é inválida.",
  "validation.empty-lyrics": "A letra está vazia (melhor omitir o campo).",
  "validation.empty-whammy": "Uma alavanca precisa de pelo menos um ponto.",
  "validation.invalid-whammy-points":
    "Um ponto de alavanca é inválido (deslocamento 0–{maxOffset} em ordem crescente, valor {min}–{max}).",
  "validation.invalid-chord-first-fret": "O primeiro traste do acorde, {fret}, é inválido.",
  "validation.invalid-chord-fret": "O traste {fret} do diagrama de acorde é inválido.",
  "validation.non-canonical-chord":
    "O acorde declara explicitamente um valor padrão (melhor omitir os padrões).",
  "validation.empty-grace": "A nota de ornamento não tem notas (melhor omitir o campo).",
  "validation.invalid-grace-duration": "A nota de ornamento tem uma figura inválida: “{duration}”.",
  "validation.grace-run-mismatch": counted(
    "A sequência de apojaturas tem {count} tempo, mas o valor “{duration}” codifica outra quantidade.",
    "A sequência de apojaturas tem {count} tempos, mas o valor “{duration}” codifica outra quantidade.",
  ),
  "validation.duplicate-note-string": "Há mais de uma nota na corda {value} neste tempo.",
  "validation.duplicate-note-pitch": "Há mais de uma nota na altura {value} neste tempo.",
  "validation.duplicate-note-articulation": "Há mais de uma nota na articulação {value} neste tempo.",
  "validation.note-shape-invalid":
    "Uma nota deve ser exatamente uma destas: de corda, com altura ou de percussão.",
  "validation.note-shape-mismatch-string": "Notas de corda são apenas para faixas de cordas.",
  "validation.note-shape-mismatch-pitched": "Notas com altura são apenas para faixas com altura.",
  "validation.note-shape-mismatch-percussion": "Notas de percussão são apenas para faixas de percussão.",
  "validation.string-out-of-range": "A corda {string} está fora do intervalo 1–{max}.",
  "validation.fret-out-of-range": "O traste {fret} está fora do intervalo 0–{max}.",
  "validation.pitch-out-of-range": "A altura (oitava {octave}, tom {tone}) é inválida.",
  "validation.articulation-out-of-range": "A articulação {articulation} está fora do intervalo.",
  "validation.empty-fingering": "O dedilhado está vazio (melhor omitir o campo).",
  "validation.invalid-bend-points":
    "Um ponto de bend é inválido (deslocamento 0–{maxOffset} em ordem crescente, valor 0–{maxQuarterTones}).",
  "validation.effect-not-supported-pitched":
    "Notas com altura não podem usar hammer-on / pull-off, slide, harmônico nem trinado.",
  "validation.effect-not-supported-percussion":
    "Notas de percussão não podem usar hammer-on / pull-off, slide, harmônico, trinado, bend, vibrato nem dedilhado.",
  "validation.dangling-hammer": "Não há destino para o hammer-on / pull-off (próxima nota nesta corda).",
  "validation.dangling-tie": "Não há origem para a ligadura (nota anterior nesta corda).",
  "validation.invalid-pedalboard":
    "A pedaleira tem uma estrutura inválida (cada posição precisa de id, tipo, modelo, indicador de bypass e parâmetros numéricos, e os ids não podem se repetir).",
  "validation.location.track": "Faixa {index}",
  "validation.location.bar": "Compasso {index}",
  "validation.location.voice": "Voz {index}",
  "validation.location.beat": "Tempo {index}",
  "validation.location.grace": "Nota de ornamento",
  "validation.location.separator": " / ",
} satisfies Translation<typeof english>;
