import {
  type CursorPosition,
  collapseTo,
  isCollapsed,
  isSameList,
  isSameValue,
  onPlayedString,
  type Selection,
  type SongModel,
  selectionContainsPosition,
} from "@quavrelle/model";
import { isInsideScoreContent, type TabView } from "@quavrelle/view";
import {
  type MouseEvent,
  type MouseEventHandler,
  type PointerEvent,
  type PointerEventHandler,
  useEffect,
  useEffectEvent,
  useRef,
} from "react";
import { backToScore, isSecondPress } from "../controls/index.ts";
import { followDrag, type Point } from "./follow-drag.ts";
import { beatAtCursor, beatOfClick, placeOfClick, selectionTo } from "./pointed-places.ts";

/** What the pointer works on, and what comes of it. */
export interface ScorePointerProps {
  readonly song: SongModel;
  readonly selection: Selection;
  /** Moves the focus to the position; the anchor stays when `extend` is true. */
  readonly onPointerSelect: (position: CursorPosition, extend: boolean) => void;
  /**
   * Opens the score's menu at the pointer; the selection stands there already, on a beat that is there. What is pasted goes
   * where a click would lead, or in place of what is selected.
   */
  readonly onContextMenuAt?: (event: MouseEvent, pasteAt: CursorPosition | null) => void;
}

/** Turns clicks, drags and the menu button into places in the song. */
export function useScorePointer(view: TabView | null, props: ScorePointerProps): PointerHandlers {
  const { song, selection, onPointerSelect, onContextMenuAt } = props;
  const { focus } = selection;
  const endDrag = useRef(() => {});
  useEffect(() => () => endDrag.current(), []);
  /** The last press, and where the page was scrolled to then. */
  const lastPress = useRef<{ event: PointerEvent; page: readonly number[] } | null>(null);

  const handlePointerDown = (event: PointerEvent) => {
    if (event.button !== 0 || isOnScrollBar(view, event)) return;
    event.preventDefault();
    backToScore();
    if (!view || !isOnMusic(event)) return;
    const last = lastPress.current;
    const page = [view.container.scrollLeft, view.container.scrollTop];
    // The first half of a double click has shown its place whole: under the second lies another one.
    if (last && !isSameList(last.page, page) && isSecondPress(last.event, event)) return;
    lastPress.current = { event, page };
    const pointed = pointedAt(view, event);
    const onString = (place: CursorPosition | null) =>
      place && onPlayedString(song, collapseTo(place), selection).focus;
    const start = event.shiftKey ? selection.anchor : onString(placeOfClick(pointed));
    const from = event.shiftKey ? beatAtCursor(song, selection.anchor) : onString(beatOfClick(pointed));
    if (!start || !from) return;
    if (event.shiftKey) selectTo(view, start, from, event);
    else onPointerSelect(start, false);
    endDrag.current();
    endDrag.current = followDrag(
      view,
      event,
      (point) => selectTo(view, start, from, point),
      () => showClicked(view),
    );
  };

  /** Selects from the beat where a drag began to a point. Back at the start there is only what was clicked. */
  const selectTo = useEffectEvent(
    (view: TabView, start: CursorPosition, from: CursorPosition, point: Point) => {
      const selected = selectionTo(pointedAt(view, point), from);
      if (!selected) return;
      const next = isCollapsed(selected) ? collapseTo(start) : selected;
      if (isSameValue(next, selection)) return;
      if (!isSameValue(next.anchor, selection.anchor)) onPointerSelect(next.anchor, false);
      onPointerSelect(next.focus, true);
    },
  );

  /** Under a drag the page would move on by itself, so a place that is partly out of view is shown when it is over. */
  const showClicked = useEffectEvent((view: TabView) => {
    if (isCollapsed(selection)) view.scrollToAddress(focus);
  });

  const handleContextMenu = (event: MouseEvent) => {
    const isInMusic = view && isOnMusic(event) && !isOnScrollBar(view, event);
    const pointed = isInMusic && pointedAt(view, event);
    const position = pointed && placeOfClick(pointed);
    if (!position) return;
    event.preventDefault();
    // All that lies in the frame of a selection is within it, whatever voice it belongs to.
    const inVoice = view?.hitTest(event.clientX, event.clientY, { preferredVoice: focus.voiceIndex });
    const isSelected = selectionContainsPosition(selection, inVoice ?? position);
    // Where the cursor stands already it stays.
    const isAtCursor = isSameValue({ ...position, string: focus.string }, focus);
    if (!isSelected) onPointerSelect((!isAtCursor && beatOfClick(pointed)) || position, false);
    onContextMenuAt?.(event, isSelected ? null : position);
  };

  const isOnMusic = ({ clientY }: Point): boolean => {
    if (!view?.document) return false;
    const { container } = view;
    return isInsideScoreContent(
      view.document,
      clientY - container.getBoundingClientRect().top + container.scrollTop,
    );
  };

  const pointedAt = (view: TabView, { clientX, clientY }: Point) => ({ song, focus, view, clientX, clientY });

  return { onPointerDown: handlePointerDown, onContextMenu: handleContextMenu };
}

interface PointerHandlers {
  readonly onPointerDown: PointerEventHandler;
  readonly onContextMenu: MouseEventHandler;
}

/** Whoever scrolls by hand keeps the selection. */
function isOnScrollBar(view: TabView | null, { clientX, clientY }: MouseEvent): boolean {
  if (!view) return false;
  const { left, top } = view.container.getBoundingClientRect();
  return clientX >= left + view.container.clientWidth || clientY >= top + view.container.clientHeight;
}
