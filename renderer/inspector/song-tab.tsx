/*
 * Edits the values of the whole song: its texts, the starting tempo and the display of chord
 * diagrams. Each row shows a value from the model and turns a new one into a command, which the
 * row itself applies to the score store. The commands and the tempo mark are made once at module
 * level, so the memoized rows see the same references on each render and can skip drawing.
 */
import type { EditCommand, SongModel } from "@quavrelle/model";
import { CollapsibleGroup } from "../controls/index.ts";
import { setChordDiagramDisplay, setInitialTempo, setSongInfo } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { QuarterEquals } from "./quarter-equals.tsx";
import { CheckRow, NumberRow, TextRow } from "./rows.tsx";

const TEXTS = (["title", "artist", "album", "instructions", "tab"] as const).map((field) => ({
  field,
  label: `inspector.song.${field}` as const,
  // The computed key names a single field, so the row for title passes an object with title alone.
  command: (text: string): EditCommand => setSongInfo({ [field]: text }),
}));
const tempoMark = <QuarterEquals />;
/**
 * Each of these two passes only its own flag. An unset chordDiagramsOnTop shows as checked, an
 * unset chordDiagramsInScore as unchecked.
 */
const showChordsOnTop = (chordDiagramsOnTop: boolean) => setChordDiagramDisplay({ chordDiagramsOnTop });
const showChordsInScore = (chordDiagramsInScore: boolean) => setChordDiagramDisplay({ chordDiagramsInScore });

/** What belongs to the song as a whole. */
export function SongTab({ model }: { model: SongModel }) {
  const { t } = useT();
  return (
    <>
      <CollapsibleGroup title={t("inspector.song.info")}>
        {TEXTS.map(({ field, label, command }) => (
          <TextRow key={field} label={label} value={model[field]} command={command} />
        ))}
        <NumberRow
          label="inspector.song.tempo"
          name="inspector.song.tempoA11y"
          width={80}
          prefix={tempoMark}
          scrub
          min={10}
          max={400}
          value={model.tempoBpm}
          command={setInitialTempo}
        />
      </CollapsibleGroup>
      <CollapsibleGroup title={t("inspector.song.chordDiagrams")}>
        <CheckRow
          label="inspector.song.chordsOnTop"
          hint="inspector.song.chordsOnTopLabel"
          checked={model.chordDiagramsOnTop ?? true}
          command={showChordsOnTop}
        />
        <CheckRow
          label="inspector.song.chordsInScore"
          hint="inspector.song.chordsInScoreLabel"
          checked={model.chordDiagramsInScore ?? false}
          command={showChordsInScore}
        />
      </CollapsibleGroup>
    </>
  );
}
