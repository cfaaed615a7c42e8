import type { Translation } from "../catalogue.ts";
import type { unsupported as english } from "../en/unsupported.ts";

export const unsupported = {
  "unsupported.beaming-rule-duration": "8 分音符以外の連桁規則は適用していません。",
  "unsupported.numbered-notation": "数字譜は描いていません。",
  "unsupported.triplet-feel": "トリプレットフィール(スウィング)の表示は描いていません。",
  "unsupported.slashed-beat": "スラッシュ表記の拍は通常の音符として描いています。",
  "unsupported.tablature-fingering": "運指は五線譜にのみ描きます。ここでは五線譜が非表示です。",
  "unsupported.timer-position": "時刻値を持たないタイマーは描いていません。",
  "unsupported.percussion-hidden": "記譜を非表示にしたパーカッショントラックには描く譜表がありません。",
  "unsupported.tablature-hidden": "すべての譜表を非表示にした弦トラックには描く譜表がありません。",
  "unsupported.pitched-staff": "五線譜を非表示にした音高トラックには描く譜表がありません。",
  "unsupported.bar-display-scale": "手動の小節幅は、段の切れ目が設定されたときと違うため適用していません。",
  "unsupported.multi-bar-rest": "複数小節休符は畳んでいません。",
} satisfies Translation<typeof english>;
