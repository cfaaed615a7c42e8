export { SectionDialog } from "./section-dialog.tsx";
export { TimeKeySignatureDialog } from "./time-key-dialog.tsx";
export { TrackPropertiesDialog } from "./track-properties-dialog.tsx";
export { TuningDialog } from "./tuning-dialog.tsx";
export { TupletDialog } from "./tuplet-dialog.tsx";
