import { FloatingFocusManager, FloatingPortal, useFloating } from "@floating-ui/react";
import { hasManual, type ManualHelpTopic, openManualTopic } from "@quavrelle/bridge";
import { type FormEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { Tooltip } from "../../controls/index.ts";
import { commitFocusedField } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconHelp } from "../../icons/index.ts";
import { submitByEnter } from "./submit-by-enter.ts";
import { useEscape } from "./use-escape.ts";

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
  helpTopic,
}: DialogShellProps) {
  const { refs, context } = useFloating({ open: true });
  // Read before any control of the dialog takes the focus.
  const returnTo = useRef(focusedElement());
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
      <DialogBody>{children}</DialogBody>
      {footer != null && <footer role="none">{footer}</footer>}
    </>
  );
  return (
    <FloatingPortal>
      <div className="dialog-backdrop" onPointerDown={closeByPress}>
        <FloatingFocusManager
          context={context}
          initialFocus={refs.floating}
          returnFocus={returnTo.current ? returnTo : false}
          closeOnFocusOut={false}
          outsideElementsInert
        >
          <div
            ref={refs.setFloating}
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
        </FloatingFocusManager>
      </div>
    </FloatingPortal>
  );
}

function focusedElement(): HTMLElement | null {
  const element = document.activeElement;
  return element instanceof HTMLElement && element !== document.body ? element : null;
}

const CONTROLS = "a, button, input, summary, [tabindex='0']";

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
      setShape({ isLong, isStop: isLong && !content.current?.querySelector(CONTROLS) });
    });
    observer.observe(element);
    observer.observe(content.current!);
    return () => observer.disconnect();
  }, []);
  useEffect(() => {
    const box = body.current!.closest('[role="dialog"]');
    if (isStop && document.activeElement === box) body.current!.focus();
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
