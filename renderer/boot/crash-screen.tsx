import { useEffect } from "react";
import { flushAutosave } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";

interface CrashScreenProps {
  error: Error;
  onRecover: () => void;
}

/** Stands where the editor can't be drawn any more. The window closes without a question. */
export function CrashScreen({ error, onRecover }: CrashScreenProps) {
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
