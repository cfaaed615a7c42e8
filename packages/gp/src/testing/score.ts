import { parseGpif } from "../gpif/document.ts";
import { type ArchiveImport, type SideEntries, toModel } from "../import/song.ts";

/** The rows of a score's tables as XML, without their own tags: each gets its place in the list as id. */
interface ScoreRows {
  /** Beside its list of tracks. */
  readonly masterTrack?: string;
  readonly score?: string;
  readonly tracks?: readonly string[];
  readonly masterBars?: readonly string[];
  readonly bars?: readonly string[];
  readonly voices?: readonly string[];
  readonly beats?: readonly string[];
  readonly notes?: readonly string[];
  readonly rhythms?: readonly string[];
}

export const property = (name: string, content = "<Enable />"): string =>
  `<Property name="${name}">${content}</Property>`;

export const properties = (...list: readonly string[]): string => `<Properties>${list.join("")}</Properties>`;

export const xProperties = (values: Readonly<Record<string, number>>): string => {
  const list = Object.entries(values).map(
    ([id, value]) => `<XProperty id="${id}"><Int>${value}</Int></XProperty>`,
  );
  return `<XProperties>${list.join("")}</XProperties>`;
};

export const tuning = (...pitches: readonly number[]): string =>
  property("Tuning", `<Pitches>${pitches.join(" ")}</Pitches>`);

/** A note on a string counted from 0, the lowest. */
export const stringNote = (string: number, fret: number, ...more: readonly string[]): string =>
  properties(
    property("String", `<String>${string}</String>`),
    property("Fret", `<Fret>${fret}</Fret>`),
    ...more,
  );

export const GUITAR = `<Name>Guitar</Name>${properties(tuning(40, 45, 50, 55, 59, 64))}`;

const ids = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

/**
 * A score for one guitar that says only what a test is about. What it leaves out follows from the rows that
 * it has: each note makes a beat, all beats a voice, each voice a bar, each bar a master bar.
 */
export function scoreXml(rows: ScoreRows): string {
  const notes = rows.notes ?? [stringNote(5, 0)];
  const beats = rows.beats ?? ids(notes.length).map((id) => `<Notes>${id}</Notes>`);
  const voices = rows.voices ?? [`<Beats>${ids(beats.length).join(" ")}</Beats>`];
  const bars = rows.bars ?? ids(voices.length).map((id) => `<Voices>${id}</Voices>`);
  const masterBars = rows.masterBars ?? ids(bars.length).map(() => "");
  const tracks = rows.tracks ?? [GUITAR];
  const table = (name: string, row: string, list: readonly string[]): string =>
    `<${name}>${list.map((content, id) => `<${row} id="${id}">${content}</${row}>`).join("")}</${name}>`;
  return [
    "<GPIF>",
    `<Score>${rows.score ?? ""}</Score>`,
    `<MasterTrack><Tracks>${ids(tracks.length).join(" ")}</Tracks>${rows.masterTrack ?? ""}</MasterTrack>`,
    table("Tracks", "Track", tracks),
    table(
      "MasterBars",
      "MasterBar",
      masterBars.map((content, id) =>
        content.includes("<Bars>") ? content : `${content}<Bars>${id}</Bars>`,
      ),
    ),
    table("Bars", "Bar", bars),
    table("Voices", "Voice", voices),
    table(
      "Beats",
      "Beat",
      beats.map((content) => (content.includes("<Rhythm") ? content : `${content}<Rhythm ref="0" />`)),
    ),
    table("Notes", "Note", notes),
    table("Rhythms", "Rhythm", rows.rhythms ?? ["<NoteValue>Quarter</NoteValue>"]),
    "</GPIF>",
  ].join("");
}

/** The song of that XML. */
export const importXml = (xml: string, sideEntries?: Partial<SideEntries>): ArchiveImport =>
  toModel(parseGpif(new TextEncoder().encode(xml)), sideEntries);

/** The song of such a score. */
export const importScore = (rows: ScoreRows, sideEntries?: Partial<SideEntries>): ArchiveImport =>
  importXml(scoreXml(rows), sideEntries);

/** The codes of an import's warnings with their counts. */
export const warningCounts = ({ warnings }: ArchiveImport): Readonly<Record<string, number>> =>
  Object.fromEntries(warnings.map(({ code, count }) => [code, count]));
