export { diffExportLoss } from "./diff-export-loss.ts";
