import type { Messages } from "../catalogue.ts";

export const unsupported = {
  "unsupported.beaming-rule-duration": "Beaming rules for note values other than eighths are not applied.",
  "unsupported.numbered-notation": "Numbered notation is not drawn.",
  "unsupported.triplet-feel": "The triplet feel (swing) indication is not drawn.",
  "unsupported.slashed-beat": "Beats marked as slash notation are drawn as regular notes.",
  "unsupported.tablature-fingering": "Fingerings are drawn in standard notation only, which is hidden here.",
  "unsupported.timer-position": "Timers without a stored time are not drawn.",
  "unsupported.percussion-hidden": "A percussion track with its notation hidden has nothing to draw.",
  "unsupported.tablature-hidden": "A string track with all staves hidden has nothing to draw.",
  "unsupported.pitched-staff": "A pitched track with its standard notation hidden has nothing to draw.",
  "unsupported.bar-display-scale":
    "Manual bar widths are not applied here, because this system does not break where they were set.",
  "unsupported.multi-bar-rest": "Multi-bar rests are not collapsed.",
} satisfies Messages;
