/**
 * Runs in every frame before any of its code, as text: it may use nothing from outside itself.
 * Takes away what a browser does with a page and a program's window doesn't: its keys, its zoom, its
 * context menu, links into new windows, dropped files, leaving the page.
 */
export const guardPage = (origin: string): void => {
  if (location.origin !== origin) return;
  const frame = window.top!;
  const isFrame = window === frame;
  const tell = (name: string, detail: string) =>
    frame.document.dispatchEvent(new CustomEvent(`shell:${name}`, { detail }));

  /** Listens after all others of the page, whenever those were added. */
  const listenLast = <E extends keyof WindowEventMap>(type: E, act: (event: WindowEventMap[E]) => void) => {
    const last = (event: WindowEventMap[E]) => {
      if (!event.defaultPrevented) act(event);
    };
    const listen = () => window.addEventListener(type, last, { passive: false });
    const moveToEnd = () => {
      window.removeEventListener(type, last);
      listen();
    };
    window.addEventListener(type, moveToEnd, { capture: true, passive: true });
    listen();
  };

  // The menu bar sees each key first: it may be open, or the key may be its own, which no character alone is.
  const offerToMenu = (event: KeyboardEvent) => {
    const { key, code, ctrlKey, shiftKey, altKey, metaKey, repeat } = event;
    // Whoever writes music waits for every key.
    const isCharacter = key.length === 1 && !ctrlKey && !altKey && !metaKey;
    if (isCharacter && !frame.document.documentElement.hasAttribute("data-menu-open")) return;
    const copy = new KeyboardEvent(`shell:${event.type}`, {
      key,
      code,
      ctrlKey,
      shiftKey,
      altKey,
      metaKey,
      repeat,
      cancelable: true,
    });
    if (frame.document.dispatchEvent(copy)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("keydown", offerToMenu, true);
  window.addEventListener("keyup", offerToMenu, true);

  const isTextField = (target: EventTarget | null) =>
    target instanceof HTMLElement && target.matches("input, textarea, [contenteditable]");

  const isMac = /mac/i.test(navigator.platform);
  const editingKeys = /^([acvxyz]|arrow.*|home|end|backspace|delete|insert|enter)$/i;
  // Closing, hiding and minimising a window, its own menu and the next one: the browser asks the page about them, too.
  const isWindowKey = ({ key, metaKey, altKey }: KeyboardEvent) =>
    isMac ? metaKey && /^[hmw`]$/i.test(key) : altKey && /^(F4| )$/.test(key);
  // There, Control with a letter moves the caret in every text field.
  const isCaretKey = ({ key, target, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
    isMac && ctrlKey && !(metaKey || altKey || shiftKey) && /^\p{L}$/u.test(key) && isTextField(target);
  listenLast("keydown", (event) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (isWindowKey(event) || isCaretKey(event)) return;
    const command = ctrlKey || metaKey;
    const typesText = event.getModifierState("AltGraph") || (isMac && altKey && !command);
    const isEditing = editingKeys.test(key) && (isMac || !altKey);
    if (/^(F\d+|Browser.*)$/.test(key) || ((command || altKey) && !typesText && !isEditing))
      event.preventDefault();
  });

  listenLast("wheel", (event) => {
    if (event.ctrlKey) event.preventDefault();
  });
  listenLast("contextmenu", (event) => event.preventDefault());
  const isTextIntoField = ({ target, dataTransfer }: DragEvent) =>
    isTextField(target) && !dataTransfer?.types.includes("Files");
  listenLast("drop", (event) => {
    if (!isTextIntoField(event)) event.preventDefault();
  });
  listenLast("dragover", (event) => {
    if (isTextIntoField(event)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
  });

  const onLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href) return;
    const staysHere = link.origin === origin && ["", "_self"].includes(link.target);
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (staysHere && !wantsWindow) return;
    event.preventDefault();
    if (event.button < 2) tell("open", link.href);
  };
  listenLast("click", onLink);
  listenLast("auxclick", onLink);
  window.open = (url = "about:blank") => {
    tell("open", new URL(url, location.href).href);
    return null;
  };

  const { navigation } = window as unknown as { navigation: EventTarget };
  navigation.addEventListener("navigate", (event) => {
    const { destination } = event as Event & { destination: { url: string } };
    if (new URL(destination.url).origin === origin) return;
    event.preventDefault();
    tell("leave", destination.url);
  });

  // With this the browser asks before it closes the window, and the shell decides.
  if (isFrame) window.addEventListener("beforeunload", (event) => event.preventDefault());
};
