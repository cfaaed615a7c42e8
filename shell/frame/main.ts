/*
 * Sets up the frame page from the state embedded in it, then links the page to the shell in both
 * directions. Values pushed by the shell run through `notices`; a question comes as "ask" and its
 * result goes back as "answer". Both paths share `texts`, which a speech notice replaces and later
 * dialogs read. The "ready" notice goes out last, once the subscriptions and listeners are in
 * place.
 */
import "./frame.css";
import type { PageTransport } from "../api.ts";
import type { FrameAnswers, FrameNotices, FrameQuestions, FrameState } from "./contract.ts";
import { createDocumentView, watchWindow } from "./document-view.ts";
import { askFile } from "./file-dialog.ts";
import { createMenuBar } from "./menu-bar.ts";
import { askMessage } from "./message-box.ts";
import { askPrint } from "./print-dialog.ts";

/** Left for this page, which takes it away before the document can see it. */
const globals = globalThis as unknown as { shellTransport?: PageTransport };
const shell = globals.shellTransport!;
delete globals.shellTransport;

const state = JSON.parse(document.getElementById("state")!.textContent) as FrameState;
const root = document.documentElement;
root.lang = state.speech.language;
let { texts } = state.speech;
document.title = state.title;
if (state.icon) document.querySelector<HTMLLinkElement>("link[rel=icon]")!.href = state.icon;
if (state.backgroundColor) {
  const { light, dark } = state.backgroundColor;
  document.body.style.background = `light-dark(${light}, ${dark})`;
}

const disk: FrameAnswers = {
  listFolder: (path) => shell.request("listFolder", path) as ReturnType<FrameAnswers["listFolder"]>,
  makeFolder: (place) => shell.request("makeFolder", place) as ReturnType<FrameAnswers["makeFolder"]>,
  places: () => shell.request("places") as ReturnType<FrameAnswers["places"]>,
  resolveFile: (place) => shell.request("resolveFile", place) as ReturnType<FrameAnswers["resolveFile"]>,
};

const view = createDocumentView();
const menu = createMenuBar((id) => shell.notice("click", id), view.menuOpened);
document.body.classList.toggle("is-bare", state.isBare);
// A bare frame gets neither view nor bar in the page, yet `view` and `menu` still exist, so the
// handlers below can call them without a check.
if (state.isBare) view.element.remove();
else {
  menu.set(state.menu);
  view.element.before(...menu.elements);
}

const answers: {
  [Q in keyof FrameQuestions]: (
    question: FrameQuestions[Q]["question"],
  ) => Promise<FrameQuestions[Q]["answer"]>;
} = {
  load: view.load,
  area: async () => view.area(),
  message: askMessage,
  // An arrow function, so that `texts` is read when the question comes and not when this table is
  // built.
  file: (question) => askFile(question, texts, disk),
  print: (question) => askPrint(question, texts),
};

const notices: { [N in keyof FrameNotices]: (value: FrameNotices[N]) => void } = {
  menu: menu.set,
  speech: (speech) => {
    root.lang = speech.language;
    texts = speech.texts;
  },
  title: (title) => {
    document.title = title;
    view.element.ariaLabel = title;
  },
};

for (const [name, act] of Object.entries(notices)) shell.subscribe(name, act as (value: unknown) => void);
// The id goes back with the answer, which keeps replies matched to their questions even if a later
// one is settled first.
shell.subscribe("ask", async (payload) => {
  const { id, name, question } = payload as { id: number; name: keyof FrameQuestions; question: never };
  menu.close();
  shell.notice("answer", { id, answer: await answers[name](question) });
});

// The guards in all frames send these.
for (const type of ["shell:keydown", "shell:keyup"])
  document.addEventListener(type, (event) => {
    // An open dialog keeps its keys from the menu bar. When the bar uses a key, that is passed on
    // by cancelling the event. The prefixed event types are why `handleKey` looks only at how the
    // type ends.
    if (!document.querySelector("dialog[open]") && menu.handleKey(event as KeyboardEvent))
      event.preventDefault();
  });
for (const name of ["open", "leave"])
  document.addEventListener(`shell:${name}`, (event) =>
    shell.notice(name, (event as CustomEvent<string>).detail),
  );

watchWindow({
  bounds: () => shell.notice("bounds"),
  focus: (has) => shell.notice("focus", has),
});
shell.notice("ready");
