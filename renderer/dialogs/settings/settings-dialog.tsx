import { type ReactNode, useState } from "react";
import type { LatencyInfo } from "../../audio/index.ts";
import { PanelTabs } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { CloseButton, closeDialog, DialogShell, type SettingsTab } from "../frame/index.ts";
import { McpSettings } from "./ai-clients/mcp-settings.tsx";
import { AudioTab } from "./audio-tab.tsx";
import { DisplayTab } from "./display-tab.tsx";
import { GeneralTab } from "./general-tab.tsx";
import { ShortcutsTable } from "./shortcuts-table.tsx";

interface SettingsDialogProps {
  /** Where it begins. */
  tab: SettingsTab;
  /** Null while the audio engine doesn't run. */
  latency: LatencyInfo | null;
  /** Null while no input is open, or when it doesn't say. */
  inputLatencyMs: number | null;
}

/** How the user wants the program. Every change holds at once, and is kept. */
export function SettingsDialog({ tab: firstTab, latency, inputLatencyMs }: SettingsDialogProps) {
  const { t } = useT();
  const [tab, setTab] = useState(firstTab);
  const panels: Readonly<Record<SettingsTab, ReactNode>> = {
    general: <GeneralTab />,
    display: <DisplayTab />,
    audio: <AudioTab latency={latency} inputLatencyMs={inputLatencyMs} />,
    integration: <McpSettings />,
    shortcuts: <ShortcutsTable />,
  };
  const tabs = (Object.keys(panels) as SettingsTab[]).map((id) => ({
    id,
    label: t(`dialog.settings.tab.${id}`),
  }));
  const title = t("dialog.settings.title");
  return (
    <DialogShell
      title={title}
      helpTopic={`settings-${tab}`}
      width={560}
      onClose={closeDialog}
      tabs={<PanelTabs ariaLabel={title} tabs={tabs} value={tab} onChange={setTab} compact />}
      footer={<CloseButton />}
    >
      {panels[tab]}
    </DialogShell>
  );
}
