/*
 * Renders the dialog frame, and the questions built for it, in a real browser page and checks who
 * gets an answer and where the focus goes. Two mocks serve all the tests: `answer` mostly stands
 * for what a user confirms, `onClose` for a dismissal, and both are emptied before each test so
 * that counts start at zero. `show` puts an element on the page and returns a function that
 * renders the next one, which is how a test changes a dialog or takes it away. A mock passed as
 * `onClose` removes nothing, so a dialog goes on standing after it was called.
 */
import { type ReactNode, useState } from "react";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ContextMenu } from "./context-menu.tsx";
import { DialogShell } from "./dialog.tsx";
import { StepperInput, TextField } from "./fields.tsx";
import { ConfirmDialog, PromptDialog, UnsavedChangesDialog } from "./questions.tsx";
import { Select } from "./select.tsx";
import { pressWhileComposing, show } from "./testing/controls-testing.tsx";
import { Held } from "./testing/held.tsx";

const answer = vi.fn();
const onClose = vi.fn();
beforeEach(() => {
  answer.mockClear();
  onClose.mockClear();
});
/**
 * One state says which of the two stands, so menu and question can't be there together. Picking
 * the entry sets "question" while the menu's `onClose` sets null: the last call wins, so the
 * question only appears if the menu doesn't call `onClose` after `onSelect`.
 */
function DeleteByMenu() {
  const [shown, setShown] = useState<"menu" | "question" | null>(null);
  const item = { key: "delete", label: "Delete", onSelect: () => setShown("question") };
  return (
    <>
      <button
        type="button"
        onContextMenu={(event) => {
          // Keeps the browser's own context menu from opening over this one.
          event.preventDefault();
          setShown("menu");
        }}
      >
        Score
      </button>
      {shown === "menu" && (
        <ContextMenu x={50} y={50} ariaLabel="Score" items={[item]} onClose={() => setShown(null)} />
      )}
      {shown === "question" && (
        <ConfirmDialog title="Delete" message="Sure?" onConfirm={answer} onCancel={onClose} />
      )}
    </>
  );
}

const dialog = (name: string) => page.getByRole("dialog", { name });
/**
 * Counts from the corner of the body, so that a small x and y fall on the backdrop, well away from
 * the box in the middle.
 */
const pressAt = (x: number, y: number) => userEvent.click(document.body, { position: { x, y } });

