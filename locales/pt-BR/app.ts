import type { Translation } from "../catalogue.ts";
import type { app as english } from "../en/app.ts";

export const app = {
  "app.toolbar.new": "Novo",
  "app.toolbar.open": "Abrir…",
  "app.toolbar.save": "Salvar",
  "app.toolbar.saveDirty": "Salvar (alterações não salvas)",
  "app.toolbar.exportGp": "Exportar como .gp",
  "app.toolbar.printPdf": "Exportar PDF / Imprimir",
  "app.toolbar.undo": "Desfazer",
  "app.toolbar.redo": "Refazer",
  "app.toolbar.undoWith": "Desfazer: {label}",
  "app.toolbar.redoWith": "Refazer: {label}",
  "app.toolbar.zoom": "Zoom",
  "app.toolbar.layout": "Layout",
  "app.toolbar.layoutPage": "Página",
  "app.toolbar.layoutHorizontal": "Rolagem horizontal",
  "app.toolbar.scoreView": "Visualização da partitura",
  "app.toolbar.scoreSingle": "Uma faixa",
  "app.toolbar.scoreMulti": "Várias faixas",
  "app.toolbar.toggleLeftPanel": "Mostrar/ocultar o painel esquerdo (faixas, histórico de edição)",
  "app.toolbar.toggleBottomPanel": "Mostrar/ocultar o painel inferior (pedaleira, braço, avisos)",
  "app.toolbar.toggleInspector": "Mostrar/ocultar o inspetor",
  "app.error.banner": "Erro: {detail}",
  "app.error.saveFailed": "Não foi possível salvar: {detail}",
  "app.error.sampleNotFound": "Partitura de exemplo não encontrada: {id}",
  "app.error.sampleLoadFailed": "Não foi possível abrir a partitura de exemplo: {detail}",
  "app.error.drawFailed":
    "Não é possível desenhar esta música. Nada se perdeu: você pode salvá-la ou desfazer a última alteração.",
  "app.error.exportGpFailed": "Não foi possível exportar para .gp: {detail}",
  "app.error.exportMidiFailed": "Não foi possível exportar para MIDI: {detail}",
  "app.error.exportAudioFailed": "Não foi possível exportar para WAV: {detail}",
  "app.error.exportWhilePlaying": "Pare a reprodução antes de exportar.",
  "app.error.noSoundDevice":
    "Nenhum dispositivo de som responde, então nada pode ser ouvido. Conecte alto-falantes ou fones de ouvido: o som voltará sozinho.",
  "app.error.pdfExportFailed": "Não foi possível exportar o PDF: {detail}",
  "app.error.printFailed": "Não foi possível imprimir: {detail}",
  "app.error.restoreFailed": "Não foi possível restaurar: {detail}",
  "app.error.legacyGpUnsupported":
    "Este formato (.gp3 / .gp4 / .gp5) não pode ser aberto. Converta-o para .gp no Guitar Pro 8 e abra novamente.",
  "app.error.unreadableGp": "O arquivo está danificado ou não é um arquivo do Guitar Pro.",
  "app.error.newerFormatVersion":
    "Este arquivo foi salvo em uma versão mais recente do Quavrelle. Atualize o aplicativo e abra novamente.",
  "app.confirm.deleteTrack.title": "Excluir faixa",
  "app.confirm.deleteTrack.message": "Excluir a faixa “{name}”?",
  "app.crash.title": "O Quavrelle encontrou um problema",
  "app.crash.body":
    "Não foi possível exibir a tela por causa de um erro inesperado. Se um salvamento automático foi gravado, você pode restaurar as alterações não salvas na tela de boas-vindas.",
  "app.crash.backToWelcome": "Voltar à tela de boas-vindas",
  "app.scoreMenu.a11y": "Editar",
} satisfies Translation<typeof english>;
