/*
 * Holds the Spanish wording for two linked screens: the prompt that asks the user to approve an
 * edit requested by an external AI client, and the settings for the MCP server that such clients
 * connect to. It is constant data with no logic, and both imports are types, so they vanish at
 * build time and the module loads nothing else when it runs. The screens make the same promises in
 * separate entries: an unanswered request is rejected automatically, and {undo} reverts an AI edit
 * like a normal one. A change to either behaviour therefore means rewording the prompt and the
 * settings hints together.
 */
import type { Translation } from "../catalogue.ts";
import type { mcpDialogs as english } from "../en/dialogs-mcp.ts";

/**
 * Names in braces stay literal here and can be reordered but not translated: with 12 for
 * {seconds}, the countdown reads "Quedan 12 s". {undo} is the subject of its verb in both places,
 * so its replacement has to read as a noun. Some texts quote other labels and must change with
 * them: tokenWarningBody cites “Regenerar” from dialog.mcp.regenerate, and oldExtensionDetail
 * cites the settings title and its Integración tab. “Access token” and “Port” remain in English
 * because the step sends the user to fields so named on another application's screen. The config
 * path and TOML section header are literals the user has to match exactly.
 */
export const mcpDialogs = {
  "dialog.mcpApproval.title": "Solicitud de la IA",
  "dialog.mcpApproval.reject": "No aprobar",
  "dialog.mcpApproval.approve": "Aprobar",
  "dialog.mcpApproval.countdown": "Quedan {seconds} s",
  "dialog.mcpApproval.intro": "Un cliente de IA externo solicita: {title}",
  "dialog.mcpApproval.noModelChange": "Esta acción no cambia la partitura (escribe en un archivo).",
  "dialog.mcpApproval.truncated": "Demasiados cambios: solo se muestran los primeros {count}.",
  "dialog.mcpApproval.omittedDetail":
    "⚠ Donde han cambiado los recuentos, los cambios internos no se listan aquí. Puede haber cambios que no se muestren arriba.",
  "dialog.mcpApproval.noChange": "El contenido de la partitura no cambia.",
  "dialog.mcpApproval.note":
    "Al aprobar se aplica como una edición normal, así que {undo} lo deshace. Si no respondes a tiempo, se rechaza automáticamente.",
  "dialog.mcp.title": "Servidor MCP",
  "dialog.mcp.enableToggle": "Activar el servidor MCP",
  "dialog.mcp.enableHint":
    "Permite que un cliente de IA externo lea y edite la canción que tienes abierta. El servidor solo escucha en este equipo (127.0.0.1). Las ediciones de la IA entran en el mismo historial que las tuyas, así que {undo} las deshace.",
  "dialog.mcp.approval": "Confirmar antes de editar",
  "dialog.mcp.approvalToggle": "Confirmar las ediciones de la IA antes de aplicarlas",
  "dialog.mcp.approvalHint":
    "Cada vez que la IA intenta cambiar la partitura, te muestra qué cambiaría y te pregunta (también al guardar y al exportar a archivos). Las lecturas no se confirman. Si no respondes a tiempo, se rechaza automáticamente, así que la IA nunca espera indefinidamente.",
  "dialog.mcp.port": "Puerto",
  "dialog.mcp.portA11y": "Número de puerto del servidor MCP",
  "dialog.mcp.url": "URL de conexión",
  "dialog.mcp.token": "Token de acceso",
  "dialog.mcp.copy": "Copiar",
  "dialog.mcp.regenerate": "Regenerar",
  "dialog.mcp.client": "Cliente",
  "dialog.mcp.clientA11y": "Cliente de IA que se conecta",
  "dialog.mcp.desktopWhere":
    "Se puede usar en la pestaña Code de Claude Desktop y en las tareas de Cowork que se ejecutan en este equipo. No funciona en las conversaciones que se ejecutan en la nube.",
  "dialog.mcp.exportExtension": "Guardar la extensión para Claude Desktop…",
  "dialog.mcp.exported": "(guardada en {path})",
  "dialog.mcp.exportFailed": "No se pudo guardar la extensión: {detail}",
  "dialog.mcp.extensionFileType": "Extensión de Claude Desktop",
  "dialog.mcp.oldExtension": "Hay que volver a guardar la extensión para Claude Desktop.",
  "dialog.mcp.oldExtensionDetail":
    "La instalada es de una versión anterior, a la que otros usuarios de este equipo podían engañar, así que Quavrelle ya no le responde. Guarda la extensión en Ajustes › Integración e instálala en lugar de la antigua.",
  "dialog.mcp.desktopStep1":
    "Abre el archivo guardado. Claude Desktop muestra la pantalla de instalación de la extensión.",
  "dialog.mcp.desktopStep2":
    "Instálala y pega el token de acceso de arriba en “Access token”. Si cambiaste el puerto, ajusta también “Port”.",
  "dialog.mcp.desktopStep3": "Activa Quavrelle en Extensiones, en los ajustes de Claude Desktop.",
  "dialog.mcp.desktopNewSession":
    "Si abres Quavrelle más tarde, inicia una sesión nueva en la pestaña Code para usarlo. Las sesiones iniciadas mientras Quavrelle no estaba abierto no reciben sus herramientas.",
  "dialog.mcp.desktopWarning":
    "La pantalla de instalación muestra una advertencia en rojo. Esta extensión solo se conecta a Quavrelle en este equipo y no toca ningún otro dato.",
  "dialog.mcp.advanced": "Avanzado: añadir con un comando",
  "dialog.mcp.copyCommand": "Copiar el comando",
  "dialog.mcp.codeHint":
    "Ejecútalo en una terminal para usar Quavrelle desde todos los proyectos de Claude Code y desde la pestaña Code de Claude Desktop.",
  "dialog.mcp.chatgptWhere":
    "Funciona en los chats y en los hilos de Codex de la app de escritorio de ChatGPT. ChatGPT en la web y en el móvil no puede usarlo.",
  "dialog.mcp.copyToml": "Copiar la configuración",
  "dialog.mcp.chatgptStep1":
    "Pega la configuración copiada al final de “.codex/config.toml” en tu carpeta de inicio. Si el archivo no existe, créalo.",
  "dialog.mcp.chatgptStep2":
    "Si el archivo ya tiene una sección [mcp_servers.quavrelle], reemplaza esa sección.",
  "dialog.mcp.chatgptStep3": "Cierra ChatGPT y vuelve a abrirlo.",
  "dialog.mcp.otherHint":
    "Introduce la URL de conexión y el token de acceso en la configuración de servidores MCP (HTTP) de tu cliente. El manual explica cómo hacerlo en cada cliente.",
  "dialog.mcp.otherManual": "Ver cómo hacerlo en cada cliente",
  "dialog.mcp.cloudNote":
    "Las conversaciones en la web del proveedor de IA, ChatGPT en la web y los conectores personalizados se conectan desde la nube del proveedor, así que no llegan a un servidor de este equipo.",
  "dialog.mcp.copiedToken": "(token copiado)",
  "dialog.mcp.copiedCommand": "(comando copiado)",
  "dialog.mcp.copiedToml": "(configuración copiada)",
  "dialog.mcp.tokenWarningLead": "El token es una llave que permite editar tus canciones.",
  "dialog.mcp.tokenWarningBody":
    "Cualquiera que lo conozca puede leer y escribir la canción abierta en este equipo. No lo compartas. Si tienes dudas, “Regenerar” invalida el token anterior.",
  "dialog.mcp.tokenPending": "(se emite al activar el servidor)",
  "dialog.mcp.portInUse": "Otra aplicación ya está usando el puerto {port}. Elige otro puerto.",
  "dialog.mcp.controlFailed": "No se pudo controlar el servidor MCP: {detail}",
  "dialog.mcp.client.claude": "Claude",
  "dialog.mcp.client.chatgpt": "ChatGPT",
  "dialog.mcp.client.other": "Otros",
} satisfies Translation<typeof english>;
