import { Component, type ErrorInfo, type ReactNode, useEffect } from "react";
import { useStore } from "zustand";
import { IconClose, IconError, ToolButton } from "../controls/index.ts";
import { createStartSong, scoreStore } from "../editing/index.ts";
import { flushAutosave } from "../files/index.ts";
import { clearError, dialogStore, useT, windowStore } from "../state/index.ts";
import { fillStartScreen } from "./start-screen.tsx";

/** What went wrong last, until the user puts it away or tries again. */
export function ErrorBanner() {
  const { t } = useT();
  const detail = useStore(windowStore, (state) => state.error);
  if (detail === null) return null;
  return (
    <div className="banner is-error" role="alert">
      <IconError />
      <span>{t("app.error.banner", { detail })}</span>
      <ToolButton label={t("common.close")} onClick={clearError}>
        <IconClose />
      </ToolButton>
    </div>
  );
}

/** Shows the crash screen in place of whatever below it can't be drawn. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  override state = { error: null };

  static getDerivedStateFromError(thrown: unknown) {
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) };
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    console.error("[app] render failed:", thrown, componentStack);
    // The song in memory is sound: only its drawing failed.
    void flushAutosave();
  }

  /** Starts again with a clean window. The unsaved work is offered there; what no disk holds stays open behind it. */
  #recover = async () => {
    if (await flushAutosave()) scoreStore.replaceDocument(createStartSong());
    const { exportCount } = windowStore.getState();
    windowStore.reset();
    // Those files are still on their way.
    windowStore.setState({ exportCount });
    // It may be the dialog that can't be drawn.
    dialogStore.setState({ open: null });
    fillStartScreen();
    this.setState({ error: null });
  };

  override render(): ReactNode {
    const { error } = this.state;
    return error ? <CrashScreen error={error} onRecover={this.#recover} /> : this.props.children;
  }
}

interface CrashScreenProps {
  error: Error;
  onRecover: () => void;
}

/** Stands where the editor can't be drawn any more. The window closes without a question. */
function CrashScreen({ error, onRecover }: CrashScreenProps) {
  const { t } = useT();
  useEffect(() => {
    const window = globalThis.quavrelle?.window;
    return window?.onCloseRequest(async () => {
      await flushAutosave();
      window.confirmClose();
    });
  }, []);
  return (
    <main className="crash-screen" role="alert">
      <h1>{t("app.crash.title")}</h1>
      <p>{t("app.crash.body")}</p>
      <pre>{error.message}</pre>
      {/* biome-ignore lint/a11y/noAutofocus: there is nothing else to do here */}
      <button type="button" className="btn-primary" autoFocus onClick={onRecover}>
        {t("app.crash.backToWelcome")}
      </button>
    </main>
  );
}
