const QUARTER_SIGNS = ["", "¼", "½", "¾"];

/** Whole steps with a fraction; 0 is empty. */
const stepsText = (quarterTones: number): string =>
  (quarterTones >= 4 ? String(Math.trunc(quarterTones / 4)) : "") + QUARTER_SIGNS[quarterTones % 4];

/** How far a note is bent, as tablature writes it, to the nearest quarter tone: "½", "full", "1½". Empty for no bend. */
export function bendValueText(value: number): string {
  const quarterTones = Math.round(value);
  return quarterTones === 4 ? "full" : stepsText(quarterTones);
}

/** How far the whammy bar is moved: "-1½", "2". Empty for its rest position. */
export function whammyValueText(value: number): string {
  const quarterTones = Math.round(value);
  return (quarterTones < 0 ? "-" : "") + stepsText(Math.abs(quarterTones));
}
