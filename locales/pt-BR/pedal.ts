/*
 * Provides the Brazilian Portuguese text for the pedalboard: amp and effect models, knob labels,
 * presets, live input, board scope and the output meter. Model entries come in pairs, a short name
 * and a one-sentence description, under a key made of the pedal kind and the variant. The scope
 * entries describe a chain of inheritance in which a track can have its own board or follow the
 * song's, and a song board can in turn come from the app default or the factory one. The object is
 * flat and is checked against the English table's type at compile time.
 */
import type { Translation } from "../catalogue.ts";
import type { pedal as english } from "../en/pedal.ts";

/**
 * Keep the scope wording in step with the inheritance it explains. Forking copies the current
 * board to the track, and reverting discards that copy and follows the song again. Editing an
 * inherited song board writes it into the song, which the songInherited texts warn about. Import
 * replaces user presets of the same name, and its error text carries the 1 MB limit as literal
 * words, so it does not follow a changed limit. The meter suffix starts with the unit because it
 * is worded to follow a number: a latency of 12 gives “dB | Latência 12 ms”.
 */
export const pedal = {
  "pedal.model.ampsim.standard.name": "Amplificador",
  "pedal.model.ampsim.standard.description":
    "Amplificador versátil com três estágios de saturação e tone stack",
  "pedal.model.ampsim.brit.name": "Amplificador britânico",
  "pedal.model.ampsim.brit.description":
    "Crunch britânico com os médios-agudos à frente. Satura cedo, com aspereza",
  "pedal.model.ampsim.us.name": "Amplificador limpo americano",
  "pedal.model.ampsim.us.description": "Limpo, com muito headroom. Médios recuados e agudos cristalinos",
  "pedal.model.ampsim.higain.name": "Amplificador de alto ganho",
  "pedal.model.ampsim.higain.description":
    "Quatro estágios de saturação com graves firmes. Muito sustain para riffs e solos modernos",
  "pedal.model.ampsim.bass.name": "Amplificador de baixo",
  "pedal.model.ampsim.bass.description":
    "Dois estágios de saturação suave. Tone stack centrado nos médios-graves, que mantém o corpo do baixo",
  "pedal.model.cabinet.standard.name": "Gabinete",
  "pedal.model.cabinet.standard.description":
    "Ressonância do gabinete de alto-falantes (convolução com IR procedural)",
  "pedal.model.chorus.standard.name": "Chorus",
  "pedal.model.chorus.standard.description":
    "Delay modulado de duas vozes. O brilho clássico dos timbres limpos",
  "pedal.model.compressor.standard.name": "Compressor",
  "pedal.model.compressor.standard.description":
    "Compressor no estilo de estúdio. Uniformiza a palhetada e firma o nível antes do drive",
  "pedal.model.delay.standard.name": "Delay",
  "pedal.model.delay.standard.description":
    "Delay com realimentação e voz analógica, mais escura a cada repetição",
  "pedal.model.distortion.standard.name": "Distorção",
  "pedal.model.distortion.standard.description":
    "Dois estágios de clipping duro. Densa e cortante, para riffs e solos",
  "pedal.model.distortion.yellow.name": "Distorção amarela",
  "pedal.model.distortion.yellow.description":
    "Clipping assimétrico seguido de clipping duro. Os harmônicos pares deixam o som áspero e cheio",
  "pedal.model.distortion.fuzz.name": "Fuzz",
  "pedal.model.distortion.fuzz.description":
    "Distorção com gate, totalmente colapsada. Chiado tipo velcro conforme a nota decai",
  "pedal.model.eq3.standard.name": "EQ de 3 bandas",
  "pedal.model.eq3.standard.description":
    "Equalizador de três bandas com frequência de médios ajustável. Molda o timbre em qualquer ponto da cadeia",
  "pedal.model.modulation.phaser.name": "Phaser",
  "pedal.model.modulation.phaser.description":
    "Os notches dos estágios all-pass varrem o som. Um redemoinho lento e líquido",
  "pedal.model.modulation.flanger.name": "Flanger",
  "pedal.model.modulation.flanger.description":
    "Um delay muito curto em varredura, com realimentação. O sopro metálico de um jato",
  "pedal.model.modulation.tremolo.name": "Tremolo",
  "pedal.model.modulation.tremolo.description": "Faz o volume pulsar. O balanço dos amplificadores vintage",
  "pedal.model.overdrive.standard.name": "Overdrive",
  "pedal.model.overdrive.standard.description": "Clipping suave tanh direto. A base do crunch ao lead",
  "pedal.model.overdrive.transparent.name": "Overdrive transparente",
  "pedal.model.overdrive.transparent.description":
    "Clipping suave com os graves cortados antes. Mantém nítidos o ataque da palheta e os acordes",
  "pedal.model.reverb.hall.name": "Reverb de sala",
  "pedal.model.reverb.hall.description":
    "Cauda ampla de sala (IR procedural). A escolha padrão para dar profundidade",
  "pedal.model.reverb.plate.name": "Reverb de placa",
  "pedal.model.reverb.plate.description":
    "Cauda densa e brilhante de placa. Nítida e presente, um clássico de estúdio",
  "pedal.model.reverb.spring.name": "Reverb de molas",
  "pedal.model.reverb.spring.description":
    "O salto elástico e disperso de molas de verdade. O sabor dos amplificadores vintage",
  "pedal.model.reverb.ambient.name": "Reverb ambiente",
  "pedal.model.reverb.ambient.description":
    "Camadas tênues que crescem devagar. Envolve as notas como um pad",
  "pedal.model.reverb.shimmer.name": "Reverb shimmer",
  "pedal.model.reverb.shimmer.description":
    "Realimenta uma oitava acima na cauda. Os acordes viram pilares de luz",
  "pedal.param.attack": "Ataque",
  "pedal.param.bass": "Graves",
  "pedal.param.damp": "Amortecimento",
  "pedal.param.depth": "Profundidade",
  "pedal.param.drive": "Drive",
  "pedal.param.feedback": "Realimentação",
  "pedal.param.fuzz": "Fuzz",
  "pedal.param.gain": "Ganho",
  "pedal.param.irModel": "Modelo",
  "pedal.param.level": "Nível",
  "pedal.param.makeup": "Compensação",
  "pedal.param.master": "Master",
  "pedal.param.mid": "Médios",
  "pedal.param.mix": "Mistura",
  "pedal.param.presence": "Presença",
  "pedal.param.rate": "Velocidade",
  "pedal.param.ratio": "Ratio",
  "pedal.param.release": "Release",
  "pedal.param.shimmer": "Shimmer",
  "pedal.param.size": "Tamanho",
  "pedal.param.threshold": "Limiar",
  "pedal.param.time": "Tempo",
  "pedal.param.tone": "Timbre",
  "pedal.param.treble": "Agudos",
  "pedal.param.eq.low": "Baixos",
  "pedal.param.eq.mid": "Médios",
  "pedal.param.eq.high": "Altos",
  "pedal.param.eq.midFreq": "Freq. médios",
  "pedal.preset.clean": "Limpo",
  "pedal.preset.crunch": "Crunch",
  "pedal.preset.lead": "Lead",
  "pedal.preset.sparkleClean": "Limpo brilhante",
  "pedal.preset.bluesDrive": "Blues Drive",
  "pedal.preset.fuzzRock": "Fuzz Rock",
  "pedal.preset.modernMetal": "Metal moderno",
  "pedal.preset.shimmerAmbient": "Shimmer ambiente",
  "pedal.preset.label": "Predefinição",
  "pedal.preset.groupFactory": "De fábrica",
  "pedal.preset.groupUser": "Usuário",
  "pedal.preset.editing": "(editada)",
  "pedal.preset.save": "Salvar…",
  "pedal.preset.saveTooltip": "Salvar a cadeia atual como predefinição",
  "pedal.preset.saveTitle": "Salvar predefinição",
  "pedal.preset.nameLabel": "Nome da predefinição",
  "pedal.preset.delete": "Excluir",
  "pedal.preset.deleteTooltip": "Excluir esta predefinição de usuário",
  "pedal.preset.deleteTitle": "Excluir predefinição",
  "pedal.preset.deleteConfirm": "Excluir a predefinição “{name}”?",
  "pedal.preset.export": "Exportar…",
  "pedal.preset.exportTooltip": "Salvar todas as predefinições do usuário em um arquivo JSON",
  "pedal.preset.import": "Importar…",
  "pedal.preset.importTooltip":
    "Carregar predefinições do usuário de um arquivo JSON (as de mesmo nome são substituídas)",
  "pedal.preset.fileFilter": "Predefinições de pedaleira (.json)",
  "pedal.action.enable": "Ativar",
  "pedal.action.bypass": "Bypass",
  "pedal.action.remove": "Remover",
  "pedal.action.removeTooltip": "Remover o pedal",
  "pedal.a11y.switchModel": "Trocar o modelo de {pedal}",
  "pedal.a11y.remove": "Remover {pedal}",
  "pedal.a11y.bypass": "Bypass de {pedal}",
  "pedal.a11y.actions": "Ações de {pedal}",
  "pedal.add.button": "Pedal",
  "pedal.add.menu": "Pedal a adicionar",
  "pedal.live.label": "Tocar pela pedaleira",
  "pedal.live.a11y": "Tocar a entrada de áudio pela pedaleira da faixa atual",
  "pedal.live.pathInput": "Entrada",
  "pedal.live.pathBoard": "pedaleira de {track}",
  "pedal.live.pathOutput": "Saída",
  "pedal.live.howlingTitle": "Aviso de microfonia",
  "pedal.live.howlingMessage":
    "A entrada selecionada parece ser o microfone interno. Reproduzi-la pelos alto-falantes pode causar microfonia alta. Use fones de ouvido ou uma interface de áudio.",
  "pedal.live.howlingConfirm": "Ativar mesmo assim",
  "pedal.scope.label": "Escopo",
  "pedal.scope.song": "Música inteira",
  "pedal.scope.track": "Faixa: {name}",
  "pedal.scope.fork": "Tornar exclusiva",
  "pedal.scope.forkTooltip": "Copia a pedaleira atual para esta faixa, permitindo ajustá-la separadamente",
  "pedal.scope.revert": "Usar a da música",
  "pedal.scope.revertTooltip": "Descarta a pedaleira exclusiva e volta a seguir a da música inteira",
  "pedal.scope.songSound": "Música: {sound}",
  "pedal.scope.inheritedSong": "Esta faixa soa pela pedaleira da música para {sound}",
  "pedal.scope.inheritedApp": "Esta faixa soa pela pedaleira padrão do app para {sound}",
  "pedal.scope.inheritedFactory": "Esta faixa soa pela pedaleira de fábrica para {sound}",
  "pedal.scope.songInheritedApp":
    "Herda a pedaleira padrão do app para {sound}. Ao editar, ela é gravada na música",
  "pedal.scope.songInheritedFactory":
    "Herda a pedaleira de fábrica para {sound}. Ao editar, ela é gravada na música",
  "pedal.scope.noSongBoard":
    "Este som não tem pedaleira de música. Só uma pedaleira dedicada da faixa se aplica",
  "pedal.scope.revertSong": "Usar padrão do app",
  "pedal.scope.revertSongTooltip":
    "Descartar a pedaleira da música para {sound} e voltar a seguir o padrão do app",
  "pedal.scope.setAppDefault": "Definir como padrão do app",
  "pedal.scope.setAppDefaultTooltip":
    "Usar esta pedaleira como padrão do app para {sound} em todas as músicas",
  "pedal.scope.resetAppDefault": "Restaurar de fábrica",
  "pedal.scope.resetAppDefaultTooltip":
    "Descartar o padrão do app para {sound} e voltar à pedaleira de fábrica",
  "pedal.preset.importError.invalid-json": "O arquivo não é um JSON válido.",
  "pedal.preset.importError.not-preset-file":
    "O arquivo não é um arquivo de predefinições de pedaleira do Quavrelle.",
  "pedal.preset.importError.empty": "O arquivo não contém predefinições utilizáveis.",
  "pedal.preset.importError.too-large":
    "O arquivo é grande demais para ser um arquivo de predefinições (mais de 1 MB).",
  "pedal.preset.importError.read": "Não foi possível ler o arquivo: {detail}",
  "pedal.meter.tooltip": "Nível de saída da pedaleira",
  "pedal.meter.readoutSuffix": "dB | Latência {latency} ms",
} satisfies Translation<typeof english>;
