import {
  isSameValue,
  KEY_MODES,
  type KeySignature,
  keyAccidentalCount,
  MAX_TEXT_LENGTH,
  type Section,
  type Selection,
  type SongModel,
  staffKeyAt,
  type TimeSignature,
  timeSignatureAt,
} from "@quavrelle/model";
import { useState } from "react";
import {
  DialogShell,
  EditButtons,
  SegmentedControl,
  Select,
  Setting,
  StepperInput,
  SubmitsAtOnce,
  selectOnEntry,
} from "../controls/index.ts";
import {
  enterTuplet,
  setSection,
  setStaffKey,
  setTimeSignature,
  TIME_DENOMINATORS,
  TUPLET_DENOMINATORS,
} from "../editing/index.ts";
import { closeDialog, tonicName, useT } from "../state/index.ts";
import { Edited, type FinishEdit } from "./edited.tsx";

const MAX_MARKER_LENGTH = 4;

/** Names the part of the song that starts with the bar under the cursor. */
export const SectionDialog = () => (
  <Edited find={(model, { focus }) => model.masterBars[focus.barIndex]}>
    {({ section }, finish) => (
      <SectionForm initial={section} onFinish={(text, marker) => finish(setSection(text, marker))} />
    )}
  </Edited>
);

interface SectionFormProps {
  initial: Section | undefined;
  /** Two empty texts end the section. */
  onFinish: (text: string, marker: string) => void;
}

function SectionForm({ initial, onFinish }: SectionFormProps) {
  const { t } = useT();
  const [text, setText] = useState(initial?.text ?? "");
  const [marker, setMarker] = useState(initial?.marker ?? "");

  return (
    <DialogShell
      title={t("dialog.section.title")}
      width={440}
      onClose={closeDialog}
      onSubmit={() => onFinish(text.trim(), marker.trim())}
      footer={
        <EditButtons
          clear={initial && { label: t("dialog.section.delete"), onClick: () => onFinish("", "") }}
        />
      }
    >
      <Setting label={t("dialog.section.text")}>
        <input
          type="text"
          className="field"
          aria-label={t("dialog.section.text")}
          placeholder={t("dialog.section.textPlaceholder")}
          maxLength={MAX_TEXT_LENGTH}
          // biome-ignore lint/a11y/noAutofocus: the name is what the dialog is for
          autoFocus
          value={text}
          onChange={(event) => setText(event.target.value)}
          {...selectOnEntry}
        />
      </Setting>
      <Setting label={t("dialog.section.marker")}>
        <input
          type="text"
          className="field"
          aria-label={t("dialog.section.marker")}
          placeholder={t("dialog.section.markerPlaceholder")}
          maxLength={MAX_MARKER_LENGTH}
          value={marker}
          onChange={(event) => setMarker(event.target.value)}
          {...selectOnEntry}
        />
      </Setting>
    </DialogShell>
  );
}

const MAX_NUMERATOR = 32;
const DENOMINATORS = TIME_DENOMINATORS.map((value) => ({ value, label: String(value) }));

/** Sharps above flats: each column has keys with equally many. */
const SHARPS = [0, 1, 2, 3, 4, 5, 6, 7];
const FLATS = [-1, -2, -3, -4, -5, -6, -7];

/** Where the cursor stands, and the signatures that its staff shows there, written in that bar or before. */
const signaturesAt = (model: SongModel, { focus }: Selection) => {
  const { barIndex } = focus;
  const time = timeSignatureAt(model.masterBars, barIndex);
  const key = staffKeyAt(model, focus);
  return time && key && { barIndex, initial: { time, key } };
};

/** Sets time and key from the bar under the cursor on. */
export const TimeKeySignatureDialog = () => (
  <Edited find={signaturesAt}>
    {(signatures, finish) => <SignatureForm {...signatures} finish={finish} />}
  </Edited>
);

interface SignatureFormProps {
  barIndex: number;
  /** What it begins with; later changes are ignored. */
  initial: { readonly time: TimeSignature; readonly key: KeySignature };
  finish: FinishEdit;
}

function SignatureForm({ barIndex, finish, ...props }: SignatureFormProps) {
  const { t } = useT();
  const [initial] = useState(props.initial);
  const [time, setTime] = useState(initial.time);
  const [key, setKey] = useState(initial.key);

  const submit = () =>
    finish(
      !isSameValue(time, initial.time) && setTimeSignature(time),
      !isSameValue(key, initial.key) && setStaffKey(key),
    );
  const keyButton = (accidentals: number) => (
    <button
      key={accidentals}
      type="button"
      className="btn"
      aria-pressed={accidentals === key.accidentals}
      onClick={() => setKey({ ...key, accidentals })}
    >
      {tonicName({ ...key, accidentals })}
      <small>{keyAccidentalCount(accidentals)}</small>
    </button>
  );
  return (
    <DialogShell
      title={t("dialog.timeKey.title", { bar: barIndex + 1 })}
      helpTopic="time-key"
      width={440}
      onClose={closeDialog}
      onSubmit={submit}
      footer={<EditButtons />}
    >
      <Setting label={t("dialog.timeKey.time")}>
        <SubmitsAtOnce value={true}>
          <StepperInput
            ariaLabel={t("dialog.timeKey.numerator")}
            autoFocus
            min={1}
            max={MAX_NUMERATOR}
            value={time.numerator}
            onCommit={(numerator) => setTime({ ...time, numerator })}
          />
        </SubmitsAtOnce>
        /
        <Select
          ariaLabel={t("dialog.timeKey.denominator")}
          value={time.denominator}
          options={DENOMINATORS}
          onChange={(denominator) => setTime({ ...time, denominator })}
        />
      </Setting>
      <Setting label={t("dialog.timeKey.key")}>
        <SegmentedControl
          ariaLabel={t("dialog.timeKey.mode")}
          value={key.mode}
          options={KEY_MODES.map((value) => ({ value, label: t(`music.key.${value}`) }))}
          onChange={(mode) => setKey({ ...key, mode })}
        />
      </Setting>
      <div className="choices is-keys">
        {SHARPS.map(keyButton)}
        <span />
        {FLATS.map(keyButton)}
      </div>
    </DialogShell>
  );
}

/** Makes tuplets of the selected beats, or begins a voice with one in a bar where that has none. */
export const TupletDialog = () => (
  <Edited find={(model, { focus }) => model.tracks[focus.trackIndex]?.bars[focus.barIndex]}>
    {(_, finish) => <TupletButtons onChoose={(numerator) => finish(enterTuplet(numerator))} />}
  </Edited>
);

/** Null makes plain beats. */
function TupletButtons({ onChoose }: { onChoose: (numerator: number | null) => void }) {
  const { t } = useT();
  return (
    <DialogShell
      title={t("dialog.tuplet.title")}
      onClose={closeDialog}
      footer={
        <>
          <button type="button" className="btn-danger" onClick={() => onChoose(null)}>
            {t("dialog.tuplet.clear")}
          </button>
          <span className="spacer" />
          <button type="button" className="btn" onClick={closeDialog}>
            {t("common.cancel")}
          </button>
        </>
      }
    >
      <div className="choices">
        {Object.entries(TUPLET_DENOMINATORS).map(([numerator, denominator], index) => (
          <button
            key={numerator}
            type="button"
            className="btn num"
            // biome-ignore lint/a11y/noAutofocus: most tuplets are triplets, which Enter makes at once
            autoFocus={index === 0}
            onClick={() => onChoose(Number(numerator))}
          >
            {numerator}:{denominator}
          </button>
        ))}
      </div>
    </DialogShell>
  );
}
