/**
 * What the main process says of files, and the shell in the dialogs that it draws itself. These texts stand outside
 * the catalogue: no page needs them.
 */
export const desktop = {
  open: "Open",
  save: "Save",
  cancel: "Cancel",
  saveTitle: "Save As",
  fileName: "Name",
  newFolder: "New Folder",
  home: "Home",
  notThere: "There is no such file.",
  noFolder: "There is no folder “{name}”.",
  noAnswer: "The drive does not answer.",
  replaceTitle: "“{name}” already exists. Replace it?",
  changedTitle: "“{name}” has changed since you opened it. Replace it?",
  replaceDetail: "Its present content will be lost.",
  replace: "Replace",
  notAFile: "“{name}” is not a file.",
  tooLarge: "“{name}” is too large. Songs have at most {size} MB.",
  startFailed: "Quavrelle could not start.",
  print: "Print",
  printer: "Printer",
  copies: "Copies",
  pages: "Pages",
  allPages: "All",
  systemPrinter: "The system’s printer",
};
