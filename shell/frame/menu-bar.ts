import type { Accelerator, FrameMenuItem } from "./contract.ts";
import { coverClicked } from "./dialog.ts";
import { element } from "./element.ts";

type Item = Exclude<FrameMenuItem, { kind: "separator" }>;

/** The bar itself, or one of the menus that are open below it. */
interface Level {
  container: HTMLElement;
  items: Item[];
  rows: HTMLElement[];
  /** Index of the highlighted row, -1 for none. */
  active: number;
}

const logo =
  '<svg width="14" height="15" viewBox="0 0 186 197" aria-hidden="true"><path d="M93 6C137 6 181 15 181 51C181 93 131 160 110 181C100 191 86 191 76 181C55 160 5 93 5 51C5 15 49 6 93 6Z"/></svg>';

/** The pages' own icon for what opens to the right. */
const chevron =
  '<svg class="icon" width="12" height="12" viewBox="0 0 16 16" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M6.25 4l4 4-4 4"/></svg>';

const isMac = () => /mac/i.test(navigator.platform);

/**
 * Whether the key is meant, on any keyboard: digits may need Shift or write other characters, Cyrillic keys
 * write no Latin letters, and plus stands where others have the equals sign.
 */
const matches = (event: KeyboardEvent, { ctrl, shift, alt, meta, key }: Accelerator) => {
  const written = event.key === "+" ? "=" : event.key.toLowerCase();
  const place = /^[a-z]$/.test(written) ? null : event.code;
  return (
    event.ctrlKey === ctrl &&
    event.altKey === alt &&
    event.metaKey === meta &&
    (event.shiftKey === shift || !/^[a-z]/.test(key)) &&
    (written === key || place === `Digit${key}` || place === `Key${key.toUpperCase()}`)
  );
};

/**
 * The menu bar. It never takes the keyboard's focus, so that Edit > Paste finds the field that had it;
 * its keys come through `handleKey` from wherever they were typed. `opened` hears whenever it comes into use.
 */
