import type { Messages } from "../catalogue.ts";

export const mcpDialogs = {
  "dialog.mcpApproval.title": "Request from AI",
  "dialog.mcpApproval.reject": "Don’t Approve",
  "dialog.mcpApproval.approve": "Approve",
  "dialog.mcpApproval.countdown": "{seconds}s left",
  "dialog.mcpApproval.intro": "An external AI client is requesting: {title}",
  "dialog.mcpApproval.noModelChange": "This action does not change the score (it writes to a file).",
  "dialog.mcpApproval.truncated": "Too many changes — showing only the first {count}.",
  "dialog.mcpApproval.omittedDetail":
    "⚠ Where counts changed, the inner changes are not listed here. Changes not shown above may be included.",
  "dialog.mcpApproval.noChange": "The score content does not change.",
  "dialog.mcpApproval.note":
    "Approving applies it like a normal edit, so {undo} undoes it. If you do not respond in time it is rejected automatically.",
  "dialog.mcp.title": "MCP Server",
  "dialog.mcp.enableToggle": "Enable the MCP server",
  "dialog.mcp.enableHint":
    "Lets an external AI client read and edit the song you have open. The server listens only on this computer (127.0.0.1). AI edits go into the same history as yours, so {undo} takes them back.",
  "dialog.mcp.approval": "Confirm Before Editing",
  "dialog.mcp.approvalToggle": "Confirm AI edits before applying them",
  "dialog.mcp.approvalHint":
    "Every time the AI tries to change the score, shows you what would change and asks (saving and exporting to files are confirmed too). Reads are not confirmed. If you do not respond in time it is rejected automatically, so the AI never waits forever.",
  "dialog.mcp.port": "Port",
  "dialog.mcp.portA11y": "MCP server port number",
  "dialog.mcp.url": "Connection URL",
  "dialog.mcp.token": "Access Token",
  "dialog.mcp.copy": "Copy",
  "dialog.mcp.regenerate": "Regenerate",
  "dialog.mcp.client": "Client",
  "dialog.mcp.clientA11y": "AI client to connect",
  "dialog.mcp.desktopWhere":
    "Works in the Code tab of Claude Desktop and in Cowork tasks that run on this computer. Conversations that run in the cloud can’t use it.",
  "dialog.mcp.exportExtension": "Save Claude Desktop Extension…",
  "dialog.mcp.exported": "(saved to {path})",
  "dialog.mcp.exportFailed": "Couldn’t save the extension: {detail}",
  "dialog.mcp.extensionFileType": "Claude Desktop Extension",
  "dialog.mcp.oldExtension": "The extension for Claude Desktop must be saved again.",
  "dialog.mcp.oldExtensionDetail":
    "The installed one is of an earlier version that other users of this computer could trick, so Quavrelle no longer answers it. Save the extension in Settings › Integration, and install it in place of the old one.",
  "dialog.mcp.desktopStep1": "Open the saved file. Claude Desktop then shows the extension’s install screen.",
  "dialog.mcp.desktopStep2":
    "Install it and paste the token above into the “Access token” field. If you changed the port, change the “Port” field to match.",
  "dialog.mcp.desktopStep3": "Turn on Quavrelle under “Extensions” in the Claude Desktop settings.",
  "dialog.mcp.desktopNewSession":
    "If you started Quavrelle later, start a new session in the Code tab to use it. Sessions begun while Quavrelle was not running don’t get its tools.",
  "dialog.mcp.desktopWarning":
    "The install screen shows a red warning. This extension only connects to Quavrelle on this computer and doesn’t touch any other data.",
  "dialog.mcp.advanced": "Advanced: Add with a Command",
  "dialog.mcp.copyCommand": "Copy Command",
  "dialog.mcp.codeHint":
    "Run it in a terminal to use Quavrelle in every Claude Code project and in the Code tab of Claude Desktop.",
  "dialog.mcp.chatgptWhere":
    "Works in chats and Codex threads in the ChatGPT desktop app. ChatGPT on the web and on phones can’t use it.",
  "dialog.mcp.copyToml": "Copy Settings",
  "dialog.mcp.chatgptStep1":
    "Paste the copied settings at the end of “.codex/config.toml” in your home folder. Create the file if it doesn’t exist.",
  "dialog.mcp.chatgptStep2":
    "If the file already has a [mcp_servers.quavrelle] section, replace that section.",
  "dialog.mcp.chatgptStep3": "Quit ChatGPT and open it again.",
  "dialog.mcp.otherHint":
    "Enter the connection URL and access token in your client’s settings for an HTTP MCP server. The manual shows how for each client.",
  "dialog.mcp.otherManual": "See How for Each Client",
  "dialog.mcp.cloudNote":
    "Conversations on the AI provider’s website, ChatGPT on the web and custom connectors connect from the provider’s cloud, so they can’t reach a server on this computer.",
  "dialog.mcp.copiedToken": "(token copied)",
  "dialog.mcp.copiedCommand": "(command copied)",
  "dialog.mcp.copiedToml": "(settings copied)",
  "dialog.mcp.tokenWarningLead": "The token is a key that can edit your songs.",
  "dialog.mcp.tokenWarningBody":
    "Anyone who knows it can read and write the song open on this machine. Do not share it. If you are unsure, “Regenerate” invalidates the previous token.",
  "dialog.mcp.tokenPending": "(issued once the server is enabled)",
  "dialog.mcp.portInUse": "Another app is already using port {port}. Choose a different port.",
  "dialog.mcp.controlFailed": "Failed to control the MCP server: {detail}",
  "dialog.mcp.client.claude": "Claude",
  "dialog.mcp.client.chatgpt": "ChatGPT",
  "dialog.mcp.client.other": "Other",
} satisfies Messages;
