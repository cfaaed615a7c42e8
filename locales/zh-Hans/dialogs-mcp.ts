/*
 * Holds the Simplified Chinese text for two dialogs: the one that asks the user to approve a
 * change requested by an AI client, and the one that sets up the local server and guides the user
 * through connecting a client. The entries are plain strings under dotted keys, checked at compile
 * time against the type of the English catalogue. Names in braces, such as {seconds}, {undo} or
 * {detail}, mark where values go and must keep their spelling.
 */
import type { Translation } from "../catalogue.ts";
import type { mcpDialogs as english } from "../en/dialogs-mcp.ts";

/**
 * Some texts quote others, so they change together: the token warning names the button labelled by
 * dialog.mcp.regenerate, and its quoted words must match that label. Other quoted words belong to
 * programs outside this catalogue and stay as those show them, such as the "Access token" and
 * "Port" fields, the path of the settings file and the [mcp_servers.quavrelle] heading;
 * translated, they would send the user looking for something that is not there. The time limit is
 * told twice, in the approval note and in the approval hint, and both say that silence counts as a
 * refusal.
 */
export const mcpDialogs = {
  "dialog.mcpApproval.title": "来自 AI 的请求",
  "dialog.mcpApproval.reject": "不批准",
  "dialog.mcpApproval.approve": "批准",
  "dialog.mcpApproval.countdown": "剩余 {seconds} 秒",
  "dialog.mcpApproval.intro": "外部 AI 客户端请求:{title}",
  "dialog.mcpApproval.noModelChange": "此操作不会改变乐谱(它写入文件)。",
  "dialog.mcpApproval.truncated": "更改过多 — 仅显示前 {count} 项。",
  "dialog.mcpApproval.omittedDetail":
    "⚠ 数量发生变化的部分,其内部更改未在此列出。上面未显示的更改也可能包含在内。",
  "dialog.mcpApproval.noChange": "乐谱内容不会改变。",
  "dialog.mcpApproval.note": "批准后会像普通编辑一样应用,因此可用 {undo} 撤销。若未在时限内回应,将自动拒绝。",
  "dialog.mcp.title": "MCP 服务器",
  "dialog.mcp.enableToggle": "启用 MCP 服务器",
  "dialog.mcp.enableHint":
    "允许外部 AI 客户端读取和编辑你打开的乐曲。服务器只在本机(127.0.0.1)上监听。AI 的编辑与你的编辑进入同一份历史,因此可用 {undo} 撤销。",
  "dialog.mcp.approval": "编辑前确认",
  "dialog.mcp.approvalToggle": "在应用 AI 的编辑前先确认",
  "dialog.mcp.approvalHint":
    "每当 AI 要更改乐谱时,都会先显示将要更改的内容并征求同意(保存和导出到文件也会确认)。读取无需确认。若未在时限内回应,将自动拒绝,因此 AI 不会一直等待。",
  "dialog.mcp.port": "端口",
  "dialog.mcp.portA11y": "MCP 服务器的端口号",
  "dialog.mcp.url": "连接 URL",
  "dialog.mcp.token": "访问令牌",
  "dialog.mcp.copy": "复制",
  "dialog.mcp.regenerate": "重新生成",
  "dialog.mcp.client": "客户端",
  "dialog.mcp.clientA11y": "要连接的 AI 客户端",
  "dialog.mcp.desktopWhere":
    "可在 Claude Desktop 的 Code 标签页以及在本机上运行的 Cowork 任务中使用。在云端运行的对话无法使用。",
  "dialog.mcp.exportExtension": "导出 Claude Desktop 扩展…",
  "dialog.mcp.exported": "(已导出到 {path})",
  "dialog.mcp.exportFailed": "无法导出扩展:{detail}",
  "dialog.mcp.extensionFileType": "Claude Desktop 扩展",
  "dialog.mcp.oldExtension": "需要重新导出 Claude Desktop 扩展。",
  "dialog.mcp.oldExtensionDetail":
    "已安装的扩展来自旧版本,可能被这台电脑上的其他用户欺骗,因此 Quavrelle 不再响应它。请在 设置 › 集成 中导出扩展,并用它替换旧的扩展。",
  "dialog.mcp.desktopStep1": "打开导出的文件,Claude Desktop 会显示扩展的安装界面。",
  "dialog.mcp.desktopStep2":
    "安装后,把上面的访问令牌粘贴到“Access token”栏。如果你改过端口,也请同样修改“Port”栏。",
  "dialog.mcp.desktopStep3": "在 Claude Desktop 设置的“扩展”中启用 Quavrelle。",
  "dialog.mcp.desktopNewSession":
    "如果后来才启动 Quavrelle,请在 Code 标签页中新建会话再使用。Quavrelle 未运行时开始的会话无法使用它的工具。",
  "dialog.mcp.desktopWarning":
    "安装界面会显示红色警告。此扩展只连接本机上的 Quavrelle,不会接触任何其他数据。",
  "dialog.mcp.advanced": "高级:用命令添加",
  "dialog.mcp.copyCommand": "复制命令",
  "dialog.mcp.codeHint":
    "在终端中运行后,即可在所有 Claude Code 项目以及 Claude Desktop 的 Code 标签页中使用 Quavrelle。",
  "dialog.mcp.chatgptWhere":
    "可在 ChatGPT 桌面版的聊天和 Codex 线程中使用。网页版和手机上的 ChatGPT 无法使用。",
  "dialog.mcp.copyToml": "复制设置",
  "dialog.mcp.chatgptStep1":
    "把复制的设置粘贴到主文件夹中“.codex/config.toml”的末尾。如果该文件不存在,请新建。",
  "dialog.mcp.chatgptStep2": "如果文件中已有 [mcp_servers.quavrelle] 一节,请用它替换该节。",
  "dialog.mcp.chatgptStep3": "退出 ChatGPT 后重新打开。",
  "dialog.mcp.otherHint":
    "请在你的客户端的 MCP 服务器(HTTP)设置中填入连接 URL 和访问令牌。各客户端的写法见使用手册。",
  "dialog.mcp.otherManual": "查看各客户端的写法",
  "dialog.mcp.cloudNote":
    "AI 服务商网站上的对话、网页版 ChatGPT 和自定义连接器都从服务商的云端连接,因此无法访问本机上的服务器。",
  "dialog.mcp.copiedToken": "(已复制令牌)",
  "dialog.mcp.copiedCommand": "(已复制命令)",
  "dialog.mcp.copiedToml": "(已复制设置)",
  "dialog.mcp.tokenWarningLead": "令牌是一把能编辑你乐曲的钥匙。",
  "dialog.mcp.tokenWarningBody":
    "任何知道它的人都能读写本机上打开的乐曲。请勿分享。若不确定,可用“重新生成”作废之前的令牌。",
  "dialog.mcp.tokenPending": "(启用服务器后签发)",
  "dialog.mcp.portInUse": "端口 {port} 已被其他应用占用。请选择其他端口。",
  "dialog.mcp.controlFailed": "无法控制 MCP 服务器:{detail}",
  "dialog.mcp.client.claude": "Claude",
  "dialog.mcp.client.chatgpt": "ChatGPT",
  "dialog.mcp.client.other": "其他",
} satisfies Translation<typeof english>;
