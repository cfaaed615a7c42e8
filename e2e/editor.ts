import { readFileSync } from "node:fs";
import type { Frame } from "playwright";
import type { Program } from "./program.ts";

export const button = (document: Frame, name: string | RegExp) =>
  document.getByRole("button", { name }).first();

export const scoreIn = (document: Frame) => document.locator(".score-surface canvas").first().waitFor();

/** A new song for a guitar, with the score on show. */
export const beginSong = async ({ document, press }: Program) => {
  press("ctrl+n");
  await scoreIn(document);
};

/** Answers the shell's save dialog with the name that it suggests. */
export const acceptName = async ({ frame, press }: Program) => {
  await frame.getByRole("dialog").waitFor();
  press("Return");
};

/** The fret of the first note of every beat in a saved song's first track. */
export const fretsIn = (path: string): (number | undefined)[] =>
  JSON.parse(readFileSync(path, "utf8")).model.tracks[0].bars.flatMap(
    (bar: { voices: { beats: { notes: { fret: number }[] }[] }[] }) =>
      bar.voices[0]!.beats.map(({ notes }) => notes[0]?.fret),
  );
