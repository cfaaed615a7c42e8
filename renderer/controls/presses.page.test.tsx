/*
 * Checks in a real browser that `endDoubleClicks` swallows the second half of a double click once
 * the first has opened or closed a dialog, and lets other presses through. One test counts what
 * reaches a page beneath a closing dialog or overlay; the other opens a dialog and types into its
 * field.
 */
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DialogShell } from "./dialog.tsx";
import { endDoubleClicks } from "./presses.ts";
import { show } from "./testing/controls-testing.tsx";

/**
 * Hears both the pointerdown and the click of the page's button, so one full click on it counts as
 * two calls.
 */
const press = vi.fn();

/** A dialog, or a list, over a page that hears every press. */
function OverPage({ isDialog }: { isDialog: boolean }) {
  const [isOpen, setOpen] = useState(true);
  const apply = (
    <button type="button" onClick={() => setOpen(false)}>
      Apply
    </button>
  );
  return (
    <>
      <button type="button" style={{ position: "fixed", inset: 0 }} onPointerDown={press} onClick={press} />
      {isOpen && isDialog && (
        <DialogShell title="Tuning" onClose={press}>
          {apply}
        </DialogShell>
      )}
      {isOpen && !isDialog && <div style={{ position: "fixed", inset: 0 }}>{apply}</div>}
    </>
  );
}

// Of three clicks the first closes the cover. After a dialog the second is swallowed and the third
// gives 2 calls; after a plain overlay the second and third both arrive, giving 4.
test.each([
  ["a dialog does nothing to what lies beneath, and the next one counts", true, 2],
  ["anything else counts", false, 4],
])("a second click where the first has closed %s", async (_, isDialog, heard) => {
  press.mockClear();
  // `endDoubleClicks` returns the function that removes its listeners; without this they would
  // stay for the next test.
  onTestFinished(endDoubleClicks());
  show(<OverPage isDialog={isDialog} />);
  // Measured before clicking, because the button is gone after the first click while the others
  // must hit the same point.
  const { x, y } = page.getByRole("button", { name: "Apply" }).element().getBoundingClientRect();
  const position = { x: x + 5, y: y + 5 };
  await userEvent.tripleClick(document.body, { position, force: true });
  expect(press).toHaveBeenCalledTimes(heard);
});

/** A button of the page that opens a dialog with a field. */
function Opener() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button type="button" style={{ position: "fixed", top: 0, left: 0 }} onClick={() => setOpen(true)}>
        Section
      </button>
      {isOpen && (
        <DialogShell title="Section" onClose={() => setOpen(false)}>
          {/* biome-ignore lint/a11y/noAutofocus: as in the program's dialogs */}
          <input autoFocus />
        </DialogShell>
      )}
    </>
  );
}

test("a double click on what opens a dialog leaves it open, with the keyboard in its field", async () => {
  onTestFinished(endDoubleClicks());
  show(<Opener />);
  await userEvent.dblClick(document.body, { position: { x: 10, y: 10 }, force: true });
  // Typed to whatever has the focus, so the text arrives only if the second click has not taken it
  // from the input.
  await userEvent.keyboard("Verse");
  await expect.element(page.getByRole("textbox")).toHaveValue("Verse");
});
