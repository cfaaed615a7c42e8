/*
 * Draws the recent files, or a note that there are none, and opens the one that is clicked or
 * chosen by key. The selection is a single index in the list's state; the list box holds the focus
 * for all its rows and points at the selected one by id. Keys reach it directly while it has the
 * focus, and through a listener on the window while nothing has it; both ways end in the same
 * function. Each row gets its name from the title or the path, and its time from formatRecentDate.
 */
import { type RecentFile, shortPath } from "@quavrelle/bridge";
import { isUntitled, type Translator } from "@quavrelle/i18n";
import { useEffect, useId, useRef, useState } from "react";
import { IconFileMusic, isComposing, PickGlyph, Tooltip } from "../controls/index.ts";
import { useT } from "../state/index.ts";

interface RecentFilesProps extends Omit<RecentListProps, "files"> {
  /** Null while they are still being read: nobody then says that there are none. */
  readonly files: readonly RecentFile[] | null;
}

/** The files to go on with. Its keys work at once, without a click into the list. */
export function RecentFiles({ files, onOpen, isDialogOpen }: RecentFilesProps) {
  const { t } = useT();
  // While files is null the note for an empty list is laid out but hidden, so it takes up its room
  // without being read.
  const hasFiles = files !== null && files.length > 0;
  return (
    <>
      <header>
        <h2>{t("welcome.recent.title")}</h2>
        {hasFiles && (
          <>
            <span>{t("welcome.recent.count", { count: files.length })}</span>
            <span className="push" />
            <span className="key-hint">
              <kbd>↑</kbd>
              <kbd>↓</kbd> {t("welcome.recent.hintSelect")}
            </span>
            <span className="key-hint">
              <kbd>↵</kbd> {t("welcome.recent.hintOpen")}
            </span>
          </>
        )}
      </header>
      {hasFiles ? (
        <RecentList files={files} onOpen={onOpen} isDialogOpen={isDialogOpen} />
      ) : (
        <div className="recent-empty" style={{ visibility: files ? "visible" : "hidden" }}>
          <IconFileMusic size={20} />
          <p>{t("welcome.recent.empty")}</p>
          <small>{t("welcome.recent.emptyHint")}</small>
        </div>
      )}
    </>
  );
}

interface RecentListProps {
  readonly files: readonly RecentFile[];
  readonly onOpen: (path: string) => void;
  readonly isDialogOpen: boolean;
}

function RecentList({ files, onOpen, isDialogOpen }: RecentListProps) {
  const translator = useT();
  const { t } = translator;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const [index, setIndex] = useState(0);
  const last = files.length - 1;
  // The index may outlast a longer list: at index 4 with three files left, last is 2, and so is
  // the selection.
  const selected = Math.min(index, last);
  const named = files.map((file) => ({ ...file, ...namesOf(file) }));

  /** Whether the key meant the list. */
  const answer = (key: string): boolean => {
    // Steps start from the clamped selection: from a stale index of 4 over three files, Up would
    // give 3, still be clamped to 2 and seem dead. At either end the key counts as answered,
    // though nothing moves.
    if (key === "ArrowDown") setIndex(Math.min(selected + 1, last));
    else if (key === "ArrowUp") setIndex(Math.max(selected - 1, 0));
    else if (key === "Enter") onOpen(files[selected]!.path);
    else return false;
    return true;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the list appears
  useEffect(() => {
    // The body is the active element when nothing has the focus; only then may the list take it.
    const { activeElement } = document;
    const isFree = !activeElement || activeElement === document.body;
    if (isFree && !isDialogOpen) list.current?.focus({ preventScroll: true });
  }, []);

  useEffect(() => {
    // The row is found by its place among the children, so each file must add exactly one element
    // to the list.
    list.current?.children[selected]?.scrollIntoView({ block: "nearest" });
  }, [selected]);

  // Without a dependency list this runs after each render, so the listener always holds the answer
  // function of the current files and selection.
  useEffect(() => {
    const answerPage = (event: KeyboardEvent) => {
      const { metaKey, ctrlKey, altKey, shiftKey } = event;
      if (event.defaultPrevented || event.isComposing || isDialogOpen) return;
      // A body target means that nothing has the focus. Keys pressed inside the list have another
      // target and are left to its own handler, so no key counts twice.
      if (metaKey || ctrlKey || altKey || shiftKey || event.target !== document.body) return;
      if (!answer(event.key)) return;
      event.preventDefault();
      // From here on the list has the focus, and the next key goes to its own handler.
      list.current?.focus({ preventScroll: true });
    };
    window.addEventListener("keydown", answerPage);
    return () => window.removeEventListener("keydown", answerPage);
  });

  return (
    <div
      ref={list}
      className="recent"
      role="listbox"
      tabIndex={0}
      aria-label={t("welcome.recent.title")}
      aria-activedescendant={`${id}${selected}`}
      onKeyDown={(event) => {
        if (!isComposing(event) && answer(event.key)) event.preventDefault();
      }}
    >
      {named.map(({ path, name, folder, fileName, openedAt }, at) => (
        <Tooltip key={path} label={path} placement="bottom" describeOnly>
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: the list answers the keys */}
          <div
            id={`${id}${at}`}
            role="option"
            tabIndex={-1}
            aria-selected={at === selected}
            aria-label={name}
            onClick={() => {
              setIndex(at);
              onOpen(path);
            }}
          >
            <PickGlyph size={34} inkColor={INKS[at % INKS.length]!} />
            <span>
              <b>{name}</b>
              <small className="path">
                <span>{folder}</span>
                <span>{fileName}</span>
              </small>
            </span>
            <time className="num" dateTime={openedAt}>
              {formatRecentDate(openedAt, translator)}
            </time>
          </div>
        </Tooltip>
      ))}
    </div>
  );
}

/** What tells a file from others: its song's title or, while the song has none of its own, the file's name. */
function namesOf({ path, title }: RecentFile) {
  // The greedy first group runs to the last slash of either kind: "Songs/Blues.v2.gp" gives the
  // folder "Songs/" and the file name "Blues.v2.gp". Both groups may be empty, so the match can't
  // fail.
  const [, folder, fileName] = /^(.*[\\/])?(.*)$/s.exec(shortPath(path))!;
  const hasTitle = title.trim() !== "" && !isUntitled(title);
  // Only the last ending goes: "Blues.v2.gp" is shown as "Blues.v2".
  return { name: hasTitle ? title : fileName!.replace(/\.\w+$/, ""), folder, fileName };
}

const INKS = ["#f0d264", "#63d9c1", "#f4788c", "#88aef2"];

/** When a file was last opened, as briefly as it can be said; empty for a text that is no date. */
export function formatRecentDate(text: string, { t, format }: Translator, now = new Date()): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return "";
  // Day 0 of a month is the last day of the one before, so 1 March 2026 leads to 28 February.
  // Taking off 24 hours instead could miss the day when the clocks change.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const isOn = (day: Date) => format.date(date, DAY) === format.date(day, DAY);
  const time = format.date(date, { hour: "2-digit", minute: "2-digit" });
  if (isOn(now)) return t("welcome.recent.today", { time });
  if (isOn(yesterday)) return t("welcome.recent.yesterday", { time });
  return format.date(date, { month: "numeric", day: "numeric" });
}

/**
 * The year belongs to the comparison, or the same day a year ago would pass for today.
 */
const DAY = { year: "numeric", month: "numeric", day: "numeric" } as const;
