import {
  type EngravedDocument,
  sameTabsEngraveSettings,
  type TabsEngraveSettings,
  tabsEngraveSettings,
  type UnsupportedItem,
} from "@quavrelle/engrave";
import type { Translator } from "@quavrelle/i18n";
import {
  barFillDelta,
  type CursorPosition,
  collapseTo,
  isSameList,
  isSameValue,
  type SongModel,
  sameAddress,
} from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import {
  createTabsSequenceVisual,
  fretBufferAnchor,
  type OverlayRect,
  resolvePaintTheme,
  systemDocumentRect,
  type TabsOverlayGeometry,
  TabView,
  tabsOverlayGeometry,
} from "@quavrelle/view";
import {
  type CSSProperties,
  Fragment,
  type MouseEvent,
  type Ref,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { IconLineBreak } from "../controls/index.ts";
import { documentViewStore, scoreStore, scoreViewTracks } from "../editing/index.ts";
import {
  durationName,
  type LayoutMode,
  playbackStore,
  uiSettingsStore,
  useT,
  windowStore,
} from "../state/index.ts";
import { CURSOR_WORDS_ID, CursorWords } from "./cursor-words.tsx";
import { playbackCursorOf } from "./playback-glide.ts";
import { rehearseTyping } from "./rehearse-typing.ts";
import { type ScorePointerProps, useScorePointer } from "./use-score-pointer.ts";

/** The score view, at work on the open song. */
export function Score() {
  const model = useStore(scoreStore, (state) => state.model);
  const songInstance = useStore(scoreStore, (state) => state.songInstance);
  const selection = useStore(scoreStore, (state) => state.selection);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const displayScale = useStore(uiSettingsStore, (state) => state.displayScale);
  const layoutMode = useStore(uiSettingsStore, (state) => state.layoutMode);
  const showBarFillMarks = useStore(uiSettingsStore, (state) => state.showBarFillMarks);
  const showSystemBreakMarks = useStore(uiSettingsStore, (state) => state.showSystemBreakMarks);
  const fretBuffer = useStore(windowStore, (state) => state.fretBuffer);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const pointedAt = useRef<CursorPosition>(selection.focus);
  useCursorInView(selection.focus, model, layoutMode, pointedAt);
  const selectFromPointer = (position: CursorPosition, extend: boolean) => {
    const { anchor } = scoreStore.getState().selection;
    scoreStore.setSelection(extend ? { anchor, focus: position } : collapseTo(position));
    pointedAt.current = scoreStore.getState().selection.focus;
  };
  return (
    <main className={isPlaying ? "score is-playing" : "score"}>
      <CursorWords />
      <TabsRenderer
        song={model}
        songInstance={songInstance}
        visibleTracks={scoreViewTracks(model, scoreViewMode, selection.focus.trackIndex)}
        displayScale={displayScale}
        layoutMode={layoutMode}
        selection={selection}
        fretBuffer={fretBuffer}
        showBarFillMarks={showBarFillMarks}
        showSystemBreakMarks={showSystemBreakMarks}
        onPointerSelect={selectFromPointer}
        onContextMenuAt={openScoreMenu}
      />
    </main>
  );
}

const openScoreMenu = ({ clientX, clientY }: MouseEvent, pasteAt: CursorPosition | null): void =>
  windowStore.setState({ scoreMenuAt: { x: clientX, y: clientY, pasteAt } });

/**
 * Keeps the cursor in view wherever it goes, whenever the music is edited there, and when it is laid out another way. Where
 * the pointer has put it, the music stays under that. Whoever reads elsewhere while an AI client edits the song stays there.
 * For the component that draws the score view: the music must be engraved first, as an edit may move the cursor into
 * a bar that it has only just made.
 */
function useCursorInView(
  focus: CursorPosition,
  song: SongModel,
  layoutMode: LayoutMode,
  pointedAt: RefObject<CursorPosition>,
): void {
  const last = useRef({ focus, song, layoutMode });
  const isFollowed = useRef(true);
  useLayoutEffect(
    () =>
      scoreStore.subscribe(({ model, isByClient }, before) => {
        const isClientsEdit = isByClient && model !== before.model;
        // The page still shows the song from before the edit.
        const isInView = () => windowStore.getState().scoreView?.isInView(before.selection.focus) === true;
        isFollowed.current = !isClientsEdit || isInView();
      }),
    [],
  );
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { focus, song, layoutMode };
    const isLookedFor = isFollowed.current;
    isFollowed.current = true;
    if (!isLookedFor) return;
    const isLeftThere = focus === pointedAt.current || isSamePlace(focus, before.focus);
    const isInPlace = isLeftThere && layoutMode === before.layoutMode;
    if (!isInPlace || !isSameMusic(song, before.song))
      windowStore.getState().scoreView?.scrollToAddress(focus);
  }, [focus, song, layoutMode, pointedAt]);
}

