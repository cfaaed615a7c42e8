export { AboutDialog } from "./about-dialog.tsx";
export { LicensesDialog } from "./licenses-dialog.tsx";
