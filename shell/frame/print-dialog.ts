/*
 * Fills the shared dialog with a printer list, a number of copies and a page selection, and ends
 * it through `finish`. The print button and the dialog's `submit` both run `print`, so neither
 * gets past the input checks.
 */
import type { ShellTexts } from "../api.ts";
import type { PrintChoice, PrintQuestion } from "./contract.ts";
import { button, field, openDialog } from "./dialog.ts";
import { element } from "./element.ts";

/** Asks for printer, copies and pages; null when dismissed. */
export const askPrint = (
  { title, printers, defaultPrinter }: PrintQuestion,
  texts: ShellTexts,
): Promise<PrintChoice | null> =>
  openDialog<PrintChoice>(texts.print, (finish) => {
    const printer = element(
      "select",
      { className: "field" },
      ...printers.map((name) => element("option", { value: name, selected: name === defaultPrinter }, name)),
    );
    const copies = element("input", {
      className: "field num",
      type: "number",
      min: "1",
      max: "99",
      value: "1",
    });
    // Takes single pages and ranges parted by commas, such as "1-3, 5". An empty field passes too,
    // since browsers don't test a pattern against an empty value.
    const pages = element("input", {
      className: "field num",
      placeholder: texts.allPages,
      pattern: "\\s*\\d+(\\s*-\\s*\\d+)?(\\s*,\\s*\\d+(\\s*-\\s*\\d+)?)*\\s*",
    });
    const print = () => {
      // The first invalid field gets the focus and the dialog stays open, with nothing sent.
      const wrong = [copies, pages].find((input) => !input.checkValidity());
      if (wrong) return wrong.focus();
      // An empty copies field is valid but reads as NaN, which becomes 1. Pages lose their blanks,
      // so "1 - 3, 5" goes out as "1-3,5".
      finish({
        printer: printer.value,
        copies: copies.valueAsNumber || 1,
        pages: pages.value.replaceAll(/\s/g, ""),
      });
    };
    const start = button(texts.print, "btn-primary", print);
    start.autofocus = true;
    return {
      className: "print-dialog",
      submit: print,
      body: [
        element("p", { className: "hint" }, title),
        field(texts.printer, printer),
        field(texts.copies, copies),
        field(texts.pages, pages),
      ],
      footer: [button(texts.cancel, "btn", () => finish(null)), start],
    };
  });