export const createMenuBar = (click: (id: number) => void, opened: () => void = () => {}) => {
  const bar = element("nav", { className: "menubar", role: "menubar" });
  // Lies over the document while a menu is open, and catches the click that closes it.
  const backdrop = element("div", { className: "menu-backdrop", hidden: true });
  /** The focus stays in the document, so this says which row is highlighted. */
  const speech = element("output", { className: "visually-hidden", ariaLive: "polite" });
  const levels: Level[] = [{ container: bar, items: [], rows: [], active: -1 }];
  let accelerators: { accelerator: Accelerator; id: number }[] = [];
  let isAltTap = false;
  /** Index of the menu that came down as the pointer passed over the bar, -1 for none. A click then leaves it down. */
  let passedOver = -1;

  const isOpen = () => levels[0]!.active >= 0;

  const highlight = (depth: number, index: number) => {
    for (const { container } of levels.splice(depth + 1)) container.remove();
    const level = levels[depth]!;
    if (!isOpen() && index >= 0) opened();
    level.active = index;
    for (const [i, row] of level.rows.entries()) {
      row.classList.toggle("is-open", i === index);
      if (level.items[i]!.kind === "submenu") row.ariaExpanded = "false";
    }
    level.rows[index]?.scrollIntoView({ block: "nearest" });
    speech.textContent = spoken(level.items[index]);
    backdrop.hidden = !isOpen();
    document.documentElement.toggleAttribute("data-menu-open", isOpen());
  };

  const close = () => {
    passedOver = -1;
    highlight(0, -1);
  };

  const expand = (depth: number) => {
    const { items, rows, active } = levels[depth]!;
    const item = items[active];
    const row = rows[active];
    if (item?.kind !== "submenu" || !row || levels.length > depth + 1) return;
    row.ariaExpanded = "true";
    const level = showMenu(item.items, depth + 1);
    place(level.container, row, depth === 0);
    levels.push(level);
  };

  const choose = (depth: number, index: number, press?: PointerEvent) => {
    const item = levels[depth]!.items[index];
    if (item?.kind !== "item") return;
    close();
    if (press) coverClicked(press);
    click(item.id);
  };

  const showMenu = (content: readonly FrameMenuItem[], depth: number): Level => {
    const container = element("div", { className: "dropdown-menu", role: "menu" });
    const level: Level = { container, items: [], rows: [], active: -1 };
    for (const item of content) {
      if (item.kind === "separator") {
        container.append(element("hr"));
        continue;
      }
      const index = level.items.length;
      const row = element(
        "div",
        { className: "dropdown-item", role: "menuitem" },
        element("span", {}, item.label),
      );
      if (item.kind === "submenu") {
        row.ariaHasPopup = "menu";
        row.append(element("span", { className: "shortcut", innerHTML: chevron }));
      } else if (item.keys) row.append(element("span", { className: "shortcut" }, item.keys));
      row.addEventListener("pointermove", () => {
        if (levels[depth]!.active === index) return;
        highlight(depth, index);
        expand(depth);
      });
      row.addEventListener("pointerup", (event) => choose(depth, index, event));
      level.items.push(item);
      level.rows.push(row);
      container.append(row);
    }
    container.addEventListener("mousedown", keepFocus);
    document.body.append(container);
    return level;
  };

  const move = (depth: number, step: number) => {
    const { items, active } = levels[depth]!;
    const from = active < 0 && step < 0 ? 0 : active;
    highlight(depth, (from + step + items.length) % items.length);
  };

  const moveOnBar = (step: number) => {
    const wasDown = levels.length > 1;
    move(0, step);
    if (wasDown) expand(0);
  };

  const intoMenu = (depth: number) => {
    expand(depth);
    if (levels.length > depth + 1) highlight(depth + 1, 0);
  };

  /** What each key does while the bar is in use, by the innermost menu. */
  const keys: Record<string, (depth: number) => void> = {
    // Out of the bar with the last menu: the next key may be a fret.
    Escape: (depth) => (depth > 1 ? highlight(depth - 1, levels[depth - 1]!.active) : close()),
    ArrowDown: (depth) => (depth === 0 ? intoMenu(0) : move(depth, 1)),
    ArrowUp: (depth) => (depth === 0 ? intoMenu(0) : move(depth, -1)),
    Home: (depth) => highlight(depth, 0),
    End: (depth) => highlight(depth, levels[depth]!.items.length - 1),
    ArrowRight: (depth) => {
      const { items, active } = levels[depth]!;
      if (depth > 0 && items[active]?.kind === "submenu") intoMenu(depth);
      else moveOnBar(1);
    },
    ArrowLeft: (depth) => (depth > 1 ? highlight(depth - 1, levels[depth - 1]!.active) : moveOnBar(-1)),
    Enter: (depth) => {
      const { items, active } = levels[depth]!;
      if (items[active]?.kind === "submenu") intoMenu(depth);
      else choose(depth, active);
    },
  };
  keys[" "] = keys.Enter!;

  const goToLetter = (letter: string) => {
    const depth = levels.length - 1;
    const { items, active } = levels[depth]!;
    const order = items.map((_, i) => (active + 1 + i) % items.length);
    const index = order.find((i) => items[i]!.label.toLowerCase().startsWith(letter.toLowerCase()));
    if (index !== undefined) highlight(depth, index);
  };

  const handleKeyDown = (event: KeyboardEvent): boolean => {
    if (!isMac() && event.key === "Alt" && !event.repeat) {
      isAltTap = !event.ctrlKey && !event.shiftKey && !event.metaKey;
      return false;
    }
    isAltTap = false;
    // Ctrl+S means the song, also with the bar in use.
    if (event.ctrlKey || event.metaKey) close();
    if (isOpen()) {
      const act = keys[event.key];
      if (act) act(levels.length - 1);
      else if (event.key.length === 1) goToLetter(event.key);
      return true;
    }
    if (event.key === "F10" && !event.shiftKey) {
      highlight(0, 0);
      return true;
    }
    const found = accelerators.find(({ accelerator }) => matches(event, accelerator));
    if (found) click(found.id);
    return found !== undefined;
  };

  bar.addEventListener("mousedown", keepFocus);
  backdrop.addEventListener("mousedown", keepFocus);
  backdrop.addEventListener("pointerdown", close);
  addEventListener("blur", () => {
    if (!document.hasFocus()) close();
  });
  addEventListener("resize", close);

  return {
    elements: [bar, backdrop, speech],
    close,
    /** Shows these menus from now on. */
    set: (menu: readonly FrameMenuItem[]) => {
      close();
      const items = menu.filter((item) => item.kind === "submenu");
      const rows = items.map((item, index) => {
        const button = element("button", { role: "menuitem", tabIndex: -1 }, item.label);
        button.ariaHasPopup = "menu";
        button.addEventListener("pointerdown", () => {
          const isDown = levels.length > 1 && levels[0]!.active === index;
          if (isDown && passedOver !== index) return close();
          passedOver = -1;
          highlight(0, index);
          expand(0);
        });
        button.addEventListener("pointerenter", () => {
          if (levels.length < 2 || levels[0]!.active === index) return;
          highlight(0, index);
          expand(0);
          passedOver = index;
        });
        return button;
      });
      Object.assign(levels[0]!, { items, rows });
      bar.innerHTML = logo;
      bar.append(...rows);
      accelerators = findAccelerators(menu);
    },
    /** Gives whether the menu bar has used the key, so that nobody else may. */
    handleKey: (event: KeyboardEvent): boolean => {
      if (event.type.endsWith("keydown")) return handleKeyDown(event);
      if (event.key !== "Alt" || !isAltTap) return false;
      isAltTap = false;
      if (isOpen()) close();
      else highlight(0, 0);
      return true;
    },
  };
};

const spoken = (item: Item | undefined): string =>
  item?.kind === "item" && item.keys ? `${item.label}, ${item.keys}` : (item?.label ?? "");

const keepFocus = (event: Event) => event.preventDefault();

const findAccelerators = (items: readonly FrameMenuItem[]): { accelerator: Accelerator; id: number }[] =>
  items.flatMap((item) => {
    if (item.kind === "submenu") return findAccelerators(item.items);
    return item.kind === "item" && item.accelerator ? [{ accelerator: item.accelerator, id: item.id }] : [];
  });

/** Below or beside its row, where there is room. */
const place = (menu: HTMLElement, row: HTMLElement, isBelow: boolean) => {
  const EDGE = 4;
  const at = row.getBoundingClientRect();
  const top = isBelow ? at.bottom : at.top - EDGE;
  const lowest = isBelow ? top : EDGE;
  menu.style.maxHeight = `${innerHeight - lowest - EDGE}px`;
  const { width, height } = menu.getBoundingClientRect();
  const beside = at.right + width <= innerWidth ? at.right : at.left - width;
  menu.style.left = `${Math.max(0, isBelow ? Math.min(at.left, innerWidth - width - EDGE) : beside)}px`;
  menu.style.top = `${Math.max(lowest, Math.min(top, innerHeight - height - EDGE))}px`;
};