const isSamePlace = (a: CursorPosition, b: CursorPosition): boolean =>
  sameAddress(a, b) && a.isGrace === b.isGrace && a.graceIndex === b.graceIndex;

/** Whether the songs have the same music and system breaks, whatever their tracks are called and how loud they are. */
const isSameMusic = (a: SongModel, b: SongModel): boolean =>
  a === b ||
  (a.masterBars === b.masterBars &&
    a.systemBreaks === b.systemBreaks &&
    (["bars", "systemBreaks"] as const).every((part) =>
      isSameList(
        a.tracks.map((track) => track[part]),
        b.tracks.map((track) => track[part]),
      ),
    ));

export interface TabsRendererProps extends ScorePointerProps {
  /** Changes with the open song, not with its edits. */
  readonly songInstance: number;
  readonly visibleTracks: "all" | readonly number[];
  readonly displayScale: number;
  readonly layoutMode: LayoutMode;
  /** The digits typed so far for a fret. */
  readonly fretBuffer: string | null;
  readonly showBarFillMarks: boolean;
  readonly showSystemBreakMarks: boolean;
}

/** The open song, with the editor's cursor and marks on it. */
export function TabsRenderer(props: TabsRendererProps) {
  const { selection, showBarFillMarks, showSystemBreakMarks, fretBuffer } = props;
  const host = useRef<HTMLDivElement>(null);
  const playbackCursor = useRef<HTMLDivElement>(null);
  // As engraved: after an edit the song in the properties is a moment ahead.
  const { view, nearby, ...engraved } = useTabView(host, props);
  const { song, document, isFailed } = engraved;
  useScoreView(view, playbackCursor, engraved);
  const handlers = useScorePointer(view, props);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const translator = useT();

  const marks = useMemo(
    () =>
      tabsOverlayGeometry(document, {
        song,
        selection,
        showBarFillMarks,
        showSystemBreakMarks,
        area: nearby,
        describeDelta: (deltaTicks) => formatBarFillDeltaBadge(translator, deltaTicks),
      }),
    [document, song, selection, showBarFillMarks, showSystemBreakMarks, nearby, translator],
  );

  return (
    <div
      ref={host}
      className="score-surface"
      data-renderer="tabs"
      // Screen readers then leave the keys to it.
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: an application is interactive
      tabIndex={0}
      aria-label={translator.t("panel.score.a11y")}
      aria-describedby={CURSOR_WORDS_ID}
      {...handlers}
    >
      {view &&
        createPortal(
          <OverlayMarks
            marks={marks}
            isPlaying={isPlaying}
            fretBuffer={fretBuffer}
            playbackCursor={playbackCursor}
          />,
          view.overlay,
        )}
      {isFailed && (
        <p className="score-failure" role="alert">
          {translator.t("app.error.drawFailed")}
        </p>
      )}
    </div>
  );
}

/**
 * Keeps a view of the song in the host element. Gives the view once it stands, what of it lies near the viewport, and the
 * song that it shows with its engraved document, which is a new one after every engraving. All of it happens before the
 * browser paints, and an edit is engraved as the marks on it are rendered.
 */
