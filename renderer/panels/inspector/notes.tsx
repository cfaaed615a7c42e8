/*
 * Shows the notes at the cursor and makes the edits that belong to them. The cursor and the kind
 * of track decide the form: a grace note, strings, drums or keys. Lists of drums and keys name a
 * note by its row when they change or remove it, whereas the string form has one note, and its
 * commands look that note up again when they run. Adding is separate from both, as the new note
 * also takes the length chosen for input.
 */
import {
  type BeatModel,
  type CursorPosition,
  compact,
  DEFAULT_PERCUSSION_ARTICULATIONS,
  type EditCommand,
  FINGERS,
  type Finger,
  type Fingering,
  getBeat,
  isPercussionNote,
  isPitchedNote,
  isStringNote,
  MAX_FRET,
  midiNumberOf,
  type PercussionArticulation,
  type StringNoteModel,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import { useState } from "react";
import { runAction } from "../../actions/index.ts";
import {
  AddPopover,
  AddPopoverSubmit,
  InspectorList,
  InspectorRow,
  Select,
  type SelectOption,
  ValueButton,
} from "../../controls/index.ts";
import {
  addPercussionNote,
  addPitchedNote,
  changeTrill,
  deleteNoteAt,
  inInputLength,
  scoreStore,
  setFingering,
  setFret,
  setNoteArticulation,
  setNotePitch,
} from "../../editing/index.ts";
import { useHasFlats } from "../../score/index.ts";
import { useT } from "../../state/index.ts";
import { GraceCursorSection, GraceList } from "./grace-notes.tsx";
import { articulationLabel, FretRow, PitchFields, pitchLabel } from "./note-fields.tsx";
import {
  AddMenu,
  NumberRow,
  noteSummary,
  RemovableItem,
  SelectRow,
  SongSection,
  type Translate,
} from "./rows.tsx";

interface NoteSectionProps {
  focus: CursorPosition;
  track: TrackModel;
  beat: BeatModel;
}

/** The notes under the cursor, in the form of their track: strings and frets, drums, or keys. */
export function NoteSection({ track, ...place }: NoteSectionProps) {
  // The track itself goes no further; the sections get the focus, the beat and the list of drums
  // made from it.
  const { focus, beat } = place;
  const props = {
    ...place,
    articulations: track.percussionArticulations ?? DEFAULT_PERCUSSION_ARTICULATIONS,
  };
  // Comes before the kind of track, since a cursor on a grace note gets the grace section on all
  // of them.
  if (focus.isGrace) return <GraceCursorSection {...props} />;
  switch (trackKind(track)) {
    case "percussion":
      return <PercussionNoteSection {...props} />;
    case "pitched":
      return <PitchedNoteSection {...props} />;
    case "strings":
      // The search can find nothing, and the section is drawn all the same.
      return <StringNoteSection {...props} note={noteOnString(beat, focus.string)} />;
  }
}

interface StringNoteSectionProps {
  focus: CursorPosition;
  beat: BeatModel;
  /** The beat's note on the cursor's string. */
  note: StringNoteModel | undefined;
  /**
   * Not used by the string rows, only handed on to the list of grace notes.
   */
  articulations: readonly PercussionArticulation[];
}

/** Without a note its rows rest in their places, so that nothing below them moves while the cursor does. */
function StringNoteSection({ focus, beat, note, ...grace }: StringNoteSectionProps) {
  // What is left in "grace" is the articulations, which go to the list below the rows.
  const { t } = useT();
  return (
    <SongSection title={t("inspector.note.title")}>
      <NoteRows string={focus.string} note={note} />
      <GraceList focus={focus} beat={beat} canAdd {...grace} />
    </SongSection>
  );
}

interface NoteRowsProps {
  string: number;
  note: StringNoteModel | undefined;
}

function NoteRows({ string, note }: NoteRowsProps) {
  const { t } = useT();
  // Without a note both are undefined, which the rows show as empty. A trill row appears only for
  // a note that has a trill.
  const { trill, fingering } = note ?? {};
  const disabled = note === undefined;
  // Says only whether there is a bend, not what it looks like; the button beside it starts the
  // action that edits it.
  const bend = t(note?.bend ? "inspector.note.bendSet" : "common.none");
  return (
    <>
      <FretRow string={string} fret={note?.fret} name="inspector.note.fret" command={setFret} />
      {trill && (
        <NumberRow
          label="inspector.note.trillFret"
          width={64}
          min={0}
          max={MAX_FRET}
          value={trill.fret}
          command={setTrillFret}
        />
      )}
      <InspectorRow label={t("music.technique.bend")}>
        <ValueButton
          value={bend}
          isEmpty={!note?.bend}
          ariaLabel={t("inspector.note.bendA11y", { value: bend })}
          disabled={disabled}
          onClick={() => runAction("note.bend")}
        />
      </InspectorRow>
      <SelectRow
        label="inspector.note.fingerLeft"
        name="inspector.note.fingerLeftA11y"
        options={fingerOptions}
        value={fingering?.left}
        disabled={disabled}
        command={setLeftFinger}
      />
      <SelectRow
        label="inspector.note.fingerRight"
        name="inspector.note.fingerRightA11y"
        options={fingerOptions}
        value={fingering?.right}
        disabled={disabled}
        command={setRightFinger}
      />
    </>
  );
}

/**
 * Null is the entry for no finger. It has to be a real option, so that a finger once set can be
 * taken away again.
 */
const fingerOptions = (t: Translate): readonly SelectOption<Finger | null>[] => [
  { value: null, label: t("common.none") },
  ...FINGERS.map((value) => ({ value, label: t(`inspector.finger.${value}`) })),
];

interface NoteListProps {
  focus: CursorPosition;
  beat: BeatModel;
  articulations: readonly PercussionArticulation[];
}

/** The drums that are hit together. No beat has one twice. */
function PercussionNoteSection(props: NoteListProps) {
  const { t } = useT();
  const { focus, beat, articulations } = props;
  // The row in this list is passed to the edits as the place of the note, which is right as long
  // as the beat of a drum track holds drum notes only.
  const notes = beat.notes.filter(isPercussionNote);
  // Drums are compared by their place in the articulation list, the same number that the note
  // stores.
  const isUsed = (index: number) => notes.some((note) => note.articulation === index);
  // In the select of a row, used drums are disabled except the row's own, which must stay valid as
  // its value. A note whose articulation isn't in the list is named like the first one, so the
  // list must have at least one entry.
  return (
    <SongSection title={t("inspector.perc.title")}>
      <InspectorList
        label={t("inspector.noteList")}
        summary={noteSummary(t, notes)}
        headAction={
          <AddMenu
            label={t("inspector.perc.addA11y")}
            items={articulations.map((articulation, index) => ({
              key: String(index),
              label: articulationLabel(articulation, t),
              disabled: isUsed(index),
              // The place comes from inInputLength and not from the focus of this render. On a
              // whole rest with eighths chosen for input, the result is an eighth with the drum.
              onSelect: () => scoreStore.apply(inInputLength((place) => addPercussionNote(place, index))),
            }))}
          />
        }
      >
        {notes.map((note, row) => (
          <RemovableItem
            key={row}
            label={t("inspector.list.remove", {
              name: articulationLabel((articulations[note.articulation] ?? articulations[0])!, t),
            })}
            remove={deleteNoteAt(focus, row)}
          >
            <Select
              ariaLabel={t("inspector.perc.articulationA11y", { number: row + 1 })}
              value={note.articulation}
              options={articulations.map((articulation, index) => ({
                value: index,
                label: articulationLabel(articulation, t),
                disabled: isUsed(index) && index !== note.articulation,
              }))}
              onChange={(index) => scoreStore.apply(setNoteArticulation(focus, row, index))}
            />
          </RemovableItem>
        ))}
      </InspectorList>
      <GraceList {...props} />
    </SongSection>
  );
}

/** The keys that are pressed together. No beat has one twice. */
function PitchedNoteSection(props: NoteListProps) {
  const { t } = useT();
  const { focus, beat } = props;
  // Affects names only: tone 8 is G♯ or A♭ here, but the same note in the song.
  const hasFlats = useHasFlats();
  // As with the drums, the row serves as the place of the note in the beat, so nothing but pitched
  // notes may stand there.
  const notes = beat.notes.filter(isPitchedNote);
  return (
    <SongSection title={t("inspector.pitched.title")}>
      <InspectorList
        label={t("inspector.noteList")}
        summary={noteSummary(t, notes)}
        headAction={
          <AddPopover label={t("inspector.pitched.add")}>
            {(close) => (
              <PitchedNoteAdder
                taken={new Set(notes.map(midiNumberOf))}
                onAdd={(octave, tone) => {
                  // The note is added first, then the popover closes.
                  scoreStore.apply(inInputLength((place) => addPitchedNote(place, octave, tone)));
                  close();
                }}
              />
            )}
          </AddPopover>
        }
      >
        {notes.map(({ octave, tone }, row) => (
          <RemovableItem
            key={row}
            label={t("inspector.list.remove", { name: pitchLabel(octave, tone, hasFlats) })}
            remove={deleteNoteAt(focus, row)}
          >
            <PitchFields
              octave={octave}
              tone={tone}
              octaveLabel={t("inspector.pitched.octaveA11y", { number: row + 1 })}
              toneLabel={t("inspector.pitched.toneA11y", { number: row + 1 })}
              compact
              onCommit={(...pitch) => scoreStore.apply(setNotePitch(focus, row, ...pitch))}
            />
          </RemovableItem>
        ))}
      </InspectorList>
      <GraceList {...props} />
    </SongSection>
  );
}

interface PitchedNoteAdderProps {
  /** The MIDI numbers of the beat's notes, which it can't have twice. */
  taken: ReadonlySet<number>;
  /**
   * Gets the octave as the model counts it, in which middle C is 5 and not the 4 of its name.
   */
  onAdd: (octave: number, tone: number) => void;
}

/** Begins at middle C, or at the next key above that is free. */
function PitchedNoteAdder({ taken, onAdd }: PitchedNoteAdderProps) {
  const { t } = useT();
  // Worked out once, when the popover's content is mounted. Notes that come later don't move a key
  // that somebody is just choosing.
  const [pitch, setPitch] = useState<[octave: number, tone: number]>(() => {
    let free = MIDDLE_C;
    // With 60 and 61 taken this stops at 62, which becomes octave 5, tone 2. It goes up only, so
    // free keys below middle C aren't offered.
    while (taken.has(free)) free += 1;
    return [Math.floor(free / 12), free % 12];
  });
  // Still a choice and not part of the song; changing the fields only sets this state, and the
  // submit button hands it on.
  const [octave, tone] = pitch;
  // Somebody can still choose a taken key in the fields, so the button compares MIDI numbers again
  // and is disabled for a duplicate.
  return (
    <>
      <InspectorRow label={t("inspector.grace.pitch")}>
        <PitchFields
          octave={octave}
          tone={tone}
          octaveLabel={t("inspector.pitched.addOctaveA11y")}
          toneLabel={t("inspector.pitched.addToneA11y")}
          onCommit={(...next) => setPitch(next)}
        />
      </InspectorRow>
      <AddPopoverSubmit
        disabled={taken.has(midiNumberOf({ octave, tone }))}
        onClick={() => onAdd(...pitch)}
      />
    </>
  );
}

/**
 * A MIDI number, 5 * 12 + 0, thus octave 5 and tone 0 in the model.
 */
const MIDDLE_C = 60;

/*
 * Edits of one part of a value. The rest is that of the note under the cursor.
 */

const noteOnString = (beat: BeatModel | undefined, string: number): StringNoteModel | undefined =>
  beat?.notes.filter(isStringNote).find((note) => note.string === string);

/**
 * Makes a command out of a change to the note under the cursor. The note is looked up when the
 * command is applied, not when the row was drawn, so the change builds on its latest values.
 */
const withNote =
  (change: (note: StringNoteModel) => EditCommand | undefined): EditCommand =>
  (state) => {
    const { focus } = state.selection;
    const note = noteOnString(getBeat(state.model, focus), focus.string);
    // Null when there is no note on the cursor's string, or when the change has no command to
    // give.
    return (note && change(note)?.(state)) ?? null;
  };

/**
 * The other hand is copied from the note, so that setting the left finger keeps the right one. The
 * null of the "none" option becomes undefined here, as a fingering has no null.
 */
const setFinger = (hand: keyof Fingering) => (finger: Finger | null) =>
  withNote(({ fingering }) =>
    setFingering(compact<Fingering>({ ...fingering, [hand]: finger ?? undefined })),
  );

/**
 * Made once for each hand, so the rows get the same function at every render.
 */
const setLeftFinger = setFinger("left");
const setRightFinger = setFinger("right");

/**
 * Passes the fret alone. Its row is drawn only while the note has a trill, so there is one to
 * change.
 */
const setTrillFret = (fret: number): EditCommand => changeTrill({ fret });
