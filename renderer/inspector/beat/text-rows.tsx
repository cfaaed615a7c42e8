/*
 * Draws the text fields for chord name, lyrics and free text of a beat. The lyrics field shows the
 * first line alone, and its command puts the new text in front of the remaining lines, so they
 * survive the edit. The `field` names are what a focus request has to match, so renaming one here
 * means renaming it where requests are made.
 */
import { InspectorGroup } from "../../controls/index.ts";
import { setBeatText, setChordName } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { TextRow } from "../rows.tsx";
import { setFirstLyricsLine } from "./beat-commands.ts";
import type { BeatRowsProps } from "./beat-section.tsx";

/** What is written at the beat under the cursor alone. Requests for a row name its `field`. */
export function TextRows({ beat }: BeatRowsProps) {
  const { t } = useT();
  return (
    <>
      <InspectorGroup title={t("inspector.group.text")} />
      <TextRow
        label="inspector.beat.chordName"
        field="chordName"
        placeholder="inspector.beat.chordPlaceholder"
        value={beat.chord?.name}
        command={setChordName}
      />
      <TextRow
        label="inspector.beat.lyrics"
        field="lyrics"
        placeholder="inspector.beat.lyricsPlaceholder"
        value={beat.lyrics?.[0]}
        command={setFirstLyricsLine}
      />
      <TextRow
        label="inspector.beat.text"
        field="text"
        placeholder="inspector.beat.textPlaceholder"
        value={beat.text}
        command={setBeatText}
      />
    </>
  );
}
