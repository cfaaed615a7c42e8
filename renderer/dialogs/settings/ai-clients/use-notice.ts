import { getIpcClient } from "@quavrelle/bridge";
import type { MessageKey, MessageParams } from "@quavrelle/i18n";
import { useState } from "react";
import { useT } from "../../../i18n/index.ts";

/** What the last press on "Copy" or "Save" led to: one message at a time, beside its button. */
export interface Notice {
  /** The message's text while it is the last one; else empty. */
  textOf(key: MessageKey): string;
  show(key: MessageKey | null, params?: MessageParams): void;
  /** Copies a text and then shows the message. */
  copy(text: string, done: MessageKey): Promise<void>;
}

export function useNotice(): Notice {
  const { t } = useT();
  const [last, setLast] = useState<{ key: MessageKey; params: MessageParams } | null>(null);
  const show: Notice["show"] = (key, params = {}) => setLast(key && { key, params });
  return {
    textOf: (key) => (last?.key === key ? t(key, last.params) : ""),
    show,
    copy: async (text, done) => {
      try {
        await getIpcClient().clipboard.writeText(text);
        show(done);
      } catch (error) {
        console.error("[mcp] failed to copy to the clipboard:", error);
      }
    },
  };
}
