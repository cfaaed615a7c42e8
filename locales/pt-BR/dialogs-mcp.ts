/*
 * Holds the Brazilian Portuguese text for two connected pieces of interface: the prompt that asks
 * the user to approve a change requested by an external AI client, and the settings panel that
 * turns the MCP server on and explains how to connect a client. The entries are plain strings in a
 * flat object, with slots in braces for values known only at run time. The English table is
 * imported as a type only, so it shapes the compile-time check without being loaded by this
 * import. Both groups describe the same behaviour, such as refusal on timeout and undo, so their
 * wording has to agree.
 */
import type { Translation } from "../catalogue.ts";
import type { mcpDialogs as english } from "../en/dialogs-mcp.ts";

/**
 * Several entries depend on text elsewhere. The token warning quotes “Gerar novamente”, the label
 * of the regenerate button, so renaming one means renaming both. “Access token” and “Port” stay in
 * English because the steps cite them as field names on another application's screen, and the
 * config path and section header must be typed literally. Numbered steps are meant to be read in
 * order. The truncation notice says how many changes are listed: a count of 50 gives “apenas as
 * primeiras 50”. The omitted-detail warning covers another case, where counts changed and the
 * inner changes are not itemised.
 */
export const mcpDialogs = {
  "dialog.mcpApproval.title": "Solicitação da IA",
  "dialog.mcpApproval.reject": "Não aprovar",
  "dialog.mcpApproval.approve": "Aprovar",
  "dialog.mcpApproval.countdown": "Faltam {seconds} s",
  "dialog.mcpApproval.intro": "Um cliente de IA externo está solicitando: {title}",
  "dialog.mcpApproval.noModelChange": "Esta ação não altera a partitura (ela grava em um arquivo).",
  "dialog.mcpApproval.truncated": "Alterações demais — mostrando apenas as primeiras {count}.",
  "dialog.mcpApproval.omittedDetail":
    "⚠ Onde as contagens mudaram, as alterações internas não são listadas aqui. Pode haver alterações que não aparecem acima.",
  "dialog.mcpApproval.noChange": "O conteúdo da partitura não muda.",
  "dialog.mcpApproval.note":
    "Aprovar aplica como uma edição normal, então {undo} desfaz. Se você não responder a tempo, a solicitação é recusada automaticamente.",
  "dialog.mcp.title": "Servidor MCP",
  "dialog.mcp.enableToggle": "Ativar o servidor MCP",
  "dialog.mcp.enableHint":
    "Permite que um cliente de IA externo leia e edite a música que você tem aberta. O servidor escuta apenas neste computador (127.0.0.1). As edições da IA entram no mesmo histórico que as suas, então {undo} desfaz.",
  "dialog.mcp.approval": "Confirmar antes de editar",
  "dialog.mcp.approvalToggle": "Confirmar as edições da IA antes de aplicá-las",
  "dialog.mcp.approvalHint":
    "Toda vez que a IA tentar alterar a partitura, mostra o que mudaria e pergunta (salvar e exportar arquivos também são confirmados). Leituras não são confirmadas. Se você não responder a tempo, a solicitação é recusada automaticamente, então a IA nunca espera para sempre.",
  "dialog.mcp.port": "Porta",
  "dialog.mcp.portA11y": "Número da porta do servidor MCP",
  "dialog.mcp.url": "URL de conexão",
  "dialog.mcp.token": "Token de acesso",
  "dialog.mcp.copy": "Copiar",
  "dialog.mcp.regenerate": "Gerar novamente",
  "dialog.mcp.client": "Cliente",
  "dialog.mcp.clientA11y": "Cliente de IA a conectar",
  "dialog.mcp.desktopWhere":
    "Funciona na aba Code do Claude Desktop e nas tarefas do Cowork que rodam neste computador. Não funciona nas conversas que rodam na nuvem.",
  "dialog.mcp.exportExtension": "Salvar a extensão para o Claude Desktop…",
  "dialog.mcp.exported": "(salva em {path})",
  "dialog.mcp.exportFailed": "Não foi possível salvar a extensão: {detail}",
  "dialog.mcp.extensionFileType": "Extensão do Claude Desktop",
  "dialog.mcp.oldExtension": "A extensão para o Claude Desktop precisa ser salva de novo.",
  "dialog.mcp.oldExtensionDetail":
    "A que está instalada é de uma versão anterior, que outros usuários deste computador podiam enganar, por isso o Quavrelle não responde mais a ela. Salve a extensão em Configurações › Integração e instale-a no lugar da antiga.",
  "dialog.mcp.desktopStep1":
    "Abra o arquivo salvo. O Claude Desktop mostra a tela de instalação da extensão.",
  "dialog.mcp.desktopStep2":
    "Instale e cole o token de acesso acima em “Access token”. Se você mudou a porta, ajuste também “Port”.",
  "dialog.mcp.desktopStep3": "Ative o Quavrelle em Extensões, nas configurações do Claude Desktop.",
  "dialog.mcp.desktopNewSession":
    "Se você abrir o Quavrelle depois, inicie uma nova sessão na aba Code para usá-lo. As sessões iniciadas enquanto o Quavrelle não estava aberto não recebem as ferramentas dele.",
  "dialog.mcp.desktopWarning":
    "A tela de instalação mostra um aviso em vermelho. Esta extensão apenas se conecta ao Quavrelle neste computador e não acessa nenhum outro dado.",
  "dialog.mcp.advanced": "Avançado: adicionar com um comando",
  "dialog.mcp.copyCommand": "Copiar o comando",
  "dialog.mcp.codeHint":
    "Execute-o em um terminal para usar o Quavrelle em todos os projetos do Claude Code e na aba Code do Claude Desktop.",
  "dialog.mcp.chatgptWhere":
    "Funciona nos chats e nas threads do Codex do app de desktop do ChatGPT. O ChatGPT na web e no celular não consegue usá-lo.",
  "dialog.mcp.copyToml": "Copiar a configuração",
  "dialog.mcp.chatgptStep1":
    "Cole a configuração copiada no final de “.codex/config.toml” na sua pasta pessoal. Se o arquivo não existir, crie-o.",
  "dialog.mcp.chatgptStep2": "Se o arquivo já tiver uma seção [mcp_servers.quavrelle], substitua essa seção.",
  "dialog.mcp.chatgptStep3": "Feche o ChatGPT e abra-o de novo.",
  "dialog.mcp.otherHint":
    "Informe a URL de conexão e o token de acesso nas configurações de servidores MCP (HTTP) do seu cliente. O manual mostra como fazer em cada cliente.",
  "dialog.mcp.otherManual": "Ver como fazer em cada cliente",
  "dialog.mcp.cloudNote":
    "As conversas no site do provedor da IA, o ChatGPT na web e os conectores personalizados se conectam a partir da nuvem do provedor e por isso não alcançam um servidor neste computador.",
  "dialog.mcp.copiedToken": "(token copiado)",
  "dialog.mcp.copiedCommand": "(comando copiado)",
  "dialog.mcp.copiedToml": "(configuração copiada)",
  "dialog.mcp.tokenWarningLead": "O token é uma chave que permite editar suas músicas.",
  "dialog.mcp.tokenWarningBody":
    "Quem souber o token pode ler e escrever a música aberta nesta máquina. Não compartilhe. Na dúvida, “Gerar novamente” invalida o token anterior.",
  "dialog.mcp.tokenPending": "(emitido quando o servidor é ativado)",
  "dialog.mcp.portInUse": "Outro aplicativo já está usando a porta {port}. Escolha outra porta.",
  "dialog.mcp.controlFailed": "Não foi possível controlar o servidor MCP: {detail}",
  "dialog.mcp.client.claude": "Claude",
  "dialog.mcp.client.chatgpt": "ChatGPT",
  "dialog.mcp.client.other": "Outros",
} satisfies Translation<typeof english>;
