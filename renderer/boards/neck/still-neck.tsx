/*
 * Shows a neck at rest by feeding the full neck drawing with fixed, silent values, and can lay a
 * drawing of the caller's over it. The sounding props come from the initial state of the sounding
 * store, read once per drawing without subscribing, so playback elsewhere does not reach this
 * neck. A flash is the one thing that lights up on it.
 */
import type { TunedStrings } from "@quavrelle/model";
import type { ReactNode } from "react";
import type { FretSpacingMode } from "../../contracts/index.ts";
import { fretboardSoundingStore } from "../sounding-stores.ts";
import { useSize } from "../use-size.ts";
import { FretboardSvg, type FretboardSvgProps } from "./fretboard-svg.tsx";
import { type FretboardGeometry, type FretPosition, fretboardGeometry } from "./geometry.ts";

interface StillNeckProps {
  readonly pitchSource: TunedStrings;
  readonly visibleFrets: number;
  readonly totalFrets: number;
  readonly spacingMode?: FretSpacingMode;
  readonly flash?: FretboardSvgProps["flash"];
  /** Draws over the neck, in its own coordinates. */
  readonly children?: (geometry: FretboardGeometry) => ReactNode;
}

/**
 * Kept outside the component so that each drawing passes the same array and the same function.
 */
const NO_PLACES: readonly FretPosition[] = [];
const ignore = () => {};

/** A neck only to look at: it shows no notes and takes no clicks. It fills the element that it stands in. */
export function StillNeck({
  pitchSource,
  visibleFrets,
  totalFrets,
  spacingMode = "equal",
  flash = null,
  children,
}: StillNeckProps) {
  const { ref, size } = useSize<HTMLDivElement>();
  // A source without a tuning counts as 0 strings, and then only the empty div is drawn. The div
  // itself must always be there, since it carries the ref that the size is measured through.
  const stringCount = pitchSource.tuning?.length ?? 0;
  return (
    <div className="still-neck" ref={ref}>
      {size.width > 0 && stringCount > 0 && (
        <>
          <FretboardSvg
            {...fretboardSoundingStore.getInitialState()}
            dims={size}
            pitchSource={pitchSource}
            stringCount={stringCount}
            visibleFrets={visibleFrets}
            totalFrets={totalFrets}
            spacingMode={spacingMode}
            focusString={flash?.string ?? 0}
            editNotes={NO_PLACES}
            barGhostNotes={NO_PLACES}
            hover={null}
            interactive={false}
            isPlaying={false}
            stringVibration={false}
            sequencePort={null}
            onCellClick={ignore}
            onHover={ignore}
            flash={flash}
          />
          {children && (
            <svg viewBox={`0 0 ${size.width} ${size.height}`} aria-hidden="true">
              {children(fretboardGeometry(size, stringCount, visibleFrets, totalFrets, spacingMode))}
            </svg>
          )}
        </>
      )}
    </div>
  );
}
