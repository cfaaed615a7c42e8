export { CalibrationDialog } from "./calibration/calibration-dialog.tsx";
export { RecordDialog } from "./recording/record-dialog.tsx";
export { TunerDialog } from "./tuner/tuner-dialog.tsx";
