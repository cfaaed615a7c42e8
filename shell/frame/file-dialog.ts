import type { ShellTexts } from "../api.ts";
import {
  type FileQuestion,
  type Folder,
  type FolderEntry,
  type FrameAnswers,
  NO_ANSWER,
  NO_FOLDER,
  NOT_ALLOWED,
  UNFIT_NAME,
} from "./contract.ts";
import { button, field, openDialog } from "./dialog.ts";
import { element } from "./element.ts";

const folderIcon =
  '<svg class="icon" width="16" height="16" viewBox="0 0 16 16" aria-hidden="true"><path fill="none" stroke="currentColor" stroke-width="1.5" stroke-linejoin="round" d="M1.75 4a1.25 1.25 0 0 1 1.25-1.25h2.9L7.5 4.5h5.5a1.25 1.25 0 0 1 1.25 1.25V12A1.25 1.25 0 0 1 13 13.25H3A1.25 1.25 0 0 1 1.75 12z"/></svg>';

/**
 * Lets the user choose a file, or a place for one; gives its full path, or null. To save, an existing file
 * is chosen only when the user agrees to replace it.
 */
export const askFile = (
  { purpose, folder: firstFolder, name: firstName, filters }: FileQuestion,
  texts: ShellTexts,
  disk: FrameAnswers,
): Promise<string | null> =>
  openDialog<string>(purpose === "save" ? texts.saveTitle : texts.open, (finish) => {
    // Made here, since they would hold up the start of every window.
    const { lang } = document.documentElement;
    const byName = new Intl.Collator(lang, { numeric: true }).compare;
    const day = new Intl.DateTimeFormat(lang, { dateStyle: "medium" });
    const extensions = filters.flatMap((filter) => filter.extensions);
    const name = element("input", {
      className: "field",
      autofocus: true,
      spellcheck: false,
    });
    const places = element("div", { className: "file-places" });
    const trail = element("div", { className: "file-trail" });
    const list = element("div", { className: "file-list", role: "listbox", tabIndex: 0 });
    const problem = element("p", { className: "file-problem", role: "alert" });
    let folder = firstFolder;
    /** The folder that was chosen last, until it is shown. */
    let coming: ComingFolder | null = null;
    let offeredName = "";
    /** The file's row that had the last click. */
    let clicked: HTMLElement | null = null;
    const countClicks = clickCounter();

    /** What is typed next replaces the name and leaves its extension. */
    const offerName = (offered: string) => {
      name.value = offered;
      offeredName = offered;
      const end = offered.lastIndexOf(".");
      name.setSelectionRange(0, end > 0 ? end : offered.length);
    };
    offerName(firstName);

    const words: Readonly<Record<string, string>> = {
      [NO_ANSWER]: texts.noAnswer,
      [NOT_ALLOWED]: texts.folderNotAllowed,
      [UNFIT_NAME]: texts.unfitName,
    };
    const tell = (error: unknown) => {
      const message = error instanceof Error ? error.message : String(error);
      problem.textContent = message.startsWith(NO_FOLDER)
        ? texts.noFolder.replace("{name}", () => nameOf(message.slice(NO_FOLDER.length)))
        : (words[message] ?? message);
    };
    const attempt = async (work: () => Promise<void>) => {
      problem.textContent = "";
      await work().catch(tell);
    };

    const show = (path: string | Promise<string>, isAccepted = false) =>
      attempt(async () => {
        const asked: ComingFolder = { path, isAccepted, failure: null };
        coming = asked;
        try {
          const found = await disk.listFolder(await path);
          if (coming !== asked) return;
          coming = null;
          folder = found.path;
          showTrail(found);
          showEntries(found.entries);
        } catch (error) {
          if (coming !== asked) return;
          asked.failure = error as Error;
          if (asked.isAccepted && !isWorthAsking(asked)) coming = null;
          throw error;
        }
        if (asked.isAccepted) accept();
      });

    const placeButton = (label: string, path: string) =>
      button(label, "btn-quiet", () => {
        name.focus();
        show(path);
      });

    const showTrail = ({ trail: steps }: Folder) => {
      trail.replaceChildren(...steps.map((step) => placeButton(step.name, step.path)));
      trail.lastElementChild?.scrollIntoView({ block: "nearest" });
      list.ariaLabel = steps.at(-1)?.name ?? "";
    };

    /** A song may begin with a dot, as its title does. macOS leaves "._" files on others' disks, which are none. */
    const isShown = ({ name: entry, isFolder }: FolderEntry) =>
      isFolder || extensions.length === 0
        ? !entry.startsWith(".")
        : !entry.startsWith("._") && extensions.some((end) => entry.toLowerCase().endsWith(`.${end}`));

    const showEntries = (entries: FolderEntry[]) => {
      const sorted = entries
        .filter(isShown)
        .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName(a.name, b.name));
      const hasFocus = list.contains(document.activeElement);
      list.replaceChildren(...sorted.map(showEntry));
      // The next Enter saves there, and the arrow keys lead into the list.
      if (hasFocus) name.focus();
      list.scrollTop = 0;
    };

    const showEntry = (entry: FolderEntry) => {
      const row = element("button", { className: "list-row", role: "option", type: "button", tabIndex: -1 });
      const icon = element("span", { className: "file-icon" });
      if (entry.isFolder) icon.innerHTML = folderIcon;
      row.append(
        icon,
        element("span", { className: "file-name" }, entry.name),
        element("span", { className: "file-day num" }, day.format(entry.changed)),
      );
      row.addEventListener("click", (event) => {
        const count = countClicks(event);
        if (count > 0) name.focus();
        const isSecond = count > 0 && count % 2 === 0;
        // The second half of a double click on a folder meets it still, or a row of that folder in its place.
        if (isSecond && clicked !== row) return;
        clicked = entry.isFolder ? null : row;
        if (entry.isFolder) {
          show(`${folder}/${entry.name}`);
          return;
        }
        // The file is in the folder that is shown.
        coming = null;
        offerName(entry.name);
        // Enter and the second of two clicks mean it.
        if (count === 0 || isSecond) accept();
      });
      return row;
    };

    /** What is accepted belongs to the folder that was chosen last, or nowhere: then the user is told why. */
    const accept = () => {
      // Nobody waits for a list of the folder that they are in.
      if (!coming || coming.path === folder || WHOLE_PATH.test(name.value)) {
        take();
        return;
      }
      const { path, failure } = coming;
      coming.isAccepted = true;
      if (isWorthAsking(coming)) show(path, true);
      else if (failure) {
        coming = null;
        tell(failure);
      }
    };

    const take = oneAtATime(() =>
      attempt(async () => {
        if (!name.value.trim()) return name.focus();
        if (purpose === "save" && name.value !== offeredName) name.value = endingOnce(name.value, extensions);
        const { path, exists, isFolder } = await disk.resolveFile({
          purpose,
          folder,
          name: name.value,
          filters,
        });
        // Cancelled meanwhile.
        if (!name.isConnected) return;
        if (isFolder && !exists) throw new Error(NO_FOLDER + path);
        if (isFolder) {
          offerName(purpose === "save" ? offeredName : "");
          show(path);
          return;
        }
        if (purpose === "open" && !exists) throw new Error(texts.notThere);
        if (purpose === "open" || !exists || (await askReplace(path, texts))) finish(path);
      }),
    );

    const makeFolder = async () => {
      const made = await askFolderName(texts);
      if (!made) return;
      // The next Enter saves there.
      name.focus();
      const parent = Promise.resolve(coming && !coming.failure ? coming.path : folder);
      show(parent.then((known) => disk.makeFolder({ folder: known, name: made })));
    };

    name.addEventListener("keydown", (event) => {
      if (event.key === "ArrowDown") moveInList(list, event);
    });
    list.addEventListener("keydown", (event) => moveInList(list, event));
    list.addEventListener("click", ({ target }) => {
      if (target === list) name.focus();
    });
    disk
      .places()
      .then((found) =>
        places.replaceChildren(...found.map((place) => placeButton(place.name || texts.home, place.path))),
      );
    show(folder);

    return {
      className: "file-dialog",
      submit: accept,
      body: [
        field(texts.fileName, name),
        trail,
        element("div", { className: "file-columns" }, places, list),
        problem,
      ],
      footer: [
        ...(purpose === "save" ? [button(texts.newFolder, "btn", makeFolder)] : []),
        element("span", { className: "spacer" }),
        button(texts.cancel, "btn", () => finish(null)),
        button(texts[purpose], "btn-primary", accept),
      ],
    };
  });

