import fc from "fast-check";
import { expect, test } from "vitest";
import { validationErrors } from "../validate/issues.ts";
import { validateSong } from "../validate/song.ts";
import { anySong } from "./any-song.ts";

test("any song is valid", () => {
  fc.assert(
    fc.property(anySong, (song) => {
      expect(validationErrors(validateSong(song))).toEqual([]);
    }),
  );
});
