const english = {
  open: "Open",
  save: "Save",
  cancel: "Cancel",
  saveTitle: "Save As",
  notThere: "There is no such file.",
  fileName: "Name",
  newFolder: "New Folder",
  home: "Home",
  /** "{name}" stands for the file's name. */
  replaceTitle: "“{name}” already exists. Replace it?",
  replaceDetail: "Its present content will be lost.",
  replace: "Replace",
  print: "Print",
  printer: "Printer",
  copies: "Copies",
  pages: "Pages",
  allPages: "All",
  systemPrinter: "The system’s printer",
};

/** The words of the dialogs that the frame draws. */
export type FrameTexts = typeof english;

/** By language. A new one needs a line here and nothing else. */
const texts: Partial<Record<string, FrameTexts>> = { en: english };

/** English serves the languages that have no words of their own. */
export const textsIn = (language: string): FrameTexts => texts[language] ?? english;
