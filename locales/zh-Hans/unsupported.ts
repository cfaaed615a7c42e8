/*
 * Holds the Simplified Chinese notices about notation that a score contains but that is not drawn,
 * or is drawn in a plainer way.
 */
import type { Translation } from "../catalogue.ts";
import type { unsupported as english } from "../en/unsupported.ts";

/**
 * The part after "unsupported." is an identifier shared with the English keys, so only the
 * sentences are translated.
 */
export const unsupported = {
  "unsupported.beaming-rule-duration": "八分音符以外时值的符杠规则未应用。",
  "unsupported.numbered-notation": "简谱未绘制。",
  "unsupported.triplet-feel": "三连音律动(摇摆)的标记未绘制。",
  "unsupported.slashed-beat": "标记为斜线记谱的拍按普通音符绘制。",
  "unsupported.tablature-fingering": "指法仅在五线谱中绘制,而此处五线谱已隐藏。",
  "unsupported.timer-position": "没有保存时间值的计时器未绘制。",
  "unsupported.percussion-hidden": "隐藏了记谱的打击乐音轨没有可绘制的谱表。",
  "unsupported.tablature-hidden": "隐藏了全部谱表的弦乐音轨没有可绘制的谱表。",
  "unsupported.pitched-staff": "隐藏了五线谱的音高音轨没有可绘制的谱表。",
  "unsupported.bar-display-scale": "此行的换行位置与设置手动宽度时不同,因此未应用。",
  "unsupported.multi-bar-rest": "多小节休止符未折叠。",
} satisfies Translation<typeof english>;
