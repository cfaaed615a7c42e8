import { expect, test } from "vitest";
import { validateSong } from "../index.ts";
import { richSong } from "./index.ts";

test("the rich song has no fault", () => expect(validateSong(richSong)).toEqual([]));