interface ComingFolder {
  /** One that is still being made has none yet. */
  readonly path: string | Promise<string>;
  /** Enter or "Save" was pressed meanwhile. Another folder that is chosen takes that back. */
  isAccepted: boolean;
  /** Why it can't be shown. */
  failure: Error | null;
}

/** Its drive has not answered: it may be waking up. */
const isWorthAsking = ({ path, failure }: ComingFolder): boolean =>
  failure?.message === NO_ANSWER && typeof path === "string";

/** Counts clicks that come at once in one place; 0 for keys. Chromium itself begins anew after the third. */
const clickCounter = () => {
  let last = { detail: 0, timeStamp: 0 };
  let earlier = 0;
  return (event: MouseEvent): number => {
    const { detail, timeStamp } = event;
    const beganAnew = detail === 1 && last.detail === 3 && timeStamp - last.timeStamp < 500;
    if (detail < 2) earlier = beganAnew ? earlier + last.detail : 0;
    last = event;
    return earlier + detail;
  };
};

/** Leads to the same place from every folder, also from one that can't be opened. */
const WHOLE_PATH = /^(~?\/|[a-z]:[\\/]|\\\\)/i;

/** Pressed again while it still asks the disk or the user, it does nothing more. */
const oneAtATime = (work: () => Promise<void>) => {
  let isRunning = false;
  return async () => {
    if (isRunning) return;
    isRunning = true;
    await work();
    isRunning = false;
  };
};

