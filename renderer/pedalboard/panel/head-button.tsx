import type { ComponentProps } from "react";
import { Tooltip } from "../../controls/index.ts";

interface HeadButtonProps extends Omit<ComponentProps<"button">, "type"> {
  /** What pressing it does, in a sentence. */
  hint: string;
}

/** A button with words on the panel's head. */
export const HeadButton = ({ hint, className = "btn-quiet", ...button }: HeadButtonProps) => (
  <Tooltip label={hint} describeOnly>
    <button type="button" className={className} {...button} />
  </Tooltip>
);
