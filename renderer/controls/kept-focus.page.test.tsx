/*
 * Checks in a real browser where the focus goes when the control that has it disappears, is
 * disabled or is left. Small components stand in for parts of the window, and the tests press keys
 * on them as a user would. Most start keepFocus, which listens on the whole page, and so hand its
 * end function to onTestFinished. The focus moves a moment after the page changes, hence the
 * awaited expectations. The last test covers the Tab handling that AddPopover has of its own.
 */
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { handBackFocus } from "./focus.ts";
import { AddPopover, AddPopoverSubmit } from "./inspector-layout.tsx";
import { keepFocus } from "./kept-focus.ts";
import { ConfirmDialog } from "./questions.tsx";
import { show } from "./testing/controls-testing.tsx";

/**
 * Without `exact`, a name would also match as part of a longer one.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const score = () => page.getByRole("application");

/** A board with three pedals, and the score. */
function Board({ isAsking = false }: { isAsking?: boolean }) {
  const [pedals, setPedals] = useState(["A", "B", "C"]);
  const [asked, setAsked] = useState<string | null>(null);
  const remove = (pedal: string) => setPedals(pedals.filter((other) => other !== pedal));
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: as the score has it */}
      <div role="application" aria-label="Score" tabIndex={0} />
      <div data-region="bottom">
        {pedals.map((pedal) => (
          <article key={pedal} style={{ marginBottom: 8 }}>
            <button type="button">{pedal}</button>
            <button type="button" className="x" onClick={() => (isAsking ? setAsked(pedal) : remove(pedal))}>
              Remove {pedal}
            </button>
          </article>
        ))}
        <button type="button" disabled={pedals.length === 3} onClick={() => setPedals(["A", "B", "C"])}>
          Undo
        </button>
        <button type="button">Add</button>
      </div>
      {asked && (
        <ConfirmDialog
          title="Remove?"
          message=""
          confirmLabel="Yes"
          onCancel={() => setAsked(null)}
          onConfirm={() => {
            // The dialog goes along with the pedal, so keepFocus drops the dialog's place and
            // falls back on that of the remove button.
            remove(asked);
            setAsked(null);
          }}
        />
      )}
    </>
  );
}

/**
 * Listening has to begin before a control gets the focus, because keepFocus learns of a place only
 * from a focusin. The end functions run after a failed test too.
 */
const begin = (isAsking = false) => {
  onTestFinished(handBackFocus());
  onTestFinished(keepFocus());
  show(<Board isAsking={isAsking} />);
};

test("the neighbour of a control that goes or rests has the focus, and no held key", async () => {
  begin();
  button("Remove B").element().focus();
  // Five keydowns of one held key. The first removes B and the focus moves to Remove C, which the
  // repeats didn't press, so they are dropped and C stays.
  await userEvent.keyboard("{Enter>5/}");
  await expect.element(button("Remove C")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Remove A")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Undo")).toHaveFocus();
  // Undo brings back three pedals and is thereby disabled. As it is still on the page, the nearer
  // neighbour counts: Add, and not Remove C above the article's margin.
  await userEvent.keyboard(" ");
  await expect.element(button("Add")).toHaveFocus();
});

test("who presses on removes one after the other, and doesn't start what comes behind them", async () => {
  begin();
  button("Remove A").element().focus();
  // Three presses remove the pedals. The other two reach Undo within its calm time and are
  // dropped; had one got through, the articles would be back.
  await userEvent.keyboard("{Enter}{Enter}{Enter}{Enter}{Enter}");
  await expect.element(button("Undo")).toHaveFocus();
  await expect.element(page.getByRole("article")).not.toBeInTheDocument();
});

test("so it is when a dialog asked first", async () => {
  begin(true);
  button("Remove B").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Yes")).toBeVisible();
  button("Yes").element().focus();
  // A new press and no repeat, so the same key may answer here.
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Remove C")).toHaveFocus();
});