describe("the frame", () => {
  test("Escape answers for the topmost dialog only", async () => {
    const second = vi.fn();
    const showNext = show(
      <DialogShell title="Below" onClose={onClose}>
        <ConfirmDialog title="Above" message="Sure?" onConfirm={answer} onCancel={second} />
      </DialogShell>,
    );
    await expect.element(page.getByRole("button", { name: "OK" })).toHaveFocus();
    // Each frame listens on the window, so one Escape reaches the listeners of both. The lower one
    // has to drop it because it isn't the last in `standing`.
    await userEvent.keyboard("{Escape}");
    expect(second).toHaveBeenCalledOnce();
    expect(onClose).not.toHaveBeenCalled();

    // With the question gone, "Below" is the topmost again and the same key must now answer for
    // it.
    showNext(
      <DialogShell title="Below" onClose={onClose}>
        Alone
      </DialogShell>,
    );
    await userEvent.keyboard("{Escape}");
    expect(onClose).toHaveBeenCalledOnce();
  });

  test("Escape in an open list closes the list, and the dialog stays", async () => {
    show(
      <DialogShell title="Sound" onClose={onClose}>
        <Select ariaLabel="Program" options={[{ value: 0, label: "Piano" }]} value={0} onChange={answer} />
      </DialogShell>,
    );
    await page.getByRole("button", { name: "Program" }).click();
    // The Escape has to start in the list. Sent before the focus has moved there, it would test
    // the button instead.
    await expect.element(page.getByRole("option")).toHaveFocus();
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
    // `useEscape` passes over a key whose default is prevented, so the dialog stays only if the
    // list uses up the Escape that closes it.
    expect(onClose).not.toHaveBeenCalled();
  });

  test("a question that appears by itself takes no answer until the user pauses", async () => {
    show(<ConfirmDialog title="Restore" message="?" isSudden onConfirm={answer} onCancel={onClose} />);
    // Dispatched directly in the page: a key from `userEvent` travels through the test runner
    // first, and the pause might be over by the time it arrives.
    for (const key of [" ", "Enter", "Escape"])
      document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    // Read once and without retrying, since the buttons are locked only for a while.
    const buttons = [...document.querySelectorAll<HTMLButtonElement>('[role="dialog"] footer button')];
    expect(buttons.map(({ disabled }) => disabled)).toEqual([true, true]);
    expect(onClose).not.toHaveBeenCalled();
    const confirm = page.getByRole("button", { name: "OK" });
    // Retries until the pause is over. From here on the keys count, yet Space still must not
    // answer, while Enter does.
    await expect.element(confirm).toBeEnabled();
    await userEvent.keyboard(" ");
    expect(answer).not.toHaveBeenCalled();
    await userEvent.keyboard("{Enter}");
    expect(answer).toHaveBeenCalledOnce();
    // The mock leaves the question standing, so a click can answer a second time, which makes two
    // calls.
    await confirm.click();
    expect(answer).toHaveBeenCalledTimes(2);
  });

  test("a press on the backdrop closes; one that starts in the box does not", async () => {
    show(
      <DialogShell title="Sound" onClose={onClose}>
        Text
      </DialogShell>,
    );
    // The browser gives the click that ends such a drag to the nearest common ancestor of both
    // ends, here the backdrop, so closing on click would fail this. The frame closes on
    // pointerdown instead, and the box keeps its own from getting there.
    await userEvent.dragAndDrop(page.getByText("Text"), page.elementLocator(document.body), {
      targetPosition: { x: 5, y: 5 },
    });
    expect(onClose).not.toHaveBeenCalled();
    await pressAt(5, 5);
    expect(onClose).toHaveBeenCalledOnce();
  });

  test("a press on the backdrop keeps what was typed into a field that applies at once", async () => {
    // Here `onClose` really takes the dialog away, and the field with it, during the press. The
    // text survives because `closeByPress` commits the focused field before it calls `onClose`.
    const showNext = show(
      <DialogShell title="Track" onClose={() => showNext(null)}>
        <TextField ariaLabel="Name" value="Guitar" onCommit={answer} />
      </DialogShell>,
    );
    await page.getByRole("textbox").fill("Lead");
    await pressAt(5, 5);
    await expect.element(dialog("Track")).not.toBeInTheDocument();
    // Exactly once: the commit by the press and the field's loss of focus must not both hand over
    // "Lead".
    expect(answer).toHaveBeenCalledExactlyOnceWith("Lead");
  });

  test("the keyboard stays in the dialog, and is back where it was afterwards", async () => {
    const editor = <button type="button">Score</button>;
    const showNext = show(editor);
    await page.getByRole("button", { name: "Score" }).click();
    showNext(
      <>
        {editor}
        <DialogShell title="Sound" onClose={onClose} footer={<button type="button">Close</button>}>
          Text
        </DialogShell>
      </>,
    );
    // Nothing in this dialog asks for the focus, so the box itself has it.
    await expect.element(dialog("Sound")).toHaveFocus();
    // "Close" is the only stop, as a body this short is none. The first Tab reaches it, and the
    // second must come round to it again rather than go to the button behind the dialog.
    await userEvent.tab();
    await userEvent.tab();
    await expect.element(page.getByRole("button", { name: "Close" })).toHaveFocus();
    showNext(editor);
    await expect.element(page.getByRole("button", { name: "Score" })).toHaveFocus();
  });

  test("a field that a question interrupts is typed on where the caret was", async () => {
    // The field keeps its place in the tree whether or not a question follows it, so it is the
    // same field before, during and after the interruption.
    const title = (question?: ReactNode) => (
      <Held from="" onSet={answer}>
        {(value, set) => (
          <>
            <TextField value={value} onCommit={set} />
            {question}
          </>
        )}
      </Held>
    );
    const showNext = show(title());
    await page.getByRole("textbox").click();
    await userEvent.keyboard("Ode to ");
    showNext(title(<PromptDialog title="Name?" onConfirm={onClose} onCancel={onClose} />));
    await expect.element(page.getByRole("textbox", { name: "Name?" })).toHaveFocus();
    showNext(title());
    await expect.element(page.getByRole("textbox")).toHaveFocus();
    // If the returning focus selected the text, "Joy" alone would be committed. Only the last call
    // is checked because losing the focus to the question can already commit "Ode to ".
    await userEvent.keyboard("Joy{Enter}");
    expect(answer).toHaveBeenLastCalledWith("Ode to Joy");
  });

  test("Enter answers after a click on an arrow, and presses one that Tab led to", async () => {
    show(
      <DialogShell title="Tuning" onClose={onClose} onSubmit={answer}>
        <Held from={5}>
          {(value, set) => (
            <StepperInput ariaLabel="Pitch" min={0} max={9} value={value} onCommit={set} format={String} />
          )}
        </Held>
      </DialogShell>,
    );
    // Goes from 5 to 6 and must not leave the focus on the arrow, or the Enter that follows would
    // press it again instead of submitting.
    await page.getByRole("button", { name: "Increase" }).click();
    await userEvent.keyboard("{Enter}");
    expect(answer).toHaveBeenCalledOnce();
    await expect.element(page.getByRole("status")).toHaveTextContent("6");
    // Now the focus is on an arrow, which is no chosen option, so `submitByEnter` leaves the key
    // to the button: 6 goes back to 5, and `answer` stays at one call.
    await userEvent.keyboard("{Tab}{Enter}");
    expect(answer).toHaveBeenCalledOnce();
    await expect.element(page.getByRole("status")).toHaveTextContent("5");
  });

  test("what comes into a dialog moves nothing above it", async () => {
    const box = (height: number) => (
      <DialogShell title="Tuning" onClose={onClose}>
        <div style={{ height }} />
      </DialogShell>
    );
    const showNext = show(box(100));
    const edges = () => dialog("Tuning").element().getBoundingClientRect();
    await expect.element(dialog("Tuning")).toBeVisible();
    const { top, bottom } = edges();
    // Zero digits allow a difference of less than half a pixel, enough for rounding when the box
    // is centred.
    expect(top).toBeCloseTo(innerHeight - bottom, 0);
    // The upper edge keeps the place that the first height of 100 gave it. At 200 the box just
    // grows downwards; 5000 is more than the window holds, so the body has to scroll and the lower
    // edge stays in view.
    for (const height of [200, 5000]) {
      showNext(box(height));
      expect(edges().top).toBe(top);
      expect(edges().bottom).toBeLessThan(innerHeight);
    }
  });

  test("a dialog that a menu opens has the focus", async () => {
    show(<DeleteByMenu />);
    // Gives the button the focus first, so that there is a place to which a closing menu could
    // return it.
    await page.getByRole("button", { name: "Score" }).click();
    await userEvent.click(page.getByRole("button", { name: "Score" }), { button: "right" });
    await page.getByRole("menuitem", { name: "Delete" }).click();
    // `toHaveFocus` is content as soon as the focus is right once. Without the wait, a menu that
    // gives it back a little later would go unnoticed.
    await new Promise((resolve) => setTimeout(resolve, 100));
    await expect.element(page.getByRole("button", { name: "OK" })).toHaveFocus();
    await userEvent.keyboard("{Enter}");
    expect(answer).toHaveBeenCalledOnce();
  });

  test("help stands only where there is a manual, and opens it without closing anything", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // A function, because React may skip rendering when it is given the very same element again,
    // and `hasManual` is only asked during a render.
    const sound = () => (
      <DialogShell title="Sound" onClose={onClose} helpTopic="tuning">
        Text
      </DialogShell>
    );
    const help = page.getByRole("button", { name: "Show in Manual" });
    const showNext = show(sound());
    await expect.element(dialog("Sound")).toBeVisible();
    await expect.element(help).not.toBeInTheDocument();
    document.documentElement.dataset.site = "https://example.org";
    showNext(sound());
    await help.click();
    // The attribute sits on the page's root element and would outlast this test, so it goes before
    // the expectations, any of which may throw.
    delete document.documentElement.dataset.site;
    expect(warn).toHaveBeenCalledOnce();
    await expect.element(dialog("Sound")).toBeVisible();
    warn.mockRestore();
  });
});

