export { durationName } from "./duration-name.ts";
export { detailOf } from "./error-detail.ts";
export { gmFamilyGroups, gmProgramKey, isGmProgram } from "./gm-programs.ts";
export { describeIssue, formatIssueLocation, translateIssue, translateWarning } from "./issue-texts.ts";
export { publishLocale } from "./publish-locale.ts";
export {
  TRACK_COLOR_PALETTE,
  TRACK_PRESET_LABEL_KEYS,
  trackColor,
  trackColorVar,
  trackLabel,
  tuningToLabel,
} from "./track-texts.ts";
export { getTranslator, useT } from "./translator.ts";
