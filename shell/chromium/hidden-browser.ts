import type { Browser } from "./browser.ts";

const IDLE_MS = 60_000;

/** Keeps the second, windowless browser only while it has work, and for a minute after. */
export const createHiddenBrowser = (launch: () => Promise<Browser>) => {
  let running: Promise<Browser> | null = null;
  let users = 0;
  let idle: NodeJS.Timeout | undefined;

  const close = async () => {
    clearTimeout(idle);
    const browser = running;
    running = null;
    await browser?.then(
      ({ close }) => close(),
      () => {},
    );
  };

  const start = () => {
    const started = launch();
    const forget = () => {
      // The next one may run already.
      if (running === started) running = null;
    };
    started.then(({ ended }) => ended).then(forget, forget);
    return started;
  };

  /** Gives the browser, and what says that it is no longer needed. */
  const use = async (): Promise<{ browser: Browser; release: () => void }> => {
    clearTimeout(idle);
    users++;
    let released = false;
    const release = () => {
      if (released) return;
      released = true;
      if (--users === 0) idle = setTimeout(close, IDLE_MS).unref();
    };
    try {
      running ??= start();
      return { browser: await running, release };
    } catch (error) {
      release();
      throw error;
    }
  };

  return { use, close };
};
