import type { EngravedDocument, HitStaff, HitSystem } from "@quavrelle/engrave";
import { type BeatAddress, beatStarts, clamp, hasSameBeats, type SongModel } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import { middleOf } from "./address-geometry.ts";
import { systemAt } from "./hit-test.ts";
import type { TabView } from "./tab-view.ts";

/** The onset of a beat as it is played, one for each repetition. */
export interface PlaybackMarker {
  /** Seconds of the song. */
  readonly at: number;
  readonly bar: number;
  readonly repeatPass: number;
  readonly address?: BeatAddress;
}

/** What the playback loop moves along with the music. */
export interface SequenceVisual {
  /** Takes the markers of a song in the order in which they are played. */
  prepare(sequence: { readonly markers: readonly PlaybackMarker[] }, song: SongModel): void;
  /**
   * Shows the marker, or a place on the way from it to the next one (0 to 1). With a speed, in seconds of the song for
   * each second, it goes on from there.
   */
  showBeat(markerIndex: number, fraction: number, speed?: number): void;
  /** Brings what was shown last into view. */
  scrollToCurrent(): void;
  /** Playback starts somewhere else. */
  reset(): void;
}

export interface PlaybackCursor {
  /**
   * Places the cursor: its x, and the top and height of the system it stands in. With no height it is gone. While the
   * music moves, `wayAhead` gives the rest of its way through the system.
   */
  readonly show: (x: number, y: number, height: number, wayAhead?: () => readonly Waypoint[]) => void;
}

/** A place that the cursor reaches so many seconds from now. Between two of them it moves evenly. */
interface Waypoint {
  readonly x: number;
  readonly seconds: number;
}

type ScoreGeometry = Pick<TabView, "document" | "addressGeometry" | "container" | "keptInView">;

/** What the cursor stands in, which following keeps in view. */
interface Place {
  readonly x: number;
  readonly top: number;
  readonly height: number;
}

/** The visual of a score, which also keeps the cursor in its place in the music while nothing plays. */
interface ScoreVisual extends SequenceVisual {
  /** For when the score was drawn anew. The cursor goes when its beats are others: playback then begins at their start. */
  redrawn(song: SongModel): void;
}

