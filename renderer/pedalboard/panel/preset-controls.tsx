/*
 * Offers the factory and user presets for the shown board, and saves, deletes, exports and imports
 * the user's own. The selected preset is not remembered but found by comparing the chain with the
 * known presets, so it follows any edit of the board. Choosing a preset replaces the board through
 * replaceShownBoard, while saving and deleting go to pedalboardStore. One state field tells which
 * dialog is open, another holds the message of the last file exchange.
 */
import { useState } from "react";
import { useStore } from "zustand";
import type { PedalChain } from "../../contracts/index.ts";
import { Select } from "../../controls/index.ts";
import { ConfirmDialog, PromptDialog } from "../../dialogs/frame/index.ts";
import { useT } from "../../i18n/index.ts";
import { pedalboardStore } from "../pedalboard-store.ts";
import { createFactoryPresets } from "../presets/factory-presets.ts";
import { matchPreset } from "../presets/match-preset.ts";
import { HeadButton } from "./head-button.tsx";
import { exportPresets, importPresets } from "./preset-files.ts";
import { replaceShownBoard } from "./shown-board.ts";

/** Puts a whole board together at one stroke, and keeps the user's own. */
export function PresetControls({ chain }: { readonly chain: PedalChain }) {
  const { t } = useT();
  const userPresets = useStore(pedalboardStore, (state) => state.userPresets);
  // The function is passed uncalled, so React runs it for the initial state and keeps the result.
  // The preset objects must stay the same between renders, because they serve as option values.
  const [factoryPresets] = useState(createFactoryPresets);
  const [question, setQuestion] = useState<"save" | "delete" | null>(null);
  const [error, setError] = useState<string | null>(null);
  const current = matchPreset(chain, [...factoryPresets, ...userPresets]);
  // The matching preset if it is one of the user's; undefined for a factory preset or no match,
  // and then there is no delete button.
  const own = userPresets.find((preset) => preset === current);
  // If the board or the presets change while the delete question is open and no user preset
  // matches any more, the question is dropped; otherwise it would come back with the next match.
  // Setting state during render ends here, as the condition is false once it is null.
  if (question === "delete" && !own) setQuestion(null);

  // New ids keep the slots on the board apart from those in the preset. The copy is shallow, so a
  // pedal's params object is still shared with the preset and has to be replaced, not changed in
  // place.
  const copyToBoard = (preset: PedalChain) =>
    replaceShownBoard({ chain: preset.map((pedal) => ({ ...pedal, id: crypto.randomUUID() })) });

  // Clears the old message before the file dialog opens, then shows what `run` gives back; null
  // leaves the message empty.
  async function exchange(run: () => Promise<string | null>) {
    setError(null);
    setError(await run());
  }

  return (
    <>
      <span className="gap" />
      <Select
        className="preset-select"
        ariaLabel={t("pedal.preset.label")}
        placeholder={t("pedal.preset.editing")}
        value={current}
        onChange={(preset) => preset && copyToBoard(preset.chain)}
        groups={[
          {
            label: t("pedal.preset.groupFactory"),
            options: factoryPresets.map((preset) => ({ value: preset, label: t(preset.nameKey) })),
          },
          {
            label: t("pedal.preset.groupUser"),
            options: userPresets.map((preset) => ({ value: preset, label: preset.name })),
          },
        ].filter(({ options }) => options.length > 0)}
      />
      <HeadButton hint={t("pedal.preset.saveTooltip")} onClick={() => setQuestion("save")}>
        {t("pedal.preset.save")}
      </HeadButton>
      {own && (
        <HeadButton hint={t("pedal.preset.deleteTooltip")} onClick={() => setQuestion("delete")}>
          {t("pedal.preset.delete")}
        </HeadButton>
      )}
      {userPresets.length > 0 && (
        <HeadButton hint={t("pedal.preset.exportTooltip")} onClick={() => exchange(exportPresets)}>
          {t("pedal.preset.export")}
        </HeadButton>
      )}
      <HeadButton hint={t("pedal.preset.importTooltip")} onClick={() => exchange(importPresets)}>
        {t("pedal.preset.import")}
      </HeadButton>
      {error && (
        <span className="board-error" role="alert">
          {error}
        </span>
      )}
      {question === "save" && (
        <PromptDialog
          title={t("pedal.preset.saveTitle")}
          label={t("pedal.preset.nameLabel")}
          initialValue={own?.name ?? ""}
          onConfirm={(name) => {
            // The name starts as that of the matching user preset, so confirming it unchanged
            // replaces that preset.
            pedalboardStore.saveUserPreset(name, chain);
            setQuestion(null);
          }}
          onCancel={() => setQuestion(null)}
        />
      )}
      {question === "delete" && own && (
        <ConfirmDialog
          danger
          title={t("pedal.preset.deleteTitle")}
          message={t("pedal.preset.deleteConfirm", { name: own.name })}
          confirmLabel={t("pedal.preset.delete")}
          onConfirm={() => {
            pedalboardStore.deleteUserPreset(own.name);
            setQuestion(null);
          }}
          onCancel={() => setQuestion(null)}
        />
      )}
    </>
  );
}
