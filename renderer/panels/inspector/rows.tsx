import type { MessageKey, Translator } from "@quavrelle/i18n";
import type { EditCommand } from "@quavrelle/model";
import { type ComponentProps, memo, type ReactNode, useId } from "react";
import { useStore } from "zustand";
import {
  Checkbox,
  CollapsibleGroup,
  IconDash,
  IconNoteValue,
  InspectorListItem,
  InspectorRow,
  InspectorSquareButton,
  InspectorTextField,
  MenuAnchor,
  type MenuItem,
  NumberField,
  type NumberFieldProps,
  SegmentedControl,
  type SegmentedOption,
  Select,
  type SelectOption,
  Tooltip,
} from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { playbackStore, useT } from "../../state/index.ts";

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

/** Controls that edit the song. They rest while it plays. */
export function SongEdits({ children }: { children: ReactNode }) {
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  return (
    <fieldset className="song-edits" disabled={isPlaying}>
      {children}
    </fieldset>
  );
}

/** A section full of them. */
export const SongSection = ({ action, children, ...group }: ComponentProps<typeof CollapsibleGroup>) => (
  <CollapsibleGroup {...group} action={action && <SongEdits>{action}</SongEdits>}>
    <SongEdits>{children}</SongEdits>
  </CollapsibleGroup>
);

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
  props: OptionRowProps<Value, SelectOption<Value>> & { disabled?: boolean },
): ReactNode {
  const { t } = useT();
  const { label, name = label, options, value = null as Value, command, disabled, ...row } = props;
  return (
    <InspectorRow label={t(label)} {...row}>
      <Select
        ariaLabel={t(name)}
        options={options(t)}
        value={value}
        isEmpty={value === null}
        disabled={disabled}
        onChange={(next) => scoreStore.apply(command(next))}
      />
    </InspectorRow>
  );
});

interface TextRowProps extends RowProps<string> {
  value: string | undefined;
  placeholder?: MessageKey;
  /** Which texts the command has no use for, and what to say of them. */
  refused?: { readonly test: (text: string) => boolean; readonly reason: MessageKey };
  /** The name by which a request for the row finds it. */
  field?: string;
  swatch?: string;
}

export const TextRow = memo(function TextRow(props: TextRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, value = "", placeholder, refused, swatch, command, field, sub = false } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} field={field} sub={sub}>
      <InspectorTextField
        id={id}
        value={value}
        placeholder={placeholder && t(placeholder)}
        swatch={swatch}
        refusalOf={(text) => (refused?.test(text) ? t(refused.reason) : undefined)}
        onCommit={(text) => scoreStore.apply(command(text))}
      />
    </InspectorRow>
  );
});

interface NumberRowProps
  extends RowProps<number>,
    Pick<NumberFieldProps, "value" | "min" | "max" | "width" | "prefix" | "scrub"> {
  hint?: MessageKey;
}

export const NumberRow = memo(function NumberRow(props: NumberRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, name, hint, command, sub = false, ...field } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} sub={sub}>
      <Tooltip label={hint && t(hint)} describeOnly>
        <span>
          <NumberField
            id={id}
            ariaLabel={name && t(name)}
            onCommit={(value) => scoreStore.apply(command(value))}
            {...field}
          />
        </span>
      </Tooltip>
    </InspectorRow>
  );
});

interface CheckRowProps extends RowProps<boolean> {
  checked: boolean;
  hint?: MessageKey;
  /** Why there is nothing to switch; the row then rests. */
  idleReason?: MessageKey | undefined;
}

export const CheckRow = memo(function CheckRow(props: CheckRowProps) {
  const { t } = useT();
  const id = useId();
  const { label, checked, idleReason, hint = idleReason, command, sub = false } = props;
  return (
    <InspectorRow label={t(label)} htmlFor={id} sub={sub}>
      <Tooltip label={hint && t(idleReason ?? hint)} describeOnly>
        <span className="check-hint">
          <Checkbox
            id={id}
            checked={checked}
            disabled={idleReason !== undefined}
            onChange={(on) => scoreStore.apply(command(on))}
          />
        </span>
      </Tooltip>
    </InspectorRow>
  );
});

export type Translate = Translator["t"];

/** The choice that sets nothing. */
export const noneOption = <T,>(t: Translate, value: T): SegmentedOption<T> =>
  iconOption(value, <IconDash className="is-none" />, t("common.none"));

export const iconOption = <T,>(value: T, icon: ReactNode, text: string): SegmentedOption<T> => ({
  value,
  label: icon,
  title: text,
  ariaLabel: text,
});

/** What stands beside the label of a list: how many entries it has. */
export const listSummary = (t: Translate, { length }: readonly unknown[]): string =>
  length > 0 ? t("inspector.list.count", { count: length }) : t("common.none");

/** The same for the notes of a beat. */
export const noteSummary = (t: Translate, notes: readonly unknown[]): string =>
  notes.length > 0 ? listSummary(t, notes) : t("inspector.empty.notes");

interface RemovableItemProps {
  /** What the button does: "Remove C4". */
  label: string;
  remove: EditCommand;
  children: ReactNode;
}

/** An entry of a list, with the button that removes it. */
export const RemovableItem = ({ label, remove, children }: RemovableItemProps) => (
  <InspectorListItem
    trailing={<InspectorSquareButton kind="remove" label={label} onClick={() => scoreStore.apply(remove)} />}
  >
    {children}
  </InspectorListItem>
);

interface AddMenuProps {
  label: string;
  items: readonly MenuItem[];
  disabled?: boolean;
}

/** The "+" of a list, with a menu of what can be added. */
export const AddMenu = ({ label, items, disabled = false }: AddMenuProps) => (
  <MenuAnchor label={label} items={items}>
    {({ "aria-expanded": expanded, onClick }) => (
      <InspectorSquareButton
        kind="add"
        label={label}
        boxed
        disabled={disabled}
        expanded={expanded}
        onClick={onClick}
      />
    )}
  </MenuAnchor>
);

/** Stands before a tempo: "♩ =". */
export const QuarterEquals = () => (
  <>
    <IconNoteValue value={4} size={14} />=
  </>
);
