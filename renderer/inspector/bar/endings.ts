import type { EditCommand } from "@quavrelle/model";
import { setAlternateEndings } from "../../editing/index.ts";

/** The endings as one types them: "1,2". Anything but whole numbers between commas changes nothing. */
export function setEndingsText(text: string): EditCommand {
  if (text.trim() === "") return setAlternateEndings(null);
  const pieces = text.split(",").map((piece) => piece.trim());
  return pieces.every((piece) => /^\d+$/.test(piece)) ? setAlternateEndings(pieces.map(Number)) : () => null;
}
