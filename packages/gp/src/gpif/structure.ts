import { MAX_VOICES, type WarningCollector } from "@quavrelle/model";
import { addWarning, type ImportWarningCode } from "../warnings.ts";
import { attributeValue, childElement, listedElements } from "../xml/edit.ts";
import type { XmlElement, XmlNode } from "../xml/parse.ts";
import { type GpifDocument, GpifFormatError, type GpifTable } from "./document.ts";
import { childText, parseIntSafe, splitSafe } from "./values.ts";

/** A score with its references followed: tracks, their staves, and on each one bar for every master bar. */
export interface ResolvedStructure {
  /** In the order of the score. */
  readonly tracks: readonly ResolvedTrack[];
  readonly masterBars: readonly XmlElement[];
  /** For each master bar which bar of the first track's first staff it gave, or null when it gave none. */
  readonly firstStaffOrdinalByMasterBar: readonly (number | null)[];
}

export interface ResolvedTrack {
  readonly id: number;
  readonly element: XmlElement;
  /** At least one. */
  readonly staves: readonly ResolvedStaff[];
}

export interface ResolvedStaff {
  /** Null where the track doesn't describe the staff. */
  readonly element: XmlElement | null;
  /** In the order in which the master bars gave them, filled up at the end. */
  readonly bars: readonly ResolvedBar[];
}

interface ResolvedBar {
  /** Null for a bar made up to fill a gap. */
  readonly element: XmlElement | null;
  /** One to four. */
  readonly voices: readonly ResolvedVoice[];
  /** The file has more voices here than a bar can hold. */
  readonly hasMoreVoices: boolean;
  /** Made up to fill a gap. */
  readonly synthesized: boolean;
}

interface ResolvedVoice {
  readonly beats: readonly ResolvedBeat[];
}

export interface ResolvedBeat {
  readonly element: XmlElement;
  readonly rhythm: XmlElement | null;
  readonly notes: readonly XmlElement[];
}

/**
 * Follows the references of a score. One that leads nowhere is a warning, and what it named is left out.
 * Fails with a `GpifFormatError` when they lead to more than a song can hold.
 */
export function resolveStructure(document: GpifDocument, warnings: WarningCollector): ResolvedStructure {
  return new Resolver(document, warnings).structure();
}

const EMPTY_VOICE: ResolvedVoice = { beats: [] };
const SYNTHESIZED_BAR: ResolvedBar = {
  element: null,
  voices: [EMPTY_VOICE],
  hasMoreVoices: false,
  synthesized: true,
};

/** A staff whose bars are still being collected. */
interface OpenStaff {
  readonly element: XmlElement | null;
  readonly bars: ResolvedBar[];
}

class Resolver {
  readonly #document: GpifDocument;
  readonly #warnings: WarningCollector;
  readonly #reach = new Reach();

  constructor(document: GpifDocument, warnings: WarningCollector) {
    this.#document = document;
    this.#warnings = warnings;
  }

  structure(): ResolvedStructure {
    const { masterBars, masterTrack } = this.#document;
    this.#reach.verifyCount("bars", masterBars.length);
    let staffCount = 0;
    const tracks = splitSafe(masterTrack && childText(masterTrack, "Tracks")).flatMap((id) => {
      const element = this.#lookup(this.#document.tracks, id, "track-ref-unresolved");
      if (!element) return [];
      const staves = resolveStaffElements(element).map((staff): OpenStaff => ({ element: staff, bars: [] }));
      staffCount += staves.length;
      this.#reach.verifyCount("staves", staffCount);
      // All that the track says is read for each of its staves.
      for (const _ of staves) this.#reach.follow(element);
      this.#reach.verifyCount("bars on all staves", staffCount * masterBars.length);
      return [{ id: Number.parseInt(id, 10), element, staves }];
    });

    const firstStaff = tracks[0]?.staves[0];
    const firstStaffOrdinalByMasterBar = masterBars.map((masterBar) => {
      const ordinal = firstStaff?.bars.length ?? 0;
      this.#distributeBars(masterBar, tracks);
      return firstStaff && firstStaff.bars.length > ordinal ? ordinal : null;
    });
    const barCount = Math.max(masterBars.length, 1);
    for (const { bars } of tracks.flatMap(({ staves }) => staves)) {
      while (bars.length < barCount) bars.push(SYNTHESIZED_BAR);
    }
    return { tracks, masterBars, firstStaffOrdinalByMasterBar };
  }

  /** A master bar lists its bars staff by staff; "-1" stands for a whole track. */
  #distributeBars(masterBar: XmlElement, tracks: readonly { readonly staves: readonly OpenStaff[] }[]): void {
    let trackIndex = 0;
    let staffIndex = 0;
    for (const id of splitSafe(childText(masterBar, "Bars"))) {
      const staves = tracks[trackIndex]?.staves;
      if (!staves) return;
      if (id !== "-1") {
        const bar = this.#lookup(this.#document.bars, id, "bar-ref-unresolved");
        if (bar) staves[staffIndex]?.bars.push(this.#bar(bar));
        staffIndex += 1;
      }
      if (id === "-1" || staffIndex === staves.length) {
        trackIndex += 1;
        staffIndex = 0;
      }
    }
  }

