const QUARTER_SIGNS = ["", "¼", "½", "¾"];

/** Whole steps with a fraction; 0 is empty. */
const stepsText = (quarterTones: number): string =>
  (quarterTones >= 4 ? String(Math.trunc(quarterTones / 4)) : "") + QUARTER_SIGNS[quarterTones % 4];

/** How far a note is bent, as tablature writes it: "½", "full", "1½". Empty for no bend. */
export const bendValueText = (quarterTones: number): string =>
  quarterTones === 4 ? "full" : stepsText(quarterTones);

/** How far the whammy bar is moved: "-1½", "2". Empty for its rest position. */
export const whammyValueText = (quarterTones: number): string =>
  (quarterTones < 0 ? "-" : "") + stepsText(Math.abs(quarterTones));
