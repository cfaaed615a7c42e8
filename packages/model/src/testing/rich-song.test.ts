import { expect, test } from "vitest";
import { validateSong, validationErrors } from "../index.ts";
import { richSong } from "./index.ts";

test("the rich song is valid", () => expect(validationErrors(validateSong(richSong))).toEqual([]));
