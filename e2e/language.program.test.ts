/*
 * Starts the program in Spanish by the LANGUAGE variable, switches it to Japanese in its settings,
 * and looks for the new words without a restart. The visible labels serve as locators, so they
 * change language halfway through the test.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { beginSong } from "./editor.ts";
import { startForTest } from "./program.ts";

test("a language chosen in the settings is spoken at once by menus, window and history, and kept", async () => {
  const program = await startForTest({ env: { LANGUAGE: "es" } });
  const { frame, document, dataDirectory, press } = program;
  const menu = (name: string) => frame.getByRole("menuitem", { name });
  expect(await frame.title()).toBe("Canción sin título — Quavrelle");
  await beginSong(program);
  press("5");
  await document.getByRole("tab", { name: "Historial" }).click();
  await document.getByText("Introducir traste").waitFor();

  await menu("Archivo").click();
  await menu("Ajustes").click();
  await document.getByRole("tab", { name: "Pantalla" }).click();
  await document.getByRole("button", { name: "Idioma" }).click();
  await document.getByRole("option", { name: "日本語" }).click();

  await menu("ファイル").waitFor();
  await document.getByRole("dialog", { name: "設定" }).waitFor();
  // The same history entry that read "Introducir traste" above: steps recorded before the switch
  // are translated too.
  await document.getByText("フレット入力").waitFor();
  const stored = () => JSON.parse(readFileSync(join(dataDirectory, "settings.json"), "utf8")).values.locale;
  // Polled, since the file may be written later than the screen changes.
  await expect.poll(stored).toBe("ja");
});
