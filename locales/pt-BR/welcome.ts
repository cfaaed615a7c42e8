/*
 * Holds the Brazilian Portuguese text of the welcome page: starting or opening a song, the
 * samples, recent files, recovery of unsaved work and the note on usage data. The object is looked
 * up by the same dotted keys as its English counterpart, which is imported as a type only, so no
 * English text is loaded through this import at run time. Plain entries are strings, while entries
 * whose wording depends on a number go through counted with a singular and a plural text.
 */
import type { Translation } from "../catalogue.ts";
import { counted } from "../counted.ts";
import type { welcome as english } from "../en/welcome.ts";

/**
 * The words in braces, such as {count} and {time}, are names to be filled in and stay
 * untranslated. In the recovery summary noun and adjective both change with the number, "1
 * alteração não salva" but "3 alterações não salvas", and {time} stands in both forms so that
 * neither loses it. The satisfies clause checks the entries against the English type while the
 * object keeps its own inferred type.
 */
export const welcome = {
  "welcome.tagline": "Você escreve, o Quavrelle toca",
  "welcome.formats": "Compatível: .quavrelle / .gp (Guitar Pro 7–8) / .gpx (Guitar Pro 6)",
  "welcome.new.title": "Novo",
  "welcome.new.primaryName": "Guitarra elétrica",
  "welcome.new.primarySub": "6 cordas / E padrão",
  "welcome.preset.dropD": "Drop D",
  "welcome.preset.bass": "Baixo",
  "welcome.preset.sevenString": "7 cordas",
  "welcome.open.name": "Abrir…",
  "welcome.open.sub": "Abrir um projeto ou importar um arquivo",
  "welcome.samples.title": "Partituras de exemplo",
  "welcome.samples.note":
    "Abre como uma música nova (ao salvar, cria um arquivo separado, então o exemplo continua intacto).",
  "welcome.recent.title": "Arquivos recentes",
  "welcome.recent.count": counted("{count} arquivo", "{count} arquivos"),
  "welcome.recent.empty": "Nada ainda",
  "welcome.recent.emptyHint": "As músicas que você abrir ou salvar aparecem aqui",
  "welcome.recent.hintSelect": "Selecionar",
  "welcome.recent.hintOpen": "Abrir",
  "welcome.recent.autosaveNote": "O salvamento automático protege seu trabalho",
  "welcome.recent.today": "Hoje {time}",
  "welcome.recent.yesterday": "Ontem {time}",
  "welcome.recovery.title": "Seu trabalho anterior ainda está aqui",
  "welcome.recovery.summary": counted(
    "{count} alteração não salva (último salvamento {time})",
    "{count} alterações não salvas (último salvamento {time})",
  ),
  "welcome.recovery.discard": "Descartar",
  "welcome.recovery.discardTitle": "Descartar este trabalho para sempre?",
  "welcome.recovery.discardMessage": "Estas alterações não salvas serão excluídas.",
  "welcome.recovery.restore": "Restaurar",
  "welcome.recovery.dismiss": "Mais tarde (fechar)",
  "welcome.recovery.changedFile":
    "O arquivo mudou desde que você começou este trabalho: foi salvo em {time}. Ele fica como está até você salvar o trabalho anterior por cima.",
  "welcome.telemetry.title": "O Quavrelle envia dados de uso anônimos",
  "welcome.telemetry.body":
    "São apenas contagens, como a frequência de uso de um recurso; nunca suas partituras, nomes de arquivo ou títulos de músicas. Você pode desativar em Configurações › Geral.",
  "welcome.telemetry.openSettings": "Abrir Configurações",
  "welcome.sample.scarletEngine": "Banda de rock com piano — A menor, 132 BPM, 57 compassos",
  "welcome.sample.rosewoodLetters": "Guitarra solo neo-soul — E maior, 72 BPM, 48 compassos",
  "welcome.sample.lagrima": "F. Tárrega, violão clássico — E maior, 3/4, 16 compassos",
} satisfies Translation<typeof english>;
