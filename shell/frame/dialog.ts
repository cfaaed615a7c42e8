import { element } from "./element.ts";

/** Gives the keyboard back to what has it now; in the document a dialog takes it away. */
const rememberFocus = () => {
  const owner = document.activeElement;
  const inner = owner instanceof HTMLIFrameElement ? owner.contentDocument?.activeElement : null;
  return () => {
    (owner as HTMLElement | null)?.focus();
    (inner as HTMLElement | null | undefined)?.focus({ preventScroll: true });
  };
};

/**
 * Shows a dialog over the whole window and waits for `finish`, or for Escape, which gives null.
 * `build` makes its parts.
 */
export const openDialog = <T>(
  title: string,
  build: (finish: (answer: T) => void) => {
    body: (Node | string)[];
    footer: HTMLElement[];
    className?: string;
  },
): Promise<T | null> =>
  new Promise((resolve) => {
    const dialog = element("dialog");
    const giveFocusBack = rememberFocus();
    const finish = (answer: T | null) => {
      dialog.close();
      dialog.remove();
      giveFocusBack();
      resolve(answer);
    };
    const { body, footer, className = "" } = build(finish);
    dialog.className = `dialog ${className}`;
    dialog.ariaLabel = title;
    dialog.append(
      element("header", {}, element("h2", {}, title)),
      element("div", { className: "dialog-body" }, ...body),
      element("footer", {}, ...footer),
    );
    dialog.addEventListener("cancel", (event) => {
      event.preventDefault();
      finish(null);
    });
    document.body.append(dialog);
    dialog.showModal();
  });

export const button = (label: string, className: string, press: () => void): HTMLButtonElement => {
  const made = element("button", { className, type: "button" }, label);
  made.addEventListener("click", press);
  return made;
};

/** A label that stands before its control. */
export const field = (label: string, control: HTMLElement): HTMLElement =>
  element("label", { className: "frame-field" }, element("span", {}, label), control);
