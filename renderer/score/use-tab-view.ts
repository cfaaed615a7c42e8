import {
  type EngravedDocument,
  sameTabsEngraveSettings,
  type TabsEngraveSettings,
  tabsEngraveSettings,
  type UnsupportedItem,
} from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import { resolvePaintTheme, TabView } from "@quavrelle/view";
import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { TabsRendererProps } from "./props.ts";

/** A song, and how it is drawn; null before the first engraving. */
interface EngravedSong {
  readonly song: SongModel;
  readonly document: EngravedDocument | null;
}

interface ShownSong {
  readonly view: TabView;
  readonly song: SongModel;
  readonly documentInstance: number;
  readonly settings: TabsEngraveSettings;
}

/**
 * Keeps a view of the song in the host element. Gives the view once it stands, and the song that it shows with its
 * engraved document, which is a new one after every engraving. All of it happens before the browser paints.
 */
export function useTabView(
  host: RefObject<HTMLElement | null>,
  props: TabsRendererProps,
): EngravedSong & { readonly view: TabView | null } {
  const { song, documentInstance, visibleTracks, displayScale, layoutMode } = props;
  const [view, setView] = useState<TabView | null>(null);
  const [engraved, setEngraved] = useState<EngravedSong>({ song, document: null });
  const shown = useRef<ShownSong | null>(null);

  const reportUnsupported = useEffectEvent((items: readonly UnsupportedItem[]) =>
    props.onUnsupportedChange?.(items),
  );

  const focus = useEffectEvent(() => props.selection.focus);

  useLayoutEffect(() => {
    if (!host.current) return;
    const created: TabView = new TabView({
      host: host.current,
      onEngraved: () => {
        setEngraved({ song: shown.current!.song, document: created.document });
        reportUnsupported(created.unsupported);
      },
      keepInView: () => focus(),
    });
    setView(created);
    return () => {
      reportUnsupported([]);
      created.destroy();
    };
  }, [host]);

  useLayoutEffect(() => {
    if (!view) return;
    const settings = tabsEngraveSettings(song, { visibleTracks, displayScale, layoutMode });
    const last = shown.current?.view === view ? shown.current : null;
    const isSameDocument = last?.documentInstance === documentInstance;
    if (isSameDocument && last.song === song && sameTabsEngraveSettings(last.settings, settings)) return;
    shown.current = { view, song, documentInstance, settings };

    view.setModel(song, settings, !isSameDocument);
    logUnsupported(view.unsupported);
    console.info("[tabs] renderFinished: score render complete");
  }, [view, song, documentInstance, visibleTracks, displayScale, layoutMode]);

  useLayoutEffect(() => {
    if (!view || !host.current) return;
    const element = host.current;
    const observer = new MutationObserver(() => view.setTheme(resolvePaintTheme(element)));
    observer.observe(window.document.documentElement, { attributeFilter: ["data-theme"] });
    return () => observer.disconnect();
  }, [view, host]);

  return { view, ...engraved };
}

function logUnsupported(items: readonly UnsupportedItem[]): void {
  if (items.length === 0) return;
  const occurrences = items.reduce((sum, { count }) => sum + count, 0);
  const list = items.map(({ category, code, count }) => `${category}/${code}×${count}`).join(", ");
  console.warn(`[tabs] ${items.length} unsupported notation kind(s), ${occurrences} occurrence(s): ${list}`);
}
