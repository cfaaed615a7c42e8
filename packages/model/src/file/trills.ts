import { mapBeats, mapList } from "../edit/map-records.ts";
import { stringTuningOf } from "../pitch/sounding.ts";
import type { NoteModel } from "../records/note.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";

/** A trill reaches no further than this from its note. */
const MAX_TRILL_FRETS = 12;

const isTrillFret = (fret: number, noteFret: number): boolean =>
  fret >= 0 && Math.abs(fret - noteFret) <= MAX_TRILL_FRETS;

/**
 * Older files stored the pitch that a trill leads to in the place of its fret. Turns those into frets and
 * counts them; everything else stays the very same.
 */
export function normalizeTrillUnits(song: SongModel): { song: SongModel; converted: number } {
  let converted = 0;
  const normalizeNote = (note: NoteModel, track: TrackModel): NoteModel => {
    // A stored trill may lack its fret.
    const stored: number | null | undefined = note.trill?.fret;
    if (note.string === undefined || typeof stored !== "number" || isTrillFret(stored, note.fret))
      return note;
    const fret = stored - (stringTuningOf(track, note.string) ?? 0);
    if (!isTrillFret(fret, note.fret)) return note;
    converted += 1;
    return { ...note, trill: { ...note.trill!, fret } };
  };

  const normalized = mapList(song, "tracks", (track) =>
    track.tuning?.length
      ? mapList(track, "bars", (bar) =>
          mapBeats(bar, (beat) => mapList(beat, "notes", (note) => normalizeNote(note, track))),
        )
      : track,
  );
  return { song: normalized, converted };
}
