import {
  type BeatModel,
  type CursorPosition,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  isStringNote,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import type { Apply } from "../apply.ts";
import { GraceCursorSection } from "./grace-cursor-section.tsx";
import { PercussionNoteSection } from "./percussion-note-section.tsx";
import { PitchedNoteSection } from "./pitched-note-section.tsx";
import { StringNoteSection } from "./string-note-section.tsx";

interface NoteSectionProps {
  focus: CursorPosition;
  track: TrackModel;
  beat: BeatModel;
  onApply: Apply;
  onSelect: (position: CursorPosition) => void;
  onOpenBendEditor: () => void;
}

/** The notes under the cursor, in the form of their track: strings and frets, drums, or keys. */
export function NoteSection({ track, onOpenBendEditor, ...place }: NoteSectionProps) {
  const { focus, beat } = place;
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
          note={beat.notes.filter(isStringNote).find(({ string }) => string === focus.string)}
          onOpenBendEditor={onOpenBendEditor}
        />
      );
  }
}
