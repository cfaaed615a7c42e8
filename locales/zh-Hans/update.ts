/*
 * Holds the Simplified Chinese text for checking, downloading and installing updates.
 */
import type { Translation } from "../catalogue.ts";
import type { update as english } from "../en/update.ts";

/**
 * Several keys come in pairs, a headline and a longer text under the same key with ".detail"
 * added.
 */
export const update = {
  "update.upToDate": "Quavrelle 已是最新版本。",
  "update.available": "有新版本 {version} 可用。",
  "update.ready": "更新已准备好安装。",
  "update.failed": "无法检查更新。",
  "update.failed.detail": "无法连接到互联网。请检查网络连接,然后重试。",
  "update.upToDate.detail": "当前版本为 {version}。",
  "update.available.detail": "现在下载吗?下载期间可以继续操作。",
  "update.ready.detail": "需要重新启动 Quavrelle 才能完成安装。也可以在下次退出时安装。",
  "update.button.download": "下载",
  "update.button.restart": "立即重新启动",
  "update.button.later": "稍后",
} satisfies Translation<typeof english>;