test.each([
  ["Save", "{Enter}", "save"],
  ["Save", "{Escape}", "cancel"],
  ["Don’t Save", "{Enter}", "discard"],
])("unsaved changes: on %s, %s means %s", async (name, key, meaning) => {
  show(
    <UnsavedChangesDialog
      documentName="Riff"
      onSave={() => answer("save")}
      onDiscard={() => answer("discard")}
      onCancel={() => answer("cancel")}
    />,
  );
  // Without `exact`, "Save" would match the "Don’t Save" button as well.
  await expect.element(page.getByRole("button", { name: "Save", exact: true })).toHaveFocus();
  await expect
    .element(page.getByText("Your changes to “Riff” have not been saved. Save them?"))
    .toBeVisible();
  if (name !== "Save") await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("button", { name, exact: true })).toHaveFocus();
  await userEvent.keyboard(key);
  // Waits for the answer and compares all the calls, so a key that answered twice or with two
  // meanings would show.
  await expect.poll(() => answer.mock.calls.flat()).toEqual([meaning]);
});

describe("prompt", () => {
  const prompt = <PromptDialog title="Save Preset" onConfirm={answer} onCancel={onClose} />;
  const input = page.getByRole("textbox", { name: "Save Preset" });

  test.each([
    ["nothing but spaces is no answer", "   ", []],
    ["spaces around a name are left out", "  Lead  ", ["Lead"]],
  ])("%s", async (_, text, confirmed) => {
    show(prompt);
    await input.fill(text);
    // Enter is pressed below even where the button is disabled: "   " must be refused by both
    // ways, while "  Lead  " arrives as "Lead".
    expect((page.getByRole("button", { name: "OK" }).element() as HTMLButtonElement).disabled).toBe(
      confirmed.length === 0,
    );
    await userEvent.keyboard("{Enter}");
    expect(answer.mock.calls.flat()).toEqual(confirmed);
  });

  test("the Escape of a conversion is not the dialog's", async () => {
    show(prompt);
    await expect.element(input).toHaveFocus();
    // `useEscape` ignores keys that belong to an input method, where Escape only drops the
    // conversion.
    pressWhileComposing("Escape");
    expect(onClose).not.toHaveBeenCalled();
  });
});
