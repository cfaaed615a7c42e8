/*
 * Types, clicks and drags in the number, stepper and text fields in a real browser page and checks
 * what reaches `onCommit` and what the field shows afterwards. Most tests turn on the difference
 * between the draft in the field and the value from the caller: when the draft is committed, when
 * it is dropped and which of them wins. Fields inside `Held` get back what they commit, as with a
 * caller that accepts it; those given a fixed value meet a caller that doesn't.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { EntryPlace, NumberField, type NumberFieldProps, StepperInput, TextField } from "./fields.tsx";
import { commitFocusedField } from "./focus.ts";
import { pressWhileComposing, show } from "./testing/controls-testing.tsx";
import { Held } from "./testing/held.tsx";

const onCommit = vi.fn();
beforeEach(() => onCommit.mockClear());

/**
 * `props` come last and so replace the defaults; a `value` given there also takes the place of the
 * one that `Held` keeps.
 */
const number = (props: Partial<NumberFieldProps> = {}) => (
  <Held from={5} onSet={onCommit}>
    {(value, set) => (
      <NumberField ariaLabel="Fret" min={0} max={24} value={value} onCommit={set} {...props} />
    )}
  </Held>
);
const fret = page.getByRole("spinbutton", { name: "Fret" });

describe("number field", () => {
  // Each row has the keys, the values committed and the text at the end, starting from 5 within 0
  // to 24. An arrow steps by 1 and with Shift by 10, so 5 becomes 15, but as a draft only: nothing
  // is committed before Enter or leaving.
  test.each([
    ["a typed value is committed", "7{Enter}", [7], "7"],
    ["leaving commits too", "7{Tab}", [7], "7"],
    ["out of bounds reverts", "30{Enter}", [], "5"],
    ["letters revert", "abc{Tab}", [], "5"],
    ["two numbers revert", "5-2{Enter}", [], "5"],
    ["a unit may follow", "7 %{Enter}", [7], "7"],
    ["arrows only change the draft", "{Shift>}{ArrowUp}{/Shift}", [], "15"],
    ["Enter commits what the arrows made", "{ArrowDown}{ArrowDown}{Enter}", [3], "3"],
    ["Escape takes the draft back", "{End}{Escape}{Tab}", [], "5"],
    ["the draft stays within the bounds", "{Home}{ArrowDown}{Enter}", [0], "0"],
  ])("%s", async (_, keys, committed, shown) => {
    show(number());
    await fret.click();
    await userEvent.keyboard(keys);
    expect(onCommit.mock.calls.flat()).toEqual(committed);
    await expect.element(fret).toHaveValue(shown);
  });

  test("a click on its sign goes into the field", async () => {
    show(number({ prefix: "×" }));
    await page.getByText("×").click();
    // The 3 has to replace the 5. With the caret merely beside it the text would be 35 or 53, both
    // out of bounds, and nothing would be committed.
    await userEvent.keyboard("3{Enter}");
    expect(onCommit.mock.calls).toEqual([[3]]);
  });

  test("leaving a field untouched commits nothing, even where its text is coarser than its value", async () => {
    // The field shows 2.5 as "3". Committing that text on leaving would change a value that nobody
    // touched.
    show(number({ value: 2.5, format: (value) => value.toFixed(0) }));
    await fret.click();
    await userEvent.tab();
    expect(onCommit).not.toHaveBeenCalled();
  });

  test("an arrow steps from the value where the text is no number", async () => {
    // `Number` gives NaN for "abc" where `defaultParse` gives null. Both must count as no number,
    // so that the arrow goes from 5 to 6.
    show(number({ parse: Number }));
    await fret.fill("abc");
    await userEvent.keyboard("{ArrowUp}");
    await expect.element(fret).toHaveValue("6");
  });

  test("a change from outside wins over a half-typed draft", async () => {
    const field = (value: number) => (
      <NumberField ariaLabel="Fret" min={0} max={24} value={value} onCommit={onCommit} />
    );
    const showNext = show(field(5));
    await fret.fill("12");
    // Without `Held`, the value changes only by this render. The 12 was never committed and gives
    // way to the 9.
    showNext(field(9));
    await expect.element(fret).toHaveValue("9");
  });

  test("after a number that is refused, the next one takes its place", async () => {
    show(number());
    await fret.click();
    // After the refusal the field shows 5 again and must have it selected, or the 7 would make 57
    // or 75 and be refused too.
    await userEvent.keyboard("99{Enter}7{Enter}");
    expect(onCommit.mock.calls).toEqual([[7]]);
  });

  test("the buttons step within the bounds", async () => {
    // A full step from 5 would be 6, so the bound cuts it to 5.5. There the button has nothing
    // left to do and is disabled.
    show(number({ max: 5.5 }));
    await page.getByRole("button", { name: "Increase" }).click();
    expect(onCommit).toHaveBeenCalledExactlyOnceWith(5.5);
    await expect.element(page.getByRole("button", { name: "Increase" })).toBeDisabled();
  });

  // Starting from 5, 20 px make 25, which is cut to 24 and committed once at the end of the drag,
  // not at each step. Only a movement too small for a drag leaves the focus in the field.
  test.each([
    ["2 px are a click into the field", 2, [], true],
    ["20 px right are 20 steps, clamped and committed once", 20, [24], false],
    ["6 px left go down", -5, [0], false],
  ])("scrub: %s", async (_, distance, committed, isFocused) => {
    show(number({ scrub: true, width: 100 }));
    await userEvent.dragAndDrop(fret, fret, {
      sourcePosition: { x: 30, y: 8 },
      targetPosition: { x: 30 + distance, y: 8 },
    });
    expect(onCommit.mock.calls.flat()).toEqual(committed);
    expect(document.activeElement === fret.element()).toBe(isFocused);
  });
});

