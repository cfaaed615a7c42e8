/*
 * Chooses the editor for the notes at the cursor. A grace position takes precedence over the kind
 * of track; otherwise percussion, pitched and string tracks get a section of their own. The
 * sections share the same focus, beat and articulations.
 */
import {
  type BeatModel,
  type CursorPosition,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import { GraceCursorSection } from "./grace-cursor-section.tsx";
import { PercussionNoteSection } from "./percussion-note-section.tsx";
import { PitchedNoteSection } from "./pitched-note-section.tsx";
import { noteOnString } from "./string-note-commands.ts";
import { StringNoteSection } from "./string-note-section.tsx";

interface NoteSectionProps {
  focus: CursorPosition;
  track: TrackModel;
  beat: BeatModel;
  onOpenBendEditor: () => void;
}

/** The notes under the cursor, in the form of their track: strings and frets, drums, or keys. */
export function NoteSection({ track, onOpenBendEditor, ...place }: NoteSectionProps) {
  const { focus, beat } = place;
  // A track without its own articulations falls back to the defaults, so the sections below can
  // look them up by index without checking for a missing list.
  const props = {
    ...place,
    articulations: track.percussionArticulations ?? DEFAULT_PERCUSSION_ARTICULATIONS,
  };
  if (focus.isGrace) return <GraceCursorSection {...props} />;
  switch (trackKind(track)) {
    case "percussion":
      return <PercussionNoteSection {...props} />;
    case "pitched":
      return <PitchedNoteSection {...props} />;
    case "strings":
      return (
        <StringNoteSection
          {...props}
          note={noteOnString(beat, focus.string)}
          onOpenBendEditor={onOpenBendEditor}
        />
      );
  }
}
