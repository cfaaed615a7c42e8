import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { button, openDialog } from "./dialog.ts";
import { element } from "./element.ts";
import { askMessage } from "./message-box.ts";
import "./frame.css";

afterEach(() => document.body.replaceChildren());

test("a dialog keeps the keyboard from what opens in the document beneath, and then gives it there", async () => {
  const view = element("iframe");
  document.body.append(view);
  const inner = view.contentDocument!;
  inner.body.innerHTML = '<input id="score"><input id="question">';
  inner.getElementById("score")!.focus();

  const name = element("input", { autofocus: true });
  const answer = openDialog("Save", () => ({ body: [name], footer: [] }));
  await userEvent.keyboard("a");
  inner.getElementById("question")!.focus();
  await expect.poll(() => document.activeElement).toBe(name);
  await userEvent.keyboard("b");
  expect(name.value).toBe("ab");

  await userEvent.keyboard("{Escape}");
  expect(await answer).toBeNull();
  expect(inner.activeElement?.id).toBe("question");
});

test("Enter means the same in a field and after a click beside it, and nothing more on a button", async () => {
  const submit = vi.fn();
  const name = element("input", { autofocus: true });
  const cancel = element("button", {}, "Cancel");
  openDialog("Save", () => ({ body: [name], footer: [cancel], submit }));
  await userEvent.keyboard("{Enter}");
  expect(submit).toHaveBeenCalledTimes(1);
  await userEvent.click(page.getByRole("heading", { name: "Save" }));
  await userEvent.keyboard("{Enter}");
  expect(submit).toHaveBeenCalledTimes(2);
  cancel.focus();
  await userEvent.keyboard("{Enter}");
  expect(submit).toHaveBeenCalledTimes(2);
});

test("a double click on a dialog's button presses nothing beneath", async () => {
  const press = vi.fn();
  const beneath = element("button", { onpointerdown: press });
  beneath.style.cssText = "position: fixed; inset: 0";
  document.body.append(beneath);
  openDialog("Save", (finish) => ({ body: [], footer: [button("Save", "btn", () => finish(null))] }));
  const { x, y } = page.getByRole("button", { name: "Save" }).element().getBoundingClientRect();
  const position = { x: x + 5, y: y + 5 };
  await userEvent.dblClick(document.body, { position, force: true });
  expect(press).not.toHaveBeenCalled();
  await userEvent.click(document.body, { position: { x: x + 20, y }, force: true });
  expect(press).toHaveBeenCalledOnce();
});

test("a double click on what opens a dialog leaves the keyboard in its field", async () => {
  const name = element("input", { autofocus: true });
  const save = button("Save", "btn", () => openDialog("Save", () => ({ body: [name], footer: [] })));
  save.style.cssText = "position: fixed; top: 0; left: 0";
  document.body.append(save);
  await userEvent.dblClick(document.body, { position: { x: 5, y: 5 }, force: true });
  await userEvent.keyboard("Ode");
  expect(name.value).toBe("Ode");
});

test("Ctrl+A selects none of a dialog's own words, but all of a message", async () => {
  openDialog("Title", () => ({
    body: [element("p", {}, "Message")],
    footer: [element("button", {}, "Cancel")],
    className: "message-box",
  }));
  await userEvent.keyboard("{Control>}a{/Control}");
  expect(String(getSelection()).trim()).toBe("Message");
});

test("keys that were meant for the document answer no box that came by itself", async () => {
  const answer = askMessage({
    type: "question",
    message: "Version 2 is available.",
    buttons: ["Download", "Later"],
    defaultButton: 0,
    closeButton: 1,
    isUnasked: true,
  });
  const answered = vi.fn();
  void answer.then(answered);
  await userEvent.keyboard(" {Enter}{Escape}");
  const download = page.getByRole("button", { name: "Download" });
  await expect.element(download).toBeEnabled();
  // Somebody who stops the music after a while doesn't mean it either.
  await userEvent.keyboard(" {Enter}");
  expect(answered).not.toHaveBeenCalled();
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  expect(await answer).toBe(0);
});