/**
 * Whoever types a name with its extension, or a folder, has typed it before the extension that stood there:
 * "song.pdf.pdf", "riffs/.pdf", "...pdf".
 */
const endingOnce = (name: string, extensions: readonly string[]): string => {
  for (const end of extensions.map((extension) => `.${extension}`)) {
    if (!name.toLowerCase().endsWith(end)) continue;
    const typed = name.slice(0, -end.length);
    if (typed.toLowerCase().endsWith(end) || /(^|[\\/])(\.\.)?$/.test(typed)) return typed;
  }
  return name;
};

const moveInList = (list: HTMLElement, event: KeyboardEvent) => {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const rows = [...list.children] as HTMLElement[];
  const now = rows.indexOf(document.activeElement as HTMLElement);
  rows[Math.max(0, Math.min(rows.length - 1, now + step))]?.focus();
};

/** Of a drive, its path. */
const nameOf = (path: string) => path.split(/[\\/]/).pop() || path;

const askReplace = async (path: string, texts: ShellTexts) => {
  const answer = await openDialog<boolean>(
    texts.replaceTitle.replace("{name}", () => nameOf(path)),
    (finish) => {
      const cancel = button(texts.cancel, "btn", () => finish(false));
      cancel.autofocus = true;
      return {
        className: "message-box",
        body: [element("p", {}, texts.replaceDetail)],
        footer: [cancel, button(texts.replace, "btn-danger is-solid", () => finish(true))],
      };
    },
  );
  return answer === true;
};

const askFolderName = (texts: ShellTexts) =>
  openDialog<string>(texts.newFolder, (finish) => {
    const name = element("input", { className: "field", autofocus: true, spellcheck: false });
    const done = () => {
      if (name.value.trim()) finish(name.value.trim());
    };
    return {
      className: "message-box",
      submit: done,
      body: [field(texts.fileName, name)],
      footer: [button(texts.cancel, "btn", () => finish(null)), button(texts.newFolder, "btn-primary", done)],
    };
  });
