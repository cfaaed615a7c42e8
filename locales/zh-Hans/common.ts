/*
 * Holds the Simplified Chinese words shared across the app: button labels, file type names and the
 * name of a song without a title.
 */
import type { Translation } from "../catalogue.ts";
import type { common as english } from "../en/common.ts";
import { untitled } from "../untitled.ts";

/**
 * The untitled name comes from the shared table, so a change there reaches this catalogue too.
 */
export const common = {
  "common.ok": "确定",
  "common.cancel": "取消",
  "common.close": "关闭",
  "common.opensInBrowser": "将在浏览器中打开",
  "common.delete": "删除",
  "common.save": "保存",
  "common.apply": "应用",
  "common.add": "添加",
  "common.none": "无",
  "common.increase": "增加",
  "common.decrease": "减少",
  "common.chooseKind": "选择 {label} 的类型",
  "song.untitled": untitled["zh-Hans"],
  "file.filter.gp": "六线谱 (.gp)",
  "file.filter.gpOpen": "六线谱 (.gp / .gpx)",
  "file.filter.midi": "MIDI(.mid)",
  "file.filter.wav": "WAV 音频(.wav)",
  "file.filter.supported": "支持的文件",
} satisfies Translation<typeof english>;