function useTabView(
  host: RefObject<HTMLElement | null>,
  props: TabsRendererProps,
): EngravedSong & { readonly view: TabView | null; readonly nearby: Rect } {
  const { song, songInstance, visibleTracks, displayScale, layoutMode } = props;
  const settings = tabsEngraveSettings(song, { visibleTracks, displayScale, layoutMode });
  const [view, setView] = useState<TabView | null>(null);
  const [shownLast, setShownLast] = useState<EngravedSong>({ song, document: null, isFailed: false });
  const [nearby, setNearby] = useState<Rect>({ x: 0, y: 0, width: 0, height: 0 });
  const shown = useRef<ShownSong | null>(null);
  const document = view?.layOut(song, settings) ?? null;
  // What the view showed last counts while it has no width to lay the song out for, and when it couldn't draw it.
  const engraved = document ? { song, document, isFailed: false } : shownLast;

  const focus = useEffectEvent(() => props.selection.focus);
  const follow = useEffectEvent((created: TabView) => {
    const { isFailed } = created;
    // What was rendered with it is up to date, unless the view has another size now or can't draw the song.
    if (isFailed || created.document !== document)
      setShownLast({ song: shown.current!.song, document: created.document, isFailed });
  });

  useLayoutEffect(() => {
    if (!host.current) return;
    const created: TabView = new TabView({
      host: host.current,
      onEngraved: () => follow(created),
      onNearby: setNearby,
      keepInView: () => focus(),
    });
    setView(created);
    return () => {
      tellUnsupported([]);
      created.destroy();
    };
  }, [host]);

  useLayoutEffect(() => {
    if (!view) return;
    const last = shown.current?.view === view ? shown.current : null;
    const isSameSong = last?.songInstance === songInstance;
    if (isSameSong && last.song === song && sameTabsEngraveSettings(last.settings, settings)) return;
    shown.current = { view, song, songInstance, settings };

    view.setModel(song, settings, !isSameSong);
  });

  // Lists and log can wait: whoever types fast shouldn't at every key.
  useEffect(() => {
    if (!view) return;
    const pending = requestIdleCallback(() => {
      tellUnsupported(view.unsupported);
      if (!document) return;
      logUnsupported(view.unsupported);
      console.info("[tabs] renderFinished: score render complete");
    });
    return () => cancelIdleCallback(pending);
  }, [view, document]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each song
  useEffect(() => (view ? rehearseTyping(view) : undefined), [view, songInstance]);

  useLayoutEffect(() => {
    if (!view || !host.current) return;
    const element = host.current;
    const observer = new MutationObserver(() => view.setTheme(resolvePaintTheme(element)));
    observer.observe(window.document.documentElement, { attributeFilter: ["data-theme"] });
    return () => observer.disconnect();
  }, [view, host]);

  return { view, nearby, ...engraved };
}

/** A song, and how it is drawn; null before the first engraving and where that failed. */
interface EngravedSong {
  readonly song: SongModel;
  readonly document: EngravedDocument | null;
  readonly isFailed: boolean;
}

interface ShownSong {
  readonly view: TabView;
  readonly song: SongModel;
  readonly songInstance: number;
  readonly settings: TabsEngraveSettings;
}

function logUnsupported(items: readonly UnsupportedItem[]): void {
  if (items.length === 0) return;
  const occurrences = items.reduce((sum, { count }) => sum + count, 0);
  const list = items.map(({ category, code, count }) => `${category}/${code}×${count}`).join(", ");
  console.warn(`[tabs] ${items.length} unsupported notation kind(s), ${occurrences} occurrence(s): ${list}`);
}

/** The panels that list them are drawn anew only for another list. */
function tellUnsupported(unsupported: readonly UnsupportedItem[]): void {
  if (!isSameValue(unsupported, windowStore.getState().unsupported)) windowStore.setState({ unsupported });
}

/** Lets the rest of the window steer the score while the view stands. */
function useScoreView(
  view: TabView | null,
  playbackCursor: RefObject<HTMLElement | null>,
  { song, document }: EngravedSong,
): void {
  const visual = useRef<ReturnType<typeof createTabsSequenceVisual> | null>(null);
  useLayoutEffect(() => {
    if (!view || !playbackCursor.current) return;
    visual.current = createTabsSequenceVisual(view, playbackCursorOf(playbackCursor.current));
    windowStore.setState({
      scoreView: {
        visual: visual.current,
        scrollToAddress: (address) => view.scrollToAddress(address),
        isInView: (address) => view.isInView(address),
        systemRectForBar: (barIndex) => systemWindowRect(view, barIndex),
      },
    });
    return () => windowStore.setState({ scoreView: null });
  }, [view, playbackCursor]);

  useLayoutEffect(() => {
    if (document) visual.current?.redrawn(song);
  }, [song, document]);
}

function systemWindowRect(view: TabView, barIndex: number) {
  const rect = view.document && systemDocumentRect(view.document, barIndex);
  const { left, top } = view.overlay.getBoundingClientRect();
  return rect && { ...rect, x: rect.x + left, y: rect.y + top };
}

interface OverlayMarksProps {
  readonly marks: TabsOverlayGeometry;
  readonly isPlaying: boolean;
  readonly fretBuffer: string | null;
  /** The playback cursor, which moves by itself. */
  readonly playbackCursor: Ref<HTMLDivElement>;
}

/** Everything that the editor lays over the score, in document pixels. */
function OverlayMarks({ marks, isPlaying, fretBuffer, playbackCursor }: OverlayMarksProps) {
  const { cursor, range, barFill, systemBreaks } = marks;
  return (
    <div className={isPlaying ? "score-overlay is-playing" : "score-overlay"} aria-hidden="true">
      {barFill.map(({ rect, status, label, badge }, index) => (
        <Fragment key={index}>
          <div className={`bar-fill-mark is-${status}`} style={placed(rect)} />
          {badge && (
            <div className={`bar-fill-badge is-${status}`} style={placed(badge)}>
              {label}
            </div>
          )}
        </Fragment>
      ))}
      {systemBreaks.map(({ x, y, h }, index) => (
        <div
          key={index}
          className="system-break-mark"
          data-testid="system-break-mark"
          style={{ left: x, top: y, height: h }}
        >
          <IconLineBreak />
        </div>
      ))}
      {range.map((rect, index) => (
        <div key={index} className="edit-selection" style={placed(rect)} />
      ))}
      <div ref={playbackCursor} className="playback-cursor" />
      {cursor && <div className="edit-cursor" style={placed(cursor.beatRect)} />}
      {cursor?.stringBand && <div className="edit-cursor-string" style={placed(cursor.stringBand)} />}
      {/* It only moves out of sight: coming and going, it would have the browser arrange all layers of the window anew. */}
      <div
        className="fret-buffer"
        style={cursor && fretBuffer !== null ? placedAt(fretBufferAnchor(cursor)) : AWAY}
      >
        {fretBuffer ?? 0}
      </div>
    </div>
  );
}

const placed = ({ x, y, w, h }: OverlayRect): CSSProperties => ({ left: x, top: y, width: w, height: h });

const AWAY: CSSProperties = { left: -100, top: -100 };

/** The style sheet centres the badge on this point. */
const placedAt = ({ x, y }: { x: number; y: number }): CSSProperties => ({ left: x, top: y });

/** How much a voice has too much or too little: "+Eighth Note", "−100 ticks". */
export function formatBarFillDeltaBadge(translator: Translator, deltaTicks: number): string {
  const { t, format } = translator;
  const delta = barFillDelta(deltaTicks);
  const length =
    delta.kind === "duration"
      ? durationName(translator, delta.duration, delta.dots)
      : t("panel.barFill.delta.ticks", { count: Math.abs(deltaTicks), ticks: format.number(delta.ticks) });
  return (delta.sign < 0 ? "−" : "+") + length;
}
