/*
 * Shows one pedal parameter as a list or a knob and sends a change to the shown board as a
 * "params" edit naming just that key. No value is kept here: what is shown comes from the pedal
 * passed in, so a change becomes visible when the board is rendered again with it.
 */
import type { PedalSlotModel } from "@quavrelle/model";
import type { ParamSpec } from "../../audio/index.ts";
import { RotaryKnob, Select } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { editShownBoard } from "./shown-board.ts";

interface ParamControlProps {
  readonly pedal: PedalSlotModel;
  readonly spec: ParamSpec;
  readonly readOnly: boolean;
}

/** One parameter of a pedal: a knob, or a list where it is a choice. */
export function ParamControl({ pedal, spec, readOnly }: ParamControlProps) {
  const { t } = useT();
  const label = t(spec.labelKey);
  // Falls back to the default when the pedal holds no value for this key; a stored 0 is kept,
  // since ?? replaces just null and undefined.
  const value = pedal.params[spec.key] ?? spec.default;
  // The knob gets this function itself as onChange, so a second argument from it travels on as
  // `since`; the list passes the index alone.
  const change = (next: number, since?: number) =>
    editShownBoard({ kind: "params", slotId: pedal.id, params: { [spec.key]: next } }, since);
  return (
    <div className={spec.options ? "param is-choice" : "param"}>
      <span>{label}</span>
      {spec.options ? (
        <Select
          ariaLabel={label}
          value={Math.round(value)}
          onChange={(index) => change(index)}
          options={spec.options.map((text, index) => ({ value: index, label: text }))}
          disabled={readOnly}
        />
      ) : (
        <RotaryKnob
          size={30}
          value={value}
          min={spec.min}
          max={spec.max}
          curve={spec.curve ?? "linear"}
          onChange={change}
          ariaLabel={label}
          valueText={formatParamValue(spec, value)}
          disabled={readOnly}
        />
      )}
    </div>
  );
}

/** The value in about three figures, with its unit: "3200Hz", "-24.0dB", "0.30". */
export function formatParamValue({ unit }: Pick<ParamSpec, "unit">, value: number): string {
  const size = Math.abs(value);
  // The band is picked before rounding: 3200 gets no decimals, -24 gets one by its size of 24, 0.3
  // gets two, and 9.996 still gets two and reads "10.00".
  const decimals = size >= 100 ? 0 : size >= 10 ? 1 : 2;
  return `${value.toFixed(decimals)}${unit ?? ""}`;
}