/** Moves a playback cursor over the view. Within one pass of a bar it only goes forwards. */
export function createTabsSequenceVisual(view: ScoreGeometry, { show }: PlaybackCursor): ScoreVisual {
  let markers: readonly PlaybackMarker[] = [];
  let song: SongModel | null = null;
  /** Places that had to be searched for, by marker, in the document that was last on show. */
  let rects = new Map<number, Rect | null>();
  let document: EngravedDocument | null = null;
  let shown: (Place & { readonly bar: number; readonly speed: number }) | null = null;
  /** How far the cursor has come in the current pass of a bar. */
  let reached = { pass: "", markerIndex: -1, x: 0 };
  /** What was shown last, whatever the layout. */
  let last: readonly [markerIndex: number, fraction: number] | null = null;

  const markerRect = (index: number): Rect | null => {
    const marker = markers[index];
    if (!marker || !document || !song) return null;
    const own = marker.address && view.addressGeometry(marker.address);
    if (own) return own;
    let rect = rects.get(index);
    if (rect === undefined) {
      rect = drawnRect(view, document, song, marker);
      rects.set(index, rect);
    }
    return rect;
  };

  const reset = () => {
    shown = null;
    reached = { pass: "", markerIndex: -1, x: 0 };
  };

  const startOver = () => {
    rects = new Map();
    document = view.document;
    reset();
  };

  const clear = () => {
    if (last) show(0, 0, 0);
    last = null;
  };

  /** From a place on, and up to where the cursor jumps. */
  const wayAhead = (markerIndex: number, fraction: number, speed: number, from: number): Waypoint[] => {
    const way: Waypoint[] = [];
    const { at, repeatPass } = markers[markerIndex]!;
    const now = at + fraction * ((markers[markerIndex + 1]?.at ?? at) - at);
    const systemOf = (rect: Rect) => systemAt(document!.hitIndex, middleOf(rect));
    const system = systemOf(markerRect(markerIndex)!);
    let { bar } = markers[markerIndex]!;
    let x = from;
    for (let index = markerIndex + 1; markers[index]?.repeatPass === repeatPass; index += 1) {
      const next = markers[index]!;
      const rect = markerRect(index);
      const isJump = !rect || next.at <= now || systemOf(rect) !== system || (next.bar !== bar && rect.x < x);
      if (isJump) break;
      bar = next.bar;
      x = Math.max(x, rect.x);
      way.push({ x, seconds: (next.at - now) / speed });
    }
    return way;
  };

  /**
   * The scroll top for a system that is taller than the view: whoever plays along reads one of its staves, the cursor's
   * or else the first on show, and that one stays where it was. One at the edge of the view, from which playback starts, is
   * shown whole. Null for a system that fits.
   */
  const besideStaff = (system: HitSystem | null): number | null => {
    const { scrollTop, clientHeight } = view.container;
    const end = scrollTop + clientHeight;
    const read = systemAt(document!.hitIndex, scrollTop + clientHeight / 2);
    if (!system || !read || system.bottom - system.top + 2 * TOP_MARGIN <= clientHeight) return null;
    const onShow = read.staves.filter(({ lineTop }) => lineTop >= scrollTop && lineTop < end);
    const isOfCursor = ({ trackIndex }: HitStaff) => trackIndex === view.keptInView?.trackIndex;
    const atEdge = system.staves.findLast(isOfCursor);
    if (!onShow.some(isOfCursor) && atEdge && atEdge.bottom > scrollTop && atEdge.top < end)
      return clamp(scrollTop, atEdge.bottom - clientHeight, atEdge.top);
    const staff = onShow.findLast(isOfCursor) ?? onShow[0];
    const same =
      staff && system.staves.find((each) => each.trackIndex === staff.trackIndex && each.kind === staff.kind);
    if (!same) return null;
    const top = scrollTop + same.lineTop - staff.lineTop;
    return Math.max(top, same.bottom - clientHeight, system.top - TOP_MARGIN);
  };

  /**
   * Within a bar that is wider than the view, that moves on before a beat sounds beyond its edge; but not for somebody who
   * reads elsewhere.
   */
  const followWithinBar = (markerIndex: number, x: number) => {
    const next = markers[markerIndex + 1];
    const rect = next?.bar === markers[markerIndex]!.bar ? markerRect(markerIndex + 1) : null;
    if (!rect || rect.x <= x) return;
    const { scrollLeft, clientWidth } = view.container;
    const end = scrollLeft + clientWidth;
    if (x >= scrollLeft && x <= end && rect.x + rect.width > end)
      view.container.scrollLeft = Math.max(0, x - SIDE_MARGIN);
  };

  const showBeat = (markerIndex: number, fraction: number, speed = 0) => {
    const isNextBeat = speed > 0 && last !== null && markerIndex !== last[0];
    last = [markerIndex, fraction];
    if (view.document !== document) startOver();
    const marker = markers[markerIndex];
    const rect = markerRect(markerIndex);
    if (!marker || !rect || !document) return;
    const system = systemAt(document.hitIndex, middleOf(rect));
    const next = fraction > 0 ? markerRect(markerIndex + 1) : null;
    // Towards another system it would cross bars that don't sound.
    const isAhead = next && next.x > rect.x && systemAt(document.hitIndex, middleOf(next)) === system;
    let x = isAhead ? rect.x + fraction * (next.x - rect.x) : rect.x;
    const pass = `${marker.bar}:${marker.repeatPass}`;
    // A marker further back is a jump and no hesitation of the layout.
    if (pass === reached.pass && markerIndex >= reached.markerIndex) x = Math.max(x, reached.x);
    reached = { pass, markerIndex, x };
    if (isNextBeat) followWithinBar(markerIndex, x);

    const place = system
      ? { x, top: system.top, height: system.bottom - system.top }
      : { x, top: rect.y, height: rect.height };
    const isSamePlace = place.x === shown?.x && place.top === shown.top && place.height === shown.height;
    if (isSamePlace && speed === shown?.speed) return;
    shown = { ...place, bar: marker.bar, speed };
    const isMoving = speed > 0;
    show(x, place.top, place.height, isMoving ? () => wayAhead(markerIndex, fraction, speed, x) : undefined);
  };

  return {
    prepare(sequence, preparedSong) {
      markers = sequence.markers;
      song = preparedSong;
      startOver();
      clear();
    },

    showBeat,

    redrawn(drawnSong) {
      if (!song || !hasSameBeats(song, drawnSong)) clear();
      else if (last && view.document !== document) showBeat(...last);
    },

    scrollToCurrent() {
      if (!shown) return;
      const { container } = view;
      const system = systemAt(document!.hitIndex, shown.top + shown.height / 2);
      const top = besideStaff(system) ?? followScrollTop(shown.top, container.scrollTop);
      if (top !== null) container.scrollTop = top;
      if (container.scrollWidth <= container.clientWidth) return;
      const barEnd = shown.speed > 0 ? barEndX(system, shown.bar) : undefined;
      const left = followScrollLeft(shown.x, container.scrollLeft, container.clientWidth, barEnd);
      if (left !== null) container.scrollLeft = left;
    },

    reset,
  };
}

