import { ToggleSwitch } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { Setting } from "../frame/index.ts";

interface SwitchSettingProps {
  /** The last part of its message keys. */
  name: "autoReflow" | "restFill" | "barFill" | "systemBreaks";
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** Something that the program does or doesn't do. */
export function SwitchSetting({ name, ...control }: SwitchSettingProps) {
  const { t } = useT();
  return (
    <Setting label={t(`dialog.settings.${name}`)} hint={t(`dialog.settings.${name}Hint`)}>
      <ToggleSwitch label={t(`dialog.settings.${name}Toggle`)} {...control} />
    </Setting>
  );
}
