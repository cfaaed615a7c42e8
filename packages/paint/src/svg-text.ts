/** A number as markup: at most three decimals. */
export function formatNumber(value: number): string {
  return String(Number.isFinite(value) ? Math.round(value * 1000) / 1000 : value);
}

/** True for the characters that no XML text may hold, however they are written. */
function isIllegalXmlCode(code: number): boolean {
  if (code === 9 || code === 10 || code === 13) return false;
  return (
    code < 32 ||
    (code >= 127 && code <= 159) ||
    (code >= 0xd800 && code <= 0xdfff) ||
    (code & 0xffff) >= 0xfffe
  );
}

const ENTITIES: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;" };

/** The text as it stands in markup between tags, without the characters that markup cannot hold. */
export function escapeText(text: string): string {
  let escaped = "";
  for (const character of text) {
    if (!isIllegalXmlCode(character.codePointAt(0)!)) escaped += ENTITIES[character] ?? character;
  }
  return escaped;
}

/** The text as it stands in markup between double quotes. */
export const escapeAttribute = (text: string): string => escapeText(text).replaceAll('"', "&quot;");
