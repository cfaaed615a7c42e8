/**
 * What a song without a title of its own is called, in every language at once: a song keeps the name when its user chooses
 * another language.
 */
export const untitled = {
  en: "Untitled Song",
  es: "Canción sin título",
  ja: "無題の曲",
  "pt-BR": "Música sem título",
  "zh-Hans": "未命名乐曲",
};
