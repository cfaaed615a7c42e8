import type { MessageKey } from "@quavrelle/i18n";
import type { EditCommand } from "@quavrelle/model";
import { memo, type ReactNode, useId } from "react";
import {
  Checkbox,
  InspectorRow,
  InspectorTextField,
  NumberField,
  type NumberFieldProps,
  SegmentedControl,
  type SegmentedOption,
  Select,
  type SelectOption,
  Tooltip,
} from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import type { Translate } from "./options.tsx";

/*
 * Rows that show one value of the song and make a command of each new one. While the cursor moves, most of them show
 * the same as before; they are drawn again only when one of their properties changes. So commands and options should
 * be the very same functions each time.
 */

interface RowProps<Value> {
  label: MessageKey;
  /** What the control is called, where the label is too short for those who only hear it. */
  name?: MessageKey;
  command: (value: Value) => EditCommand;
  /** The row belongs to the one above. */
  sub?: boolean;
}

interface OptionRowProps<Value, Option> extends RowProps<Value> {
  options: (t: Translate) => readonly Option[];
  /** Without a value, the choice of null is shown: the one that sets nothing. */
  value: NoInfer<Value> | undefined;
  /** The control takes a line of its own. */
  wide?: boolean;
}

/** A component that keeps its type parameter. */
const memoRow = memo as <Component>(component: Component) => Component;

/** One of a few. */
export const ChoiceRow = memoRow(function ChoiceRow<Value>(
  props: OptionRowProps<Value, SegmentedOption<Value>>,
): ReactNode {
  const { t } = useT();
  const { label, name = label, options, value = null as Value, command, ...row } = props;
  return (
    <InspectorRow label={t(label)} {...row}>
      <SegmentedControl
        size="sm"
        ariaLabel={t(name)}
        options={options(t)}
        value={value}
        onChange={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
});

/** One of many. */
export const SelectRow = memoRow(function SelectRow<Value>(
  props: OptionRowProps<Value, SelectOption<Value>>,
): ReactNode {
  const { t } = useT();
  const { label, name = label, options, value = null as Value, command, ...row } = props;
  return (
    <InspectorRow label={t(label)} {...row}>
      <Select
        ariaLabel={t(name)}
        options={options(t)}
        value={value}
        isEmpty={value === null}
        onChange={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
});

interface TextRowProps extends RowProps<string> {
  value: string | undefined;
  placeholder?: MessageKey;
  /** The name by which a request for the row finds it. */
  field?: string;
  swatch?: string;
}

export const TextRow = memo(function TextRow(props: TextRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, value = "", placeholder, swatch, command, field, sub = false } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} field={field} sub={sub}>
      <InspectorTextField
        id={id}
        value={value}
        placeholder={placeholder && t(placeholder)}
        swatch={swatch}
        onCommit={(text) => scoreStore.apply(command(text))}
      />
    </InspectorRow>
  );
});

interface NumberRowProps
  extends RowProps<number>,
    Pick<NumberFieldProps, "value" | "min" | "max" | "width" | "prefix" | "scrub"> {}

export const NumberRow = memo(function NumberRow(props: NumberRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, name, command, sub = false, ...field } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} sub={sub}>
      <NumberField
        id={id}
        ariaLabel={name && t(name)}
        onCommit={(value) => scoreStore.apply(command(value))}
        {...field}
      />
    </InspectorRow>
  );
});

interface CheckRowProps extends RowProps<boolean> {
  checked: boolean;
  hint?: MessageKey;
}

export const CheckRow = memo(function CheckRow(props: CheckRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, checked, hint, command, sub = false } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} sub={sub}>
      <Tooltip label={hint && t(hint)} describeOnly>
        <span className="check-hint">
          <Checkbox id={id} checked={checked} onChange={(on) => scoreStore.apply(command(on))} />
        </span>
      </Tooltip>
    </InspectorRow>
  );
});
