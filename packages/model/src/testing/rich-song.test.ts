import { expect, test } from "vitest";
import { validateSong } from "../validate/song.ts";
import { richSong } from "./rich-song.ts";

test("the rich song has no fault", () => expect(validateSong(richSong)).toEqual([]));
