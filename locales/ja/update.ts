import type { Translation } from "../catalogue.ts";
import type { update as english } from "../en/update.ts";

export const update = {
  "update.upToDate": "Quavrelle は最新です。",
  "update.available": "バージョン {version} が公開されています。",
  "update.ready": "アップデートの準備ができました。",
  "update.failed": "更新を確認できませんでした。",
  "update.failed.detail": "インターネットに接続できません。接続を確認してから、もう一度お試しください。",
  "update.upToDate.detail": "お使いのバージョンは {version} です。",
  "update.available.detail": "いまダウンロードしますか?ダウンロード中も作業を続けられます。",
  "update.ready.detail":
    "インストールを終えるには再起動が必要です。次に終了するときにインストールすることもできます。",
  "update.button.download": "ダウンロード",
  "update.button.restart": "再起動",
  "update.button.later": "あとで",
} satisfies Translation<typeof english>;
