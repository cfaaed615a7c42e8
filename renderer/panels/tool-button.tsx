import { actionShortcut, type MenuActionId } from "@quavrelle/bridge";
import type { ComponentProps } from "react";
import { classes, Tooltip } from "../controls/index.ts";

interface ToolButtonProps extends Omit<ComponentProps<"button">, "type"> {
  /** The button's hint and name. */
  label: string;
  /** The action that the button stands for; its shortcut is shown with the hint. */
  action?: MenuActionId | undefined;
  /** Makes it a switch. */
  pressed?: boolean;
}

/** An icon on a bar. */
export const ToolButton = ({ label, action, pressed, className, ...button }: ToolButtonProps) => (
  <Tooltip label={label} keys={action && actionShortcut(action)} placement="bottom">
    <button
      type="button"
      className={classes("icon-btn", pressed && "is-on", className)}
      aria-pressed={pressed}
      {...button}
    />
  </Tooltip>
);
