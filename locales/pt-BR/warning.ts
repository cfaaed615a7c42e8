/*
 * Tells the user in Brazilian Portuguese what changed or may change when a score is read from or
 * written to a file. The entries fall into three groups. The first reports values that were
 * approximated, dropped or replaced by defaults during import. The second, under the export
 * prefix, names what a .gp file will lose or alter. The third, under the repaired prefix, lists
 * corrections made so that a damaged file could be opened. These are notices about a result,
 * unlike messages that refuse a song, so import and repair texts use the past tense.
 */
import type { Translation } from "../catalogue.ts";
import type { warning as english } from "../en/warning.ts";

/**
 * The verbs carry the degree of certainty. Most export-lost texts say a feature may be lost or
 * altered, while system breaks and pedalboards are said to be lost outright, and notes under a
 * simile are left out. Import texts likewise distinguish “aproximado”, “descartado” and
 * “substituído”. Clamping works in both directions for durations: longer than a whole note becomes
 * a whole note, and shorter than a semifusa becomes a semifusa. With a max of 4 the voice message
 * reads “Somente as primeiras 4 vozes”. Suffixes such as palmMute and letRing are camel case among
 * hyphenated keys and must stay exactly so to match the English table.
 */
export const warning = {
  "warning.no-initial-tempo": "Nenhum andamento inicial encontrado; usando {bpm} BPM.",
  "warning.keyboard-tuning-dropped":
    "A afinação provisória de uma faixa de piano/teclado foi descartada e a faixa foi importada como faixa com altura.",
  "warning.empty-beat-approximated": "Um tempo sem notas foi substituído por uma pausa.",
  "warning.note-shape-unknown": "Uma nota cuja forma não corresponde ao tipo de pauta foi descartada.",
  "warning.articulation-unknown": "Um ID de percussão desconhecido ({id}) foi aproximado.",
  "warning.grace-run-approximated":
    "Uma sequência de notas de ornamento foi aproximada para a primeira delas.",
  "warning.dots-clamped": "Pontos de aumento além de {max} foram arredondados para o limite.",
  "warning.overlapping-note-approximated": "Notas sobrepostas na mesma posição foram mescladas.",
  "warning.fret-beyond-neck": "Notas fora do braço foram movidas para o traste mais próximo.",
  "warning.tremolo-approximated": "Não foi possível ler a velocidade do tremolo de palhetada.",
  "warning.duration-too-long": "Figuras mais longas que uma semibreve foram arredondadas para semibreve.",
  "warning.duration-too-short": "Figuras mais curtas que uma semifusa foram arredondadas para semifusa.",
  "warning.dynamics-approximated":
    "Dinâmicas estendidas (pppp, sfz e afins) foram aproximadas aos oito níveis básicos.",
  "warning.trill-approximated": "Não foi possível ler a velocidade do trinado.",
  "warning.whammy-points-truncated":
    "A curva da alavanca estava escrita duas vezes; {dropped} pontos duplicados foram descartados.",
  "warning.grace-orphan": "Notas de ornamento sem um tempo seguinte foram descartadas.",
  "warning.grace-bend-unsupported": "Notas de ornamento com bend foram descartadas (não suportadas).",
  "warning.grace-effects-dropped":
    "Um bend ou texto de tempo em uma apojatura foi descartado (só a nota e sua ligação são mantidas).",
  "warning.dead-slap-unsupported": "Um dead slap (golpe abafado) foi substituído por uma pausa.",
  "warning.harmonic-unsupported": "Um tipo de harmônico não suportado foi descartado.",
  "warning.trill-unsupported": "Um trinado não suportado foi descartado.",
  "warning.no-voices": "Um compasso sem vozes foi importado como compasso vazio.",
  "warning.rhythm-ref-unresolved":
    "Não foi possível resolver uma referência de figura rítmica ({id}); a figura padrão foi usada.",
  "warning.note-ref-unresolved": "Uma nota cuja referência ({id}) não pôde ser resolvida foi descartada.",
  "warning.beat-ref-unresolved": "Um tempo cuja referência ({id}) não pôde ser resolvida foi descartado.",
  "warning.voice-ref-unresolved":
    "Uma voz cuja referência ({id}) não pôde ser resolvida foi substituída por uma voz vazia.",
  "warning.track-ref-unresolved": "Uma faixa cuja referência ({id}) não pôde ser resolvida foi descartada.",
  "warning.bar-ref-unresolved": "Um compasso cuja referência ({id}) não pôde ser resolvida foi descartado.",
  "warning.bar-voices-missing": "Um compasso sem vozes declaradas foi importado como compasso vazio.",
  "warning.no-master-bars": "O arquivo não tem compassos; um compasso vazio foi criado.",
  "warning.part-configuration-invalid":
    "Não foi possível ler a configuração de exibição (PartConfiguration); os padrões foram usados.",
  "warning.binary-stylesheet-invalid":
    "Não foi possível ler a folha de estilos da partitura (BinaryStylesheet); os padrões foram usados.",
  "warning.voices-clamped": "Somente as primeiras {max} vozes do compasso foram mantidas.",
  "warning.layout-configuration-invalid":
    "Não foi possível ler a visibilidade das faixas (LayoutConfiguration); todas as faixas serão exibidas.",
  "warning.stylesheet-value-unexpected":
    "Um valor de estilo de tipo inesperado ({key}) foi ignorado; o padrão foi usado.",
  "warning.beaming-unit-unknown":
    "Uma regra personalizada de barras de ligação cuja unidade ({denominator}) não corresponde a nenhuma figura foi ignorada.",
  "warning.sound-automation-unresolved": "Uma mudança de som cujo destino ({id}) não existe foi descartada.",
  "warning.display-scale-invalid":
    "Uma escala de largura de compasso inválida ({value}) foi ignorada; a largura padrão foi usada.",
  "warning.recording-left-out":
    "A gravação deste arquivo não é ouvida. Ela fica apenas no arquivo .gp, assim como as folhas de estilo dele.",
  "warning.export-metadata-changed": "Parte das informações da música é perdida ao exportar para .gp.",
  "warning.export-masterbar-changed":
    "Alguns atributos de compasso (fórmula de compasso, armadura, repetições, seções e afins) são perdidos ao exportar para .gp.",
  "warning.export-bar-changed":
    "Alguns atributos de compasso (clave, ottava, símile, numeração de compassos, pedal de sustentação) mudam ao exportar para .gp.",
  "warning.export-track-dropped": "Algumas faixas são perdidas ao exportar para .gp.",
  "warning.export-track-changed":
    "Os atributos de faixa (nome, som, afinação, disposição da pauta, exibição, layout e afins) mudam ao exportar para .gp.",
  "warning.export-note-changed":
    "As posições das notas (corda/traste, altura, articulação) mudam ao exportar para .gp.",
  "warning.export-structure-changed":
    "A estrutura (número de compassos, vozes, número de tempos, tamanho dos acordes) muda ao exportar para .gp.",
  "warning.export-lost-tie": "As ligaduras podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-hammer":
    "Os hammer-on / pull-off podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-slide": "Os slides podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-bend": "Os bends podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-vibrato": "O vibrato pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-dead": "As notas mortas podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-ghost": "As notas fantasma podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-palmMute": "O palm mute pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-letRing": "O let ring pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-accent": "Os acentos podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-staccato": "O staccato pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-tapping": "O tapping pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-harmonic": "Os harmônicos podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-trill": "Os trinados podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-tuplet": "As quiálteras podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-dots": "Os pontos de aumento podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-dynamics": "A dinâmica pode ser perdida ou alterada ao exportar para .gp.",
  "warning.export-lost-text": "O texto dos tempos pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-chord": "Os acordes podem ser perdidos ou alterados ao exportar para .gp.",
  "warning.export-lost-strum": "As batidas podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-pickStroke":
    "A direção da palhetada pode ser perdida ou alterada ao exportar para .gp.",
  "warning.export-lost-tremolo": "O tremolo de palhetada pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-grace": "As notas de ornamento podem ser perdidas ou alteradas ao exportar para .gp.",
  "warning.export-lost-whammy": "A alavanca pode ser perdida ou alterada ao exportar para .gp.",
  "warning.export-lost-ottava": "A ottava pode ser perdida ou alterada ao exportar para .gp.",
  "warning.export-lost-lyrics": "A letra pode ser perdida ou alterada ao exportar para .gp.",
  "warning.export-lost-fingering": "O dedilhado pode ser perdido ou alterado ao exportar para .gp.",
  "warning.export-lost-systemBreaks": "As quebras de sistema são perdidas ao exportar para .gp.",
  "warning.export-lost-pedalboard": "A pedaleira é perdida ao exportar para .gp.",
  "warning.export-lost-hiddenNotes": "As notas sob um símile ficam de fora ao exportar para .gp.",
  "warning.repaired-fields":
    "Foram corrigidos ou removidos valores que nenhuma música pode ter para abrir o arquivo.",
  "warning.repaired-systems-layout":
    "Foram removidos números de compassos inválidos da disposição de sistemas para abrir o arquivo.",
  "warning.repaired-system-breaks":
    "Foram removidas quebras de sistema que apontavam para fora da música para abrir o arquivo.",
  "warning.repaired-bend-points":
    "Foram corrigidos pontos de bend fora do intervalo ou fora de ordem para abrir o arquivo.",
  "warning.repaired-whammy-points":
    "Foram corrigidos pontos de alavanca fora do intervalo ou fora de ordem para abrir o arquivo.",
  "warning.repaired-string-out-of-range":
    "Foram removidas notas em cordas que a faixa não tem para abrir o arquivo.",
  "warning.repaired-duplicate-notes":
    "Foram removidas notas que dividiam corda, tecla ou peça de percussão com outra do mesmo tempo para abrir o arquivo.",
  "warning.repaired-sustain-pedals":
    "Foram removidas marcas de pedal de sustentação que não alternavam entre pisar e soltar para abrir o arquivo.",
} satisfies Translation<typeof english>;
