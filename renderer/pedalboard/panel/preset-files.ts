import { getIpcClient } from "@quavrelle/bridge";
import { detailOf, getTranslator } from "../../i18n/index.ts";
import { pedalboardStore } from "../pedalboard-store.ts";
import { parsePresetFile, serializePresetFile } from "../presets/preset-file.ts";

/*
 * The user's presets out of the window and back. Both give what to tell the user: null when all went well, or when
 * the user changed their mind.
 */

const fileFilters = () => [{ name: getTranslator().t("pedal.preset.fileFilter"), extensions: ["json"] }];

const describeFailure = (error: unknown): string =>
  getTranslator().t("pedal.preset.importError.read", { detail: detailOf(error) });

export async function exportPresets(): Promise<string | null> {
  const text = serializePresetFile(pedalboardStore.getState().userPresets);
  try {
    await getIpcClient().dialog.saveFile({
      defaultName: "pedalboard-presets.json",
      filters: fileFilters(),
      bytes: new TextEncoder().encode(text),
    });
    return null;
  } catch (error) {
    return describeFailure(error);
  }
}

export async function importPresets(): Promise<string | null> {
  try {
    const file = await getIpcClient().dialog.openFile({ filters: fileFilters() });
    if (!file) return null;
    const result = parsePresetFile(new TextDecoder().decode(file.bytes));
    if (!result.ok) return getTranslator().t(`pedal.preset.importError.${result.reason}`);
    pedalboardStore.importUserPresets(result.presets);
    return null;
  } catch (error) {
    return describeFailure(error);
  }
}
