interface CheckboxProps {
  /** "mixed" stands for several things of which some are on. */
  checked: boolean | "mixed";
  onChange: (checked: boolean) => void;
  ariaLabel?: string | undefined;
  id?: string | undefined;
  disabled?: boolean | undefined;
}

/** On, off, or partly on. */
export function Checkbox({ checked, onChange, ariaLabel, id, disabled }: CheckboxProps) {
  const showMixed = (input: HTMLInputElement | null) => {
    if (input) input.indeterminate = checked === "mixed";
  };
  return (
    <input
      type="checkbox"
      className="check"
      ref={showMixed}
      id={id}
      aria-label={ariaLabel}
      checked={checked === true}
      disabled={disabled}
      onChange={({ currentTarget }) => {
        const next = currentTarget.checked;
        // The press has ended the mixed state, which stays if the caller refuses.
        showMixed(currentTarget);
        onChange(next);
      }}
    />
  );
}
