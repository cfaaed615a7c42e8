/** Settles when the window shows what has changed by now; soon, too, while nobody sees it and it draws nothing. */
export const nextPicture = (): Promise<unknown> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, PATIENCE_MS);
  });

const PATIENCE_MS = 200;
