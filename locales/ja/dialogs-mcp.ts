import type { Translation } from "../catalogue.ts";
import type { mcpDialogs as english } from "../en/dialogs-mcp.ts";

export const mcpDialogs = {
  "dialog.mcpApproval.title": "AI からの操作要求",
  "dialog.mcpApproval.reject": "承認しない",
  "dialog.mcpApproval.approve": "承認する",
  "dialog.mcpApproval.countdown": "あと {seconds} 秒",
  "dialog.mcpApproval.intro": "外部の AI クライアントが{title}を要求しています。",
  "dialog.mcpApproval.noModelChange": "この操作は譜面の内容を変更しません(ファイルへの書き出しです)。",
  "dialog.mcpApproval.truncated": "変更が多いため、先頭の {count} 件だけを表示しています。",
  "dialog.mcpApproval.omittedDetail":
    "⚠ 数が変わった箇所については、中身の変更まではここに出していません。 一覧に無い変更が含まれている可能性があります。",
  "dialog.mcpApproval.noChange": "譜面の内容に変化はありません。",
  "dialog.mcpApproval.note":
    "承認すると通常の編集と同じように適用され、{undo} で取り消せます。 時間内に応答しない場合は自動的に拒否されます。",
  "dialog.mcp.title": "MCP サーバ",
  "dialog.mcp.enableToggle": "MCP サーバを有効にする",
  "dialog.mcp.enableHint":
    "外部の AI クライアントが、開いている曲を読んだり編集したりできるようになります。サーバはこのコンピュータ(127.0.0.1)の中だけで待ち受けます。AI の編集も通常の編集と同じ履歴に入り、{undo} で取り消せます。",
  "dialog.mcp.approval": "編集前に確認",
  "dialog.mcp.approvalToggle": "AI の編集を適用前に確認する",
  "dialog.mcp.approvalHint":
    "AI が譜面を変えようとするたびに、変わる箇所を示して確認します(保存やファイルへの書き出しも確認します)。読み取りは確認しません。時間内に応答しない場合は自動的に拒否されるので、AI が待ち続けることはありません。",
  "dialog.mcp.port": "ポート",
  "dialog.mcp.portA11y": "MCP サーバのポート番号",
  "dialog.mcp.url": "接続 URL",
  "dialog.mcp.token": "アクセストークン",
  "dialog.mcp.copy": "コピー",
  "dialog.mcp.regenerate": "再発行",
  "dialog.mcp.client": "使うクライアント",
  "dialog.mcp.clientA11y": "接続する AI クライアント",
  "dialog.mcp.desktopWhere":
    "Claude Desktop の Code タブとこのコンピュータで動く Cowork のタスクで使えます。クラウドで動く会話からは使えません。",
  "dialog.mcp.exportExtension": "Claude Desktop 用の拡張を書き出す…",
  "dialog.mcp.exported": "(書き出しました: {path})",
  "dialog.mcp.exportFailed": "拡張を書き出せませんでした: {detail}",
  "dialog.mcp.extensionFileType": "Claude Desktop の拡張",
  "dialog.mcp.oldExtension": "Claude Desktop 用の拡張を書き出し直してください。",
  "dialog.mcp.oldExtensionDetail":
    "インストールされている拡張は以前のバージョンのもので、このコンピュータのほかのユーザにだまされるおそれがあるため、Quavrelle は応答しなくなりました。「設定」›「連携」で拡張を書き出し、古いものと入れ替えてください。",
  "dialog.mcp.desktopStep1": "書き出したファイルを開くと Claude Desktop に拡張のインストール画面が出ます。",
  "dialog.mcp.desktopStep2":
    "インストールして「Access token」の欄に上のトークンを貼ります。ポートを変えた場合は「Port」の欄も合わせます。",
  "dialog.mcp.desktopStep3": "Claude Desktop の設定の「拡張機能」で Quavrelle を ON にします。",
  "dialog.mcp.desktopNewSession":
    "Quavrelle をあとから起動したときは、Code タブで新しいセッションを始めると使えます。Quavrelle がいない間に始めたセッションにはツールが届きません。",
  "dialog.mcp.desktopWarning":
    "インストール画面には赤い警告が出ます。この拡張はこのコンピュータの Quavrelle に接続するだけで、ほかのデータには触れません。",
  "dialog.mcp.advanced": "上級者向け: コマンドで追加する",
  "dialog.mcp.copyCommand": "コマンドをコピー",
  "dialog.mcp.codeHint":
    "ターミナルで実行すると Claude Code のすべてのプロジェクトと Claude Desktop の Code タブから使えるようになります。",
  "dialog.mcp.chatgptWhere":
    "ChatGPT デスクトップのチャットと Codex のスレッドで使えます。Web 版やスマートフォンの ChatGPT からは使えません。",
  "dialog.mcp.copyToml": "設定をコピー",
  "dialog.mcp.chatgptStep1":
    "コピーした設定をホームフォルダの「.codex/config.toml」の末尾へ貼ります。ファイルが無ければ作ります。",
  "dialog.mcp.chatgptStep2": "[mcp_servers.quavrelle] の項目がすでにあれば、その項目と置き換えます。",
  "dialog.mcp.chatgptStep3": "ChatGPT を終了して起動し直します。",
  "dialog.mcp.otherHint":
    "お使いのクライアントの MCP サーバ(HTTP)の設定へ接続 URL とアクセストークンを入れてください。クライアントごとの書き方はマニュアルにあります。",
  "dialog.mcp.otherManual": "クライアントごとの書き方を見る",
  "dialog.mcp.cloudNote":
    "AI 提供元の Web サイトでの会話・Web 版の ChatGPT・カスタムコネクタは、提供元のクラウドから接続するため、このコンピュータのサーバには届きません。",
  "dialog.mcp.copiedToken": "(トークンをコピーしました)",
  "dialog.mcp.copiedCommand": "(コマンドをコピーしました)",
  "dialog.mcp.copiedToml": "(設定をコピーしました)",
  "dialog.mcp.tokenWarningLead": "トークンは曲を編集できる鍵です。",
  "dialog.mcp.tokenWarningBody":
    "知っている人は誰でも、このコンピュータで開いている曲を読み書きできます。人に教えないでください。不安なときは「再発行」を押すと、それまでのトークンが無効になります。",
  "dialog.mcp.tokenPending": "(サーバを有効にすると発行されます)",
  "dialog.mcp.portInUse": "ポート {port} はほかのアプリが使っています。別のポートを指定してください。",
  "dialog.mcp.controlFailed": "MCP サーバの操作に失敗しました: {detail}",
  "dialog.mcp.client.claude": "Claude",
  "dialog.mcp.client.chatgpt": "ChatGPT",
  "dialog.mcp.client.other": "そのほか",
} satisfies Translation<typeof english>;
