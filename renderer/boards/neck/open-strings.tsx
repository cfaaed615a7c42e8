/*
 * Draws one mark per string in the strip left of the fingerboard, outside the scrolling layer, so
 * it stays put when the neck scrolls. Each string gets a single mark, chosen by precedence: a
 * sounding open note, then a written one, then a ghost one, then the hovered or plain name.
 */
import type { FretboardSvgProps } from "./fretboard-svg.tsx";
import { type FretboardGeometry, type FretPosition, openMarkRadius, stringsOf, stringY } from "./geometry.ts";
import { Mark, type MarkKind, SoundingMarker } from "./marks.tsx";
import { openStringLabel } from "./names.ts";

type OpenStringsProps = { readonly geometry: FretboardGeometry } & Pick<
  FretboardSvgProps,
  "pitchSource" | "soundingNotes" | "editNotes" | "barGhostNotes" | "focusString" | "hover" | "interactive"
>;

/** The column left of the fingerboard: what each open string does now, or its name. */
export function OpenStrings(props: OpenStringsProps) {
  const { geometry, pitchSource, soundingNotes, editNotes, barGhostNotes, focusString, hover } = props;
  return stringsOf(geometry).map((string) => {
    const isHere = (note: FretPosition) => note.string === string && note.fret === 0;
    const place = {
      x: geometry.nameStripCenterX,
      y: stringY(geometry, string),
      radius: openMarkRadius(geometry),
      label: openStringLabel(pitchSource, string),
    };
    // The label stays that of the open string whichever mark wins. Only fret 0 counts, so a string
    // fretted elsewhere still shows its plain name here.
    const sounding = soundingNotes.find(isHere);
    if (sounding) return <SoundingMarker key={string} note={sounding} {...place} />;
    const kindOf = (): MarkKind => {
      if (editNotes.some(isHere)) return string === focusString ? "focus" : "edit";
      if (barGhostNotes.some(isHere)) return "ghost";
      return props.interactive && hover && isHere(hover) ? "open is-hovered" : "open";
    };
    return <Mark key={string} kind={kindOf()} {...place} />;
  });
}
