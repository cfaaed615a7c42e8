/*
 * Round-trips the fixture through import and export, and checks that broken input is rejected with
 * a message fit for the user.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { connectGuitarPro, encodeGpExport, interpretFileBytes } from "../editing/index.ts";
import { loadGuitarPro } from "./guitar-pro.ts";

test("a Guitar Pro file opens, and comes back to the byte when nothing was changed", async () => {
  // The loader must be connected before any bytes are interpreted.
  connectGuitarPro(loadGuitarPro);
  const file = new Uint8Array(
    readFileSync(new URL("../../packages/gp/fixtures/hand-made.gp", import.meta.url)),
  );
  const { gpSeed, importWarnings, song } = await interpretFileBytes("song.gp", file);
  expect(song).toMatchObject({ title: "Round trip", tempoBpm: 90, tracks: [{ name: "Guitar" }] });
  expect(importWarnings).toEqual([]);
  // The seed from the import goes back into the export, and the whole byte array is compared.
  expect(await encodeGpExport(song, gpSeed)).toEqual(file);
});

test("a damaged file is refused in the user's words", async () => {
  connectGuitarPro(loadGuitarPro);
  await expect(interpretFileBytes("song.gp", Uint8Array.of(80, 75))).rejects.toThrow(
    "This file is damaged, or it is no Guitar Pro file.",
  );
});
