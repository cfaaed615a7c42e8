import type { MessageOptions } from "../api.ts";
import { button, openDialog } from "./dialog.ts";
import { element } from "./element.ts";

/** Gives the index of the pressed button. The first stands at the right end. */
export const askMessage = async ({
  message,
  detail,
  buttons,
  defaultButton,
  closeButton,
}: MessageOptions): Promise<number> => {
  const answer = await openDialog<number>(message, (finish) => {
    const footer = buttons.map((label, index) => {
      const isDefault = index === defaultButton;
      const made = button(label, isDefault ? "btn-primary" : "btn", () => finish(index));
      made.autofocus = isDefault;
      return made;
    });
    return {
      body: detail ? [element("p", {}, detail)] : [],
      footer: footer.reverse(),
      className: "message-box",
    };
  });
  return answer ?? closeButton;
};
