import { IconNoteValue } from "../icons/index.ts";

/** Stands before a tempo: "♩ =". */
export const QuarterEquals = () => (
  <>
    <IconNoteValue value={4} size={14} />=
  </>
);
