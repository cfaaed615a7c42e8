import type { StemDirection } from "@quavrelle/model";

/** A note that links can start or end at. */
export interface LinkAnchor {
  readonly beat: number;
  /** 0 for notes without one. */
  readonly fret: number;
  /** Undefined for a note of the beat itself. */
  readonly graceIndex: number | undefined;
}

export type LinkKind = "tie" | "hammerPull" | "slide";

/** Which way an arc bulges from its notes. "over" stands above the whole tablature. */
export type ArcSide = StemDirection | "over";

/**
 * A link from a note to the next on the same string. In every record here `string` is `noteLineOf` the note,
 * so that ties also work for notes without strings.
 */
export interface BarLink {
  readonly kind: LinkKind;
  /** "shift" or "legato" for slides, else empty. */
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  /** Undefined when it lies in the bar before. */
  readonly from: LinkAnchor | undefined;
  /** Undefined when it lies in the bar after. */
  readonly to: LinkAnchor | undefined;
  /** Where its arc goes among several voices or frets; undefined where it keeps away from the stem. */
  readonly side: ArcSide | undefined;
}

export type SlideMarkKind = "slideIn" | "slideOut";

/** A slide into or out of a single note. */
export interface BarSlideMark {
  readonly kind: SlideMarkKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  readonly beat: number;
}

export interface BarConnections {
  readonly links: readonly BarLink[];
  readonly marks: readonly BarSlideMark[];
  /** The first and last note of each string of each voice, by `anchorKey`. */
  readonly firstNotes: ReadonlyMap<string, LinkAnchor>;
  readonly lastNotes: ReadonlyMap<string, LinkAnchor>;
}

export interface LinkEnd extends LinkAnchor {
  readonly bar: number;
}

/** A link as one system draws it. An end outside the system is undefined. */
export interface SystemLink {
  readonly kind: LinkKind;
  readonly variant: string;
  readonly voiceIndex: number;
  readonly string: number;
  readonly from: LinkEnd | undefined;
  readonly to: LinkEnd | undefined;
  /** The target fret is at least the source fret. */
  readonly ascending: boolean;
  readonly side: ArcSide | undefined;
}

export interface SystemMark extends BarSlideMark {
  readonly bar: number;
}
