import { actionShortcut } from "@quavrelle/bridge";
import { memo } from "react";
import { SplitButton } from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { ToolButton } from "../tool-button.tsx";
import type { PaletteState } from "./palette-state.ts";
import type { KindTool, ToggleTool } from "./tools.tsx";

/*
 * Every key press draws the palette again. The buttons take plain values, so that only those that change are
 * drawn anew.
 */

export const Toggle = ({ tool, state }: { tool: ToggleTool; state: PaletteState }) => (
  <PlainToggle tool={tool} isOn={tool.isOn(state)} isDisabled={!state.has[tool.needs]} />
);

const PlainToggle = memo((props: { tool: ToggleTool; isOn: boolean; isDisabled: boolean }) => {
  const { t } = useT();
  const { action, label, command, icon } = props.tool;
  return (
    <ToolButton
      label={t(label)}
      action={action}
      pressed={props.isOn}
      disabled={props.isDisabled}
      onClick={() => scoreStore.apply(command())}
    >
      {icon}
    </ToolButton>
  );
});

export function Kinds({ tool, state }: { tool: KindTool; state: PaletteState }) {
  const notes = tool.needs === "stringNotes" ? state.stringNotes : state.notes;
  const kinds = new Set(notes.map((note) => tool.kindOf(note) ?? null));
  return (
    <PlainKinds
      tool={tool}
      isOn={tool.isOn(state)}
      isDisabled={!state.has[tool.needs]}
      common={kinds.size === 1 ? [...kinds][0] : undefined}
    />
  );
}

interface PlainKindsProps {
  tool: KindTool;
  isOn: boolean;
  isDisabled: boolean;
  /** The kind that all notes have, null when none has any, undefined when they differ. */
  common: string | null | undefined;
}

const PlainKinds = memo(({ tool, isOn, isDisabled, common }: PlainKindsProps) => {
  const { t } = useT();
  const option = (kind: string | null, label: string) => ({
    key: kind ?? "none",
    label,
    active: kind === common,
    onSelect: () => void scoreStore.apply(tool.command(kind)),
  });
  return (
    <SplitButton
      label={t(tool.label)}
      keys={tool.action && actionShortcut(tool.action)}
      icon={tool.kinds.find(({ kind }) => kind === common)?.icon ?? tool.icon}
      active={isOn}
      disabled={isDisabled}
      onMainClick={() => scoreStore.apply(tool.command(isOn ? null : tool.usual))}
      options={[
        ...tool.kinds.map(({ kind, label }) => option(kind, t(label))),
        option(null, t("common.none")),
      ]}
    />
  );
});
