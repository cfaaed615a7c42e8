import { StrictMode, useLayoutEffect } from "react";
import { createRoot } from "react-dom/client";
import {
  applyTheme,
  initTheme,
  observe,
  prepareUiSettings,
  publishLocale,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";
import { App } from "./app.tsx";
import { AppErrorBoundary } from "./errors.tsx";
import { fillStartScreen } from "./start-screen.tsx";

const root = document.getElementById("root")!;

const openWindow = () =>
  createRoot(root).render(
    <StrictMode>
      <Dress />
      <AppErrorBoundary>
        <App />
      </AppErrorBoundary>
    </StrictMode>,
  );

/** Gives the page its theme and language in the moment when it gets its content, so that the first picture has both. */
function Dress() {
  useLayoutEffect(() => {
    initTheme(() => uiSettingsStore.getState().theme);
    publishLocale(uiSettingsStore.getState().translator.locale);
    uiSettingsStore.subscribe((state, previous) => {
      if (state.theme !== previous.theme) applyTheme(state.theme);
      if (state.translator !== previous.translator) publishLocale(state.translator.locale);
    });
  }, []);
  return null;
}

/** Where the start screen is in sight already, the one that takes its place must be no emptier. */
const startScreenFilled = () =>
  new Promise<void>((resolve) =>
    observe(
      windowStore,
      ({ isStartScreenReady }) => isStartScreenReady,
      (isReady) => isReady && resolve(),
    ),
  );

// Asked for before anything else: it is there when the texts are, and the first picture is whole.
fillStartScreen();
// Awaited here, it would make the build cut all that this page shares with later parts into files of their own:
// some thirty more to wait for before the first paint.
Promise.all([prepareUiSettings(), root.hasChildNodes() && startScreenFilled()]).then(openWindow);