// A fraction is cut, not rounded or refused: "12.5" gives 12. The value that is already there is
// no change and commits nothing.
test.each([
  ["its own value", "5", []],
  ["a fraction", "12.5", [12]],
  ["out of bounds", "99", []],
])("stepper: typing %s", async (_, typed, committed) => {
  show(<StepperInput ariaLabel="Minutes" min={0} max={60} value={5} onCommit={onCommit} />);
  await page.getByRole("spinbutton", { name: "Minutes" }).click();
  await userEvent.keyboard(`${typed}{Enter}`);
  expect(onCommit.mock.calls.flat()).toEqual(committed);
});

test("a stepper takes the keys of its dialog only while something is typed", async () => {
  // On the window this runs after the handlers of the field, so it sees whether the field has used
  // the key, just as a dialog would.
  const answered = vi.fn((event: KeyboardEvent) => event.defaultPrevented);
  window.addEventListener("keydown", answered);
  show(<StepperInput ariaLabel="Minutes" min={0} max={60} value={5} onCommit={onCommit} />);
  const input = page.getByRole("spinbutton", { name: "Minutes" });
  await input.fill("7");
  await userEvent.keyboard("{Escape}");
  await expect.element(input).toHaveValue(5);
  await userEvent.keyboard("{Escape}{Enter}");
  window.removeEventListener("keydown", answered);
  // `fill` sends no keydown, which leaves three keys. The first Escape takes back the 7 and is
  // used up; the second one and Enter find nothing typed and are left to the dialog.
  expect(answered.mock.results.map(({ value }) => value)).toEqual([true, false, false]);
  expect(onCommit).not.toHaveBeenCalled();
});