  #bar(element: XmlElement): ResolvedBar {
    const ids = splitSafe(childText(element, "Voices"));
    if (ids.length === 0) addWarning(this.#warnings, "bar-voices-missing");
    const voices = ids.slice(0, MAX_VOICES).map((id) => {
      if (id === "-1") return EMPTY_VOICE;
      const voice = this.#lookup(this.#document.voices, id, "voice-ref-unresolved");
      return voice ? this.#voice(voice) : EMPTY_VOICE;
    });
    return {
      element,
      voices: voices.length > 0 ? voices : [EMPTY_VOICE],
      hasMoreVoices: ids.length > MAX_VOICES,
      synthesized: false,
    };
  }

  #voice(element: XmlElement): ResolvedVoice {
    const beats = this.#rows(element, "Beats", this.#document.beats, "beat-ref-unresolved");
    this.#reach.verifyCount("beats in a bar", beats.length);
    return { beats: beats.map((beat) => this.#beat(beat)) };
  }

  #beat(element: XmlElement): ResolvedBeat {
    const reference = childElement(element, "Rhythm");
    const id = reference && attributeValue(reference, "ref");
    if (id === null) addWarning(this.#warnings, "rhythm-ref-unresolved", { id: "—" });
    return {
      element,
      rhythm: id === null ? null : this.#lookup(this.#document.rhythms, id, "rhythm-ref-unresolved"),
      notes: this.#rows(element, "Notes", this.#document.notes, "note-ref-unresolved"),
    };
  }

  /** The rows that a list in the element names. "-1" in it means nothing. */
  #rows(element: XmlElement, list: string, table: GpifTable, code: ImportWarningCode): readonly XmlElement[] {
    return splitSafe(childText(element, list))
      .filter((id) => id !== "-1")
      .flatMap((id) => this.#lookup(table, id, code) ?? []);
  }

  #lookup(table: GpifTable, id: string, code: ImportWarningCode): XmlElement | null {
    const row = table.get(parseIntSafe(id, Number.NaN));
    if (row) this.#reach.follow(row);
    else addWarning(this.#warnings, code, { id });
    return row ?? null;
  }
}

/** The staves of a track, null for one that it doesn't describe. */
function resolveStaffElements(track: XmlElement): readonly (XmlElement | null)[] {
  const described = listedElements(track, "Staves", "Staff");
  const count = Math.max(described.length, isGrandStaff(track) ? 2 : 1);
  return Array.from({ length: count }, (_, index) => described[index] ?? null);
}

/** Whether the instrument is written on two staves. */
function isGrandStaff(track: XmlElement): boolean {
  const instrument = childElement(track, "Instrument");
  return /(-gs|GrandStaff)$/.test((instrument && attributeValue(instrument, "ref")) ?? "");
}

/** What following one reference costs beside reading the row, in characters. */
const STEP_COST = 100;

/** What an element costs beside its text. */
const ELEMENT_COST = 20;

/** Three times a song of 30 tracks and 400 bars in eighths, and a few seconds of reading. */
const MAX_COST = 500_000_000;

/**
 * Far more than any song has side by side. Laying them out, finding the notes that belong together, or making the sound of
 * each instrument takes longer.
 */
const LIMITS = {
  staves: 200,
  bars: 50_000,
  "bars on all staves": 200_000,
  "beats in a bar": 2000,
} as const;

/**
 * Counts what following the references of a score amounts to, and ends it when that is too much. Rows may
 * be named any number of times, by rows that are themselves: a file of a few kilobytes can spell billions
 * of notes.
 */
class Reach {
  #cost = 0;
  readonly #sizes = new Map<XmlElement, number>();

  /** A reference was followed to this row. */
  follow(row: XmlElement): void {
    let size = this.#sizes.get(row);
    if (size === undefined) {
      size = sizeOf(row);
      this.#sizes.set(row, size);
    }
    this.#spend(STEP_COST + size);
  }

  /** So many of them stand side by side. */
  verifyCount(what: keyof typeof LIMITS, count: number): void {
    if (count > LIMITS[what]) throw new GpifFormatError(`the file has more than ${LIMITS[what]} ${what}`);
  }

  #spend(cost: number): void {
    this.#cost += cost;
    if (this.#cost > MAX_COST) throw new GpifFormatError("the file spells more notes than a song can hold");
  }
}

/** What it takes to read the node, in characters. */
function sizeOf(node: XmlNode): number {
  if (node.kind !== "element") return "text" in node ? node.text.length : node.raw.length;
  let size = ELEMENT_COST + node.name.length;
  for (const { name, rawValue } of node.attributes) size += name.length + rawValue.length;
  for (const child of node.children) size += sizeOf(child);
  return size;
}
