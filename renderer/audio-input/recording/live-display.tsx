/*
 * Shows a running take: its phase, the bar and beat, a row of beat cells, and the last note heard.
 * Everything is derived from the request and the latest readout on each render, with no state kept
 * here. A null position means that the take is still being prepared. A hidden status line gives
 * screen readers a shorter account than the visible one.
 */
import { midiNoteName } from "@quavrelle/model";
import { useT } from "../../i18n/index.ts";
import type { RecordingPosition } from "./clicks.ts";
import type { RecordingReadout } from "./run-take.ts";
import type { RecordRequest } from "./use-recording.ts";

/** Put around the numbers of a text, so that they can be shown larger wherever a language has them. */
const [OPEN, CLOSE] = ["\uE000", "\uE001"];

interface LiveDisplayProps {
  readonly request: RecordRequest;
  readonly readout: RecordingReadout;
}

/** A running take: the beat, and what was heard last. */
export function LiveDisplay({ request, readout }: LiveDisplayProps) {
  const { t } = useT();
  const { position, noteCount, lastMidi } = readout;
  // Bars count from 0 in the cursor and from 1 in a position, hence the 1 added before the two are
  // compared in `spoken`.
  const startBar = request.cursor.barIndex + 1;
  // Half a second per quarter gives 120.
  const tempo = t("dialog.record.tempoValue", { bpm: Math.round(60 / request.secondsPerQuarter) });
  return (
    <div className="record-live" data-phase={position?.kind ?? "preparing"}>
      <header>
        <span className="record-state">
          <i className="lamp" />
          {t(stateKey(position))}
        </span>
        {position && (
          <span className="num">
            {position.kind === "countIn"
              ? t("dialog.record.countInFrom", { bar: startBar })
              : `${tempo} · ${t(`music.duration.${request.grid}`)}`}
          </span>
        )}
      </header>
      <p className="record-place num">
        {!position && t("dialog.record.preparing")}
        {position?.kind === "countIn" && <b>{position.remaining}</b>}
        {position?.kind === "recording" && <Place bar={position.bar} beat={position.beat} />}
      </p>
      <Beats position={position} />
      <p className="record-heard">
        <span>{t("dialog.record.lastNoteLabel")}</span>
        <b>{lastMidi === null ? "—" : midiNoteName(lastMidi)}</b>
        <span className="num">{t("dialog.record.noteCount", { count: noteCount })}</span>
      </p>
      <p className="visually-hidden" role="status">
        {spoken(position)}
      </p>
    </div>
  );

  // While recording, the text depends on the bar and not on the beat, so it changes at most once a
  // bar and doesn't talk over the playing. In the count-in it changes with each click.
  function spoken(at: RecordingPosition | null): string {
    if (!at) return "";
    if (at.kind === "countIn") return t("dialog.record.countIn", { count: at.remaining });
    return at.bar === startBar ? t("dialog.record.recording") : t("dialog.record.spokenBar", { bar: at.bar });
  }
}

const stateKey = (position: RecordingPosition | null) => {
  if (!position) return "dialog.record.preparing";
  return position.kind === "countIn" ? "dialog.record.countInLabel" : "dialog.record.recording";
};

function Place({ bar, beat }: { bar: number; beat: number }) {
  const { t } = useT();
  // The marks are private-use characters, which ordinary translated text doesn't contain, so
  // splitting at them finds just the numbers.
  const marked = (value: number) => `${OPEN}${value}${CLOSE}`;
  // With bar 3 and beat 2, a text like "Bar 3, beat 2" splits into "Bar ", "3", ", beat ", "2" and
  // an empty piece. The numbers land on odd indexes whichever comes first in a language, and even
  // when the text starts with one.
  const pieces = t("dialog.record.position", { bar: marked(bar), beat: marked(beat) }).split(
    /[\uE000\uE001]/,
  );
  // Every other piece stood between two marks.
  return pieces.map((piece, index) => (index % 2 === 1 ? <b key={index}>{piece}</b> : piece));
}

/** One cell for each click of the bar. */
function Beats({ position }: { position: RecordingPosition | null }) {
  if (!position) return null;
  const { beats } = position;
  const isCountIn = position.kind === "countIn";
  // The count-in reports what remains, so it is turned round: with 4 beats and 3 remaining, the
  // second cell is lit. That cell reads 3, since the count-in labels run 4, 3, 2, 1.
  const now = isCountIn ? beats - position.remaining + 1 : position.beat;
  return (
    <ol className="record-beats num" aria-hidden="true">
      {Array.from({ length: beats }, (_, index) => {
        const beat = index + 1;
        const className = beat === now ? "is-now" : beat < now ? "is-past" : undefined;
        return (
          <li key={beat} className={className}>
            {isCountIn ? beats - index : beat}
          </li>
        );
      })}
    </ol>
  );
}
