/*
 * Words an action as one translated line, with counts standing in for a song.
 */
import { getTranslator } from "../../i18n/index.ts";
import type { AppAction } from "./action.ts";

/** What the user is asked to approve, in one line. */
export function describeAppAction(action: AppAction, filePath: string | null): string {
  const { t } = getTranslator();
  if (action.kind === "save")
    return t("mcp.approval.save", { path: filePath ?? t("mcp.approval.noFilePath") });
  if (action.kind === "replaceDocument") {
    const { tracks, masterBars } = action.song;
    return t("mcp.approval.replaceDocument", {
      tracks: t("mcp.approval.trackCount", { count: tracks.length }),
      bars: t("mcp.approval.barCount", { count: masterBars.length }),
    });
  }
  // The key is put together from the kind: `exportMidi` with `overwrite` gives
  // `mcp.approval.exportMidiOverwrite`, so each export kind needs two messages.
  return t(`mcp.approval.${action.kind}${action.overwrite ? "Overwrite" : ""}`, { path: action.path });
}
