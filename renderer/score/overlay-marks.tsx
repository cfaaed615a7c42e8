/*
 * Turns ready-made geometry into positioned elements over the score: bar fill, system breaks,
 * selected ranges and the two cursors. It computes no places itself except the anchor of the typed
 * fret, which comes from the edit cursor; without that cursor, neither its string band nor the
 * fret is shown.
 */
import { fretBufferAnchor, type OverlayRect, type TabsOverlayGeometry } from "@quavrelle/view";
import { type CSSProperties, Fragment, type Ref } from "react";

interface OverlayMarksProps {
  readonly marks: TabsOverlayGeometry;
  readonly isPlaying: boolean;
  /**
   * Null shows no badge, while an empty string would still show an empty one.
   */
  readonly fretBuffer: string | null;
  /** The playback cursor, which moves by itself. */
  readonly playbackCursor: Ref<HTMLDivElement>;
}

/**
 * React writes these plain numbers as pixels.
 */
const placed = ({ x, y, w, h }: OverlayRect): CSSProperties => ({ left: x, top: y, width: w, height: h });

/** Everything that the editor lays over the score, in document pixels. */
export function OverlayMarks({ marks, isPlaying, fretBuffer, playbackCursor }: OverlayMarksProps) {
  // The playback cursor's element is rendered whether or not music plays, and gets no style here,
  // so a new render leaves alone what is set on it through the ref. The marks have no identity of
  // their own, hence the keys by index.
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
        />
      ))}
      {range.map((rect, index) => (
        <div key={index} className="edit-selection" style={placed(rect)} />
      ))}
      <div ref={playbackCursor} className="playback-cursor" />
      {cursor && <div className="edit-cursor" style={placed(cursor.beatRect)} />}
      {cursor?.stringBand && <div className="edit-cursor-string" style={placed(cursor.stringBand)} />}
      {cursor && fretBuffer !== null && (
        <div className="fret-buffer" style={fretBufferStyle(fretBufferAnchor(cursor))}>
          {fretBuffer}
        </div>
      )}
    </div>
  );
}

/** The style sheet centres the badge on this point. */
const fretBufferStyle = ({ x, y }: { x: number; y: number }): CSSProperties => ({ left: x, top: y });
