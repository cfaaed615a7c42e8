import { FloatingPortal, useFloating, useMergeRefs } from "@floating-ui/react";
import { hasManual, type ManualHelpTopic, openManualTopic } from "@quavrelle/bridge";
import {
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { closeDialog, dialogStore, standOver, useT } from "../state/index.ts";
import { FloatingFocus } from "./floating-focus.tsx";
import { commitFocusedField, tabStopsIn } from "./focus.ts";
import { IconHelp } from "./icons/marks.tsx";
import { isComposing } from "./keys.ts";
import { Tooltip } from "./tooltip.tsx";

interface DialogShellProps {
  /** The heading, and the dialog's accessible name. */
  title: string;
  /** Called on Escape and on a press on the backdrop. The dialog stays until it is no longer rendered. */
  onClose: () => void;
  children: ReactNode;
  /** The buttons, at the right; an element of class "spacer" pushes those before it to the left edge. */
  footer?: ReactNode;
  /** Puts body and footer into a form, so that Enter submits. */
  onSubmit?: (() => void) | undefined;
  /** Pixels; without it the box is as wide as its content. */
  width?: number | undefined;
  subtitle?: ReactNode;
  /** Stands above the body and doesn't scroll with it. The box then is as high on every tab. */
  tabs?: ReactNode;
  /** The open tab. Each begins at its top. */
  tab?: string;
  /** Adds a button that opens this page of the manual. */
  helpTopic?: ManualHelpTopic | undefined;
}

/**
 * The frame of every dialog. While it stands, the keyboard stays within it: a control with `autoFocus` has
 * the focus first, else the box itself; afterwards the focus is back where it was.
 */
export function DialogShell({
  title,
  onClose,
  children,
  footer,
  onSubmit,
  width,
  subtitle,
  tabs,
  tab,
  helpTopic,
}: DialogShellProps) {
  const { refs, context } = useFloating({ open: true });
  const box = useMergeRefs([refs.setFloating, holdUpperEdge]);
  useEscape(onClose);

  // A press beside a field leaves it, and what was typed there holds, even when the field is gone at once.
  const closeByPress = () => {
    commitFocusedField();
    onClose();
  };
  const submitHere = (event: FormEvent) => {
    event.preventDefault();
    // A dialog that this one was opened from has a form of its own.
    event.stopPropagation();
    onSubmit?.();
  };

  const content = (
    <>
      <DialogBody key={tab}>{children}</DialogBody>
      {footer != null && <footer role="none">{footer}</footer>}
    </>
  );
  return (
    <FloatingPortal>
      <div className="dialog-backdrop" onPointerDown={closeByPress}>
        <FloatingFocus
          context={context}
          initialFocus={refs.floating}
          closeOnFocusOut={false}
          outsideElementsInert
        >
          <div
            ref={box}
            role="dialog"
            aria-modal="true"
            aria-label={title}
            className="dialog"
            tabIndex={-1}
            style={{ width }}
            onPointerDown={(event) => event.stopPropagation()}
            onKeyDown={submitByEnter}
          >
            {/* biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: it would be the page's banner */}
            <header role="none">
              <div>
                <h2>{title}</h2>
                {subtitle != null && <p>{subtitle}</p>}
              </div>
              {helpTopic && hasManual() && <HelpButton topic={helpTopic} />}
            </header>
            {tabs}
            {onSubmit ? <form onSubmit={submitHere}>{content}</form> : content}
          </div>
        </FloatingFocus>
      </div>
    </FloatingPortal>
  );
}

/**
 * The box stays where it stands in the middle with the height that it has now: what comes or goes in it later moves only
 * what lies below, and nothing under a pointer that clicks again.
 */
const holdUpperEdge = (box: HTMLElement | null): void =>
  box?.style.setProperty("--first-height", `${box.offsetHeight}px`);

/**
 * Scrolls when it is longer than the window allows, and then lies between two lines. With nothing in it that keys
 * could reach, it takes them itself.
 */
function DialogBody({ children }: { children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [{ isLong, isStop }, setShape] = useState({ isLong: false, isStop: false });
  useEffect(() => {
    const element = body.current!;
    const observer = new ResizeObserver(() => {
      const isLong = element.scrollHeight > element.clientHeight;
      setShape({ isLong, isStop: isLong && tabStopsIn(content.current!).length === 0 });
    });
    observer.observe(element);
    observer.observe(content.current!);
    return () => observer.disconnect();
  }, []);
  useEffect(() => {
    const box = body.current!.closest('[role="dialog"]');
    // A ring round everything would say nothing.
    if (isStop && document.activeElement === box) body.current!.focus({ focusVisible: false });
  }, [isStop]);
  return (
    <div
      ref={body}
      className={isLong ? "dialog-body is-long" : "dialog-body"}
      tabIndex={isStop ? 0 : undefined}
    >
      <div ref={content}>{children}</div>
    </div>
  );
}

function HelpButton({ topic }: { topic: ManualHelpTopic }) {
  const { t } = useT();
  const noteId = useId();
  return (
    <>
      <Tooltip label={t("dialog.help")}>
        <button
          type="button"
          className="icon-btn"
          data-help-topic={topic}
          aria-describedby={noteId}
          onClick={() => openManualTopic(topic)}
        >
          <IconHelp />
        </button>
      </Tooltip>
      <span id={noteId} hidden>
        {t("common.opensInBrowser")}
      </span>
    </>
  );
}

/**
 * Counts a dialog among those that stand, and answers Escape for it: only while no other dialog stands on it,
 * and only when nothing else, a list or a field within it, had a use for the key.
 */
function useEscape(onEscape: () => void): void {
  const [dialog] = useState(() => Symbol("dialog"));
  const answerEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
    if (dialogStore.getState().standing.at(-1) !== dialog) return;
    event.preventDefault();
    onEscape();
  });
  useLayoutEffect(() => standOver(dialog), [dialog]);
  useEffect(() => {
    const listener = (event: globalThis.KeyboardEvent) => answerEscape(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}

/**
 * Enter submits the form of the dialog from text fields by itself. It does so too where it has nothing else to do: on
 * the dialog's box and on a chosen option, as after a click on it.
 */
function submitByEnter(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented) return;
  if (target !== currentTarget && !(target as Element).matches(CHOSEN)) return;
  const form = currentTarget.querySelector("form");
  if (!form) return;
  event.preventDefault();
  form.requestSubmit();
}

/** An option that is chosen already: pressed once more it does nothing. */
const CHOSEN = '[aria-pressed="true"], [role="radio"][aria-checked="true"]';

/** The footer of a dialog that leaves nothing to decide. */
export function CloseButton({ autoFocus = false }: { autoFocus?: boolean }) {
  const { t } = useT();
  return (
    // biome-ignore lint/a11y/noAutofocus: the caller knows whether there is anything else to do
    <button type="button" className="btn" autoFocus={autoFocus} onClick={closeDialog}>
      {t("common.close")}
    </button>
  );
}

interface EditButtonsProps {
  isApplyDisabled?: boolean;
  /** What takes the edited thing away; given where there is one. */
  clear?: { readonly label: string; readonly onClick: () => void } | null | undefined;
}

/** The footer of a dialog that edits something, and is a form. */
export function EditButtons({ isApplyDisabled = false, clear }: EditButtonsProps) {
  const { t } = useT();
  return (
    <>
      {clear && (
        <button type="button" className="btn-danger" onClick={clear.onClick}>
          {clear.label}
        </button>
      )}
      <span className="spacer" />
      <button type="button" className="btn" onClick={closeDialog}>
        {t("common.cancel")}
      </button>
      <button type="submit" className="btn-primary" disabled={isApplyDisabled}>
        {t("common.apply")}
      </button>
    </>
  );
}

interface SettingProps {
  label: string;
  hint?: ReactNode;
  /** The control, which has a name of its own for screen readers. */
  children?: ReactNode;
  /** What belongs to it and needs the whole width. */
  below?: ReactNode;
}

/** A row of a dialog: what it is about, and the control at its right. */
export const Setting = ({ label, hint, children, below }: SettingProps) => (
  <div className="setting">
    <div>
      <b>{label}</b>
      {hint && <p className="hint">{hint}</p>}
    </div>
    <div>{children}</div>
    {below && <div className="setting-below">{below}</div>}
  </div>
);

/**
 * Tells whether a job runs, and runs one. Controls that are disabled meanwhile lose the focus; the one that had it
 * when the job began has it again afterwards.
 */
export function useBusy(): [isBusy: boolean, run: <Result>(job: () => Promise<Result>) => Promise<Result>] {
  const [isBusy, setBusy] = useState(false);
  const run = async <Result,>(job: () => Promise<Result>) => {
    const focused = document.activeElement;
    setBusy(true);
    try {
      return await job();
    } finally {
      const hasLostFocus = focused instanceof HTMLElement && focused.matches(":disabled");
      flushSync(() => setBusy(false));
      if (hasLostFocus) focused.focus();
    }
  };
  return [isBusy, run];
}