const TOP_MARGIN = 24;
const SIDE_MARGIN = 80;

/** The scroll top that brings a system near the top; null while it is near enough. */
export function followScrollTop(systemTop: number, scrollTop: number): number | null {
  const distance = systemTop - scrollTop;
  return distance >= 0 && distance <= 2 * TOP_MARGIN ? null : Math.max(0, systemTop - TOP_MARGIN);
}

/** The scroll left that gives the cursor room ahead, up to the end of the bar that it plays; null while it has some. */
export function followScrollLeft(x: number, scrollLeft: number, width: number, barEnd = x): number | null {
  if (width <= 0) return null;
  const distance = x - scrollLeft;
  const hasRoom =
    width > 2 * SIDE_MARGIN &&
    distance >= SIDE_MARGIN &&
    distance <= width - SIDE_MARGIN &&
    barEnd <= scrollLeft + width;
  return hasRoom ? null : Math.max(0, x - SIDE_MARGIN);
}

/** Where a marker without a drawn beat of its own stands: on a drawn beat that sounds at the same time. */
function drawnRect(
  view: ScoreGeometry,
  document: EngravedDocument,
  song: SongModel,
  { bar: barIndex, address }: PlaybackMarker,
): Rect | null {
  const ownVoice = address && song.tracks[address.trackIndex]?.bars[barIndex]?.voices[address.voiceIndex];
  const tick = address ? ownVoice && beatStarts(ownVoice)[address.beatIndex] : 0;
  if (tick === undefined) return null;

  for (const [trackIndex, track] of song.tracks.entries()) {
    for (const [voiceIndex, voice] of (track.bars[barIndex]?.voices ?? []).entries()) {
      const starts = beatStarts(voice);
      const beatIndex = starts.findLastIndex((start) => start <= tick);
      const end = starts[beatIndex + 1];
      const place = { trackIndex, barIndex, voiceIndex };
      const rect = end === undefined ? null : view.addressGeometry({ ...place, beatIndex });
      if (!rect || end === undefined) continue;
      const start = starts[beatIndex]!;
      if (tick === start) return rect;
      const fraction = (tick - start) / (end - start);
      const isLast = beatIndex === voice.beats.length - 1;
      const next = view.addressGeometry({
        ...place,
        ...(isLast ? { barIndex: barIndex + 1, beatIndex: 0 } : { beatIndex: beatIndex + 1 }),
      });
      const barEnd = barEndX(systemAt(document.hitIndex, middleOf(rect)), barIndex) ?? rect.x;
      // Within a long rest the next bar begins before the bar line.
      const endX = next?.y === rect.y ? Math.min(next.x, barEnd) : barEnd;
      if (endX <= rect.x) return rect;
      return { ...rect, x: rect.x + fraction * (endX - rect.x) };
    }
  }
  return null;
}

/** Bars of a long rest end with it. */
const barEndX = (system: HitSystem | null, barIndex: number): number | undefined =>
  system?.bars.findLast((bar) => bar.barIndex <= barIndex)?.end;