/** A field that says how many buttons follow it. */
function Strings() {
  const [count, setCount] = useState(1);
  return (
    <div role="dialog">
      <input aria-label="Count" onBlur={({ target }) => setCount(Number(target.value))} />
      {Array.from({ length: count }, (_, string) => (
        <button type="button" key={string}>
          String {string + 1}
        </button>
      ))}
    </div>
  );
}

test("Tab leads on from a field that adds others when it is left", async () => {
  onTestFinished(keepFocus());
  show(<Strings />);
  await userEvent.click(page.getByRole("textbox"));
  // Leaving the field raises the count from 1 to 3 while the focus is on its way to String 1.
  // keepFocus must let it arrive there.
  await userEvent.keyboard("3{Tab}");
  await expect.element(button("String 3")).toBeVisible();
  await expect.element(button("String 1")).toHaveFocus();
});

test("a held key doesn't answer the question that it has asked", async () => {
  begin(true);
  button("Remove B").element().focus();
  // The repeats find the focus on Yes, which this key didn't press, and so confirm nothing.
  await userEvent.keyboard("{Enter>50/}");
  await expect.element(button("Yes")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Remove C")).toHaveFocus();
});

test("a clicked control leaves the keys to the score", async () => {
  begin();
  await button("Remove B").click();
  await expect.element(score()).toHaveFocus();
  await expect.element(button("Remove B")).not.toBeInTheDocument();
  // Asked again after the removal, since that is what could draw the focus away.
  await expect.element(score()).toHaveFocus();
});

test("a field that was left never has the keys again by itself", async () => {
  onTestFinished(handBackFocus());
  onTestFinished(keepFocus());
  // The score stands in a `main` here, so going there counts as a place and replaces that of the
  // field.
  show(
    <>
      <main>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: as the score has it */}
        <div role="application" aria-label="Score" tabIndex={0} />
      </main>
      <p>Empty</p>
      <div data-region="inspector">
        <input />
      </div>
    </>,
  );
  const field = page.getByRole("textbox");
  await field.click();
  await userEvent.keyboard("96{Enter}");
  await expect.element(score()).toHaveFocus();
  // Plain text takes no focus, so this click leaves it on nothing.
  await page.getByText("Empty").click();
  await expect.element(score()).toHaveFocus();
  await userEvent.keyboard("35");
  // Had the field got the keys back, they would have changed its value.
  await expect.element(field).toHaveValue("96");
});

/** A value that goes when its button is pressed, and with Ctrl+Z. */
function Value() {
  const [isThere, setThere] = useState(true);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the program's keys
    <div data-region="inspector" onKeyDown={({ ctrlKey }) => ctrlKey && setThere(false)}>
      {isThere && (
        <button type="button" onClick={() => setThere(false)}>
          Value
        </button>
      )}
      <input aria-label="Count" />
      <button type="button">Next</button>
    </div>
  );
}

// Enter presses the value itself, so the text field next to it may follow. With Ctrl+Z the value
// goes without being pressed, and the field is passed over for the next button.
test.each([
  ["Enter on it", "{Enter}", "Count"],
  ["another key", "{Control>}z{/Control}", "Next"],
])("a lost control leads into a text field only where it was pressed: %s", async (_, keys, next) => {
  onTestFinished(keepFocus());
  show(<Value />);
  button("Value").element().focus();
  await userEvent.keyboard(keys);
  // The input is known by its label, and a button, which has none here, by its text.
  await expect
    .poll(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent)
    .toBe(next);
});

test("Tab goes round in the form of a list", async () => {
  // Takes the place of `close`, so the popover stays open after its button is pressed.
  const onClose = vi.fn();
  show(
    <AddPopover label="Add">
      {() => (
        <>
          <input aria-label="Tempo" />
          <AddPopoverSubmit onClick={onClose} />
        </>
      )}
    </AddPopover>,
  );
  await button("Add").click();
  const tempo = page.getByRole("textbox", { name: "Tempo" });
  await expect.element(tempo).toHaveFocus();
  await userEvent.keyboard("{Tab}{Tab}");
  await expect.element(tempo).toHaveFocus();
  // Back from the first stop leads round to the last, the submit button, which Enter then presses.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(onClose).toHaveBeenCalledOnce();
});
