import type { Translation } from "../catalogue.ts";
import type { common as english } from "../en/common.ts";
import { untitled } from "../untitled.ts";

export const common = {
  "common.ok": "OK",
  "common.cancel": "キャンセル",
  "common.close": "閉じる",
  "common.opensInBrowser": "ブラウザで開きます",
  "common.delete": "削除",
  "common.save": "保存",
  "common.apply": "適用",
  "common.add": "追加",
  "common.none": "なし",
  "common.increase": "増やす",
  "common.decrease": "減らす",
  "common.chooseKind": "{label}の種類を選ぶ",
  "song.untitled": untitled.ja,
  "file.filter.gp": "タブ譜 (.gp)",
  "file.filter.gpOpen": "タブ譜 (.gp / .gpx)",
  "file.filter.midi": "MIDI(.mid)",
  "file.filter.wav": "WAV オーディオ(.wav)",
  "file.filter.supported": "対応ファイル",
} satisfies Translation<typeof english>;
