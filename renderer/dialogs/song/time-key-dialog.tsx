import {
  isSameValue,
  KEY_MODES,
  type KeySignature,
  keyAccidentalCount,
  keyTonicName,
  resolveKeySignatures,
  resolveTimeSignatures,
  type Selection,
  type SongModel,
  type TimeSignature,
} from "@quavrelle/model";
import { useState } from "react";
import { SegmentedControl, Select, StepperInput } from "../../controls/index.ts";
import { setKeySignature, setTimeSignature, TIME_DENOMINATORS } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { closeDialog, DialogShell, EditButtons, Edited, type FinishEdit, Setting } from "../frame/index.ts";

const MAX_NUMERATOR = 32;
const DENOMINATORS = TIME_DENOMINATORS.map((value) => ({ value, label: String(value) }));

/** Sharps above flats: each column has keys with equally many. */
const SHARPS = [0, 1, 2, 3, 4, 5, 6, 7];
const FLATS = [-1, -2, -3, -4, -5, -6, -7];

/** Where the cursor stands, and the signatures that hold there, written in that bar or before. */
const signaturesAt = ({ masterBars }: SongModel, { focus: { barIndex } }: Selection) => {
  const time = resolveTimeSignatures(masterBars)[barIndex];
  const key = resolveKeySignatures(masterBars)[barIndex];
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
      !isSameValue(key, initial.key) && setKeySignature(key),
    );
  const keyButton = (accidentals: number) => (
    <button
      key={accidentals}
      type="button"
      className="btn"
      aria-pressed={accidentals === key.accidentals}
      onClick={() => setKey({ ...key, accidentals })}
    >
      {keyTonicName(accidentals, key.mode)}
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
        <StepperInput
          ariaLabel={t("dialog.timeKey.numerator")}
          min={1}
          max={MAX_NUMERATOR}
          value={time.numerator}
          onCommit={(numerator) => setTime({ ...time, numerator })}
        />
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
