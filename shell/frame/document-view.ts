/** What the window wore last; index.html reads it. */
const THEME_KEY = "shell.theme";
const WATCH_MS = 250;

/** The place of the document. The window's look follows its look. */
export const createDocumentView = () => {
  const view = document.querySelector("iframe")!;
  // A title would be shown beside the mouse.
  Object.assign(view, { title: "", ariaLabel: document.title });

  const followLook = () => {
    const root = view.contentDocument?.documentElement;
    document.body.classList.toggle("is-covered", root?.dataset.covered !== undefined);
    const theme = root?.dataset.theme;
    if (!theme) return;
    document.documentElement.dataset.theme = theme;
    localStorage.setItem(THEME_KEY, theme);
    view.classList.add("is-dressed");
  };

  /** Resolves when the document that is on its way stands there. */
  const arrival = () => {
    view.focus();
    return new Promise<true>((resolve) => {
      view.addEventListener(
        "load",
        () => {
          const root = view.contentDocument!.documentElement;
          new MutationObserver(followLook).observe(root, { attributeFilter: ["data-theme", "data-covered"] });
          followLook();
          if (document.activeElement === document.body) view.focus();
          resolve(true);
        },
        { once: true },
      );
    });
  };
  let shown = view.src === "about:blank" ? null : { url: view.src, loaded: arrival() };
  return {
    element: view,
    /** Resolves when the document stands there; one that already does is left alone. */
    load: (url: string): Promise<true> => {
      if (shown?.url !== url) {
        view.src = url;
        shown = { url, loaded: arrival() };
      }
      return shown.loaded;
    },
    /** The document keeps the focus, so it hears by this event that its own menus are in the way. */
    menuOpened: () => void view.contentWindow?.dispatchEvent(new Event("shell:menu")),
    /** On the display. The browser tells only the window's outer size, whose border is even at the sides. */
    area: () => {
      const { left, top, width, height } = view.getBoundingClientRect();
      const border = (outerWidth - innerWidth) / 2;
      return {
        x: Math.round(screenX + border + left),
        y: Math.round(screenY + outerHeight - border - innerHeight + top),
        width: Math.round(width),
        height: Math.round(height),
        pageHeight: innerHeight,
      };
    },
  };
};

/** Reports changes of the window's place and focus, which the browser has no complete events for. */
export const watchWindow = (changed: { bounds: () => void; focus: (has: boolean) => void }) => {
  let place = "";
  let hasFocus = true;
  const look = () => {
    const now = [screenX, screenY, outerWidth, outerHeight, document.visibilityState].join();
    if (now !== place) changed.bounds();
    place = now;
    if (document.hasFocus() !== hasFocus) changed.focus(!hasFocus);
    hasFocus = document.hasFocus();
  };
  setInterval(look, WATCH_MS);
  for (const type of ["resize", "focus", "blur"]) addEventListener(type, () => setTimeout(look));
  document.addEventListener("visibilitychange", look);
};
