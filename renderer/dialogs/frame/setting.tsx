import type { ReactNode } from "react";

interface SettingProps {
  label: string;
  hint?: ReactNode;
  /** The control, which has a name of its own for screen readers. */
  children?: ReactNode;
  /** What belongs to it and needs the whole width. */
  below?: ReactNode;
}

/** A row of a dialog: what it is about, and the control at its right. */
export const Setting = ({ label, hint, children, below }: SettingProps) => (
  <div className="setting">
    <div>
      <b>{label}</b>
      {hint && <p className="hint">{hint}</p>}
    </div>
    <div>{children}</div>
    {below && <div className="setting-below">{below}</div>}
  </div>
);