test("a stepper with a format changes by its buttons alone, which keys reach", async () => {
  show(
    <StepperInput ariaLabel="Size" min={1} max={2} value={1} onCommit={onCommit} format={(v) => `${v}x`} />,
  );
  // At the minimum "Decrease" is disabled and no stop, so one Tab leads to "Increase". The caller
  // keeps the 1, hence "1x" still stands after 2 was committed.
  await userEvent.keyboard("{Tab}{Enter}");
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(2);
  await expect.element(page.getByText("1x")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Decrease" })).toBeDisabled();
});

test("a text field commits a changed text once, and not the Enter of a conversion", async () => {
  show(
    <Held from="Riff" onSet={onCommit}>
      {(value, set) => <TextField ariaLabel="Name" value={value} onCommit={set} />}
    </Held>,
  );
  await page.getByRole("textbox").click();
  // The text is still "Riff", so this Enter has nothing to commit.
  await userEvent.keyboard("{Enter}");
  await page.getByRole("textbox").fill("リフ");
  pressWhileComposing("Enter");
  expect(onCommit).not.toHaveBeenCalled();
  // Enter commits, and leaving right afterwards must not commit the same text again.
  await userEvent.keyboard("{Enter}{Tab}");
  expect(onCommit).toHaveBeenCalledExactlyOnceWith("リフ");
});

test("typing replaces the text of a clicked field; what is handed over on the way can be typed on", async () => {
  show(
    <Held from="Untitled" onSet={onCommit}>
      {(value, set) => <TextField ariaLabel="Title" value={value} onCommit={set} />}
    </Held>,
  );
  await page.getByRole("textbox").click();
  await userEvent.keyboard("Blu");
  // "Blu" comes back from `Held` as the new value. It must neither select the text nor move the
  // caret, or "es" would not end up behind it.
  commitFocusedField();
  await userEvent.keyboard("es{Enter}");
  expect(onCommit.mock.calls).toEqual([["Blu"], ["Blues"]]);
});

test("a space that the caller leaves out is still there for who types on, and can be deleted", async () => {
  show(
    <Held from="" onSet={onCommit}>
      {(value, set) => (
        <TextField ariaLabel="Text" value={value.trim()} onCommit={(text) => set(text.trim())} />
      )}
    </Held>,
  );
  await page.getByRole("textbox").click();
  // The caller keeps "let", but the field must go on showing "let ", or the next word would make
  // "letring". In the same way Backspace below removes the space after "ring" and not its g, so
  // the s makes "rings".
  await userEvent.keyboard("let ");
  commitFocusedField();
  await userEvent.keyboard("ring ");
  commitFocusedField();
  await userEvent.keyboard("{Backspace}s {Enter}{Tab}");
  expect(onCommit.mock.calls).toEqual([["let"], ["let ring"], ["let rings"]]);
  await expect.element(page.getByRole("textbox")).toHaveValue("let rings");
});

test("typing replaces what others write into the field, before and after the first key", async () => {
  const field = (value: string) => <TextField ariaLabel="Title" value={value} onCommit={onCommit} />;
  const render = show(field("Untitled"));
  await page.getByRole("textbox").click();
  // Arrives while the old text is selected, and the new one must be selected in turn, so that
  // "Blu" replaces it whole.
  render(field("By a client"));
  await userEvent.keyboard("Blu");
  // Arrives in the middle of typing. Here the draft wins, unlike in the number field, and "es"
  // still follows "Blu".
  render(field("By another one"));
  await userEvent.keyboard("es{Enter}");
  expect(onCommit.mock.calls).toEqual([["Blues"]]);
});

test.each([
  ["who stays in the field", ""],
  ["who has left it", "{Tab}"],
])("what was typed and taken back again leaves the text to others: %s", async (_, leave) => {
  const field = (value: string) => <TextField ariaLabel="Title" value={value} onCommit={onCommit} />;
  const render = show(field("Blues"));
  await page.getByRole("textbox").click();
  // The y comes and goes, so the draft equals the value again and must count as untouched.
  await userEvent.keyboard(`{End}y{Backspace}${leave}`);
  render(field("Untitled"));
  await expect.element(page.getByRole("textbox")).toHaveValue("Untitled");
  await page.getByRole("textbox").click();
  // A draft left over from before would now be committed and put "Blues" over the text of others.
  await userEvent.tab();
  expect(onCommit).not.toHaveBeenCalled();
});

test.each([
  ["a text", "textbox", <TextField key="" ariaLabel="Name" value="5" onCommit={onCommit} />],
  [
    "a number",
    "spinbutton",
    <NumberField key="" ariaLabel="Fret" min={0} max={9} value={5} onCommit={onCommit} />,
  ],
  [
    "a stepped number",
    "spinbutton",
    <StepperInput key="" ariaLabel="Size" min={0} max={9} value={5} onCommit={onCommit} />,
  ],
])("%s that the caller refuses is taken back", async (_, role, field) => {
  show(field);
  await page.getByRole(role).fill("7");
  // The mock accepts the call but the value stays 5, which is how a refusal looks to a field: it
  // gets no new value and has to drop its 7 by itself.
  await userEvent.keyboard("{Enter}");
  expect(onCommit).toHaveBeenCalledOnce();
  expect((page.getByRole(role).element() as HTMLInputElement).value).toBe("5");
});

test("what was typed for one place never reaches another, even where both hold the same", async () => {
  // The text is empty at both places, so only the value of `EntryPlace` tells the field that it
  // now stands for something else.
  const lyricsAt = (place: string) => (
    <EntryPlace value={place}>
      <TextField ariaLabel="Lyrics" value="" onCommit={onCommit} />
    </EntryPlace>
  );
  const showNext = show(lyricsAt("beat 1"));
  await page.getByRole("textbox").fill("la");
  showNext(lyricsAt("beat 2"));
  await expect.element(page.getByRole("textbox")).toHaveValue("");
  // Going back doesn't bring "la" back either: the draft is dropped on the change of place, not
  // kept for later.
  showNext(lyricsAt("beat 1"));
  await expect.element(page.getByRole("textbox")).toHaveValue("");
  await userEvent.tab();
  expect(onCommit).not.toHaveBeenCalled();
});
