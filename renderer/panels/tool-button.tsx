import type { ComponentProps } from "react";
import { Tooltip } from "../controls/index.ts";

interface ToolButtonProps extends Omit<ComponentProps<"button">, "type"> {
  /** The button's hint and name. */
  label: string;
  /** Makes it a switch. */
  pressed?: boolean;
}

/** An icon on a bar. */
export const ToolButton = ({ label, pressed, className, ...button }: ToolButtonProps) => (
  <Tooltip label={label} placement="bottom">
    <button
      type="button"
      className={["icon-btn", pressed && "is-on", className].filter(Boolean).join(" ")}
      aria-pressed={pressed}
      {...button}
    />
  </Tooltip>
);
