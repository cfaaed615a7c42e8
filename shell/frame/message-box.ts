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
  isUnasked = false,
}: MessageOptions): Promise<number> => {
  const answer = await openDialog<number>(message, (finish) => {
    const footer = buttons.map((label, index) => {
      const isDefault = index === defaultButton;
      const made = button(label, isDefault ? "btn-primary" : "btn", () => finish(index));
      made.autofocus = isDefault;
      made.disabled = isUnasked;
      return made;
    });
    if (isUnasked)
      whenCalm(() => {
        for (const made of footer) made.disabled = false;
      });
    return {
      body: detail ? [element("p", {}, detail)] : [],
      footer: footer.reverse(),
      className: "message-box",
      isReady: () => !footer[0]?.disabled,
    };
  });
  return answer ?? closeButton;
};

const PAUSE_MS = 700;

/** Waits for a pause: keys and presses that follow each other right away were meant for what was there before. */
const whenCalm = (act: () => void) => {
  const signs = ["keydown", "pointerdown"];
  const end = () => {
    for (const sign of signs) window.removeEventListener(sign, wait, true);
    act();
  };
  let timer = setTimeout(end, PAUSE_MS);
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(end, PAUSE_MS);
  };
  for (const sign of signs) window.addEventListener(sign, wait, true);
};
