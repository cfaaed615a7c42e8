import { readFileSync } from "node:fs";
import { type SongModel, updateBeat } from "@quavrelle/model";
import { at } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { archiveFromModel, archiveToModel, readGpArchive, writeGpArchive } from "../index.ts";

const handMade = new Uint8Array(readFileSync(new URL("../../fixtures/hand-made.gp", import.meta.url)));
const archive = await readGpArchive(handMade);
const { song } = archiveToModel(archive);
const linesOf = (bytes: Uint8Array): readonly string[] => new TextDecoder().decode(bytes).split("\n");
const reopened = (changed: SongModel): SongModel =>
  archiveToModel(archiveFromModel(changed, archive).archive).song;

describe("what nobody touched stays as it was", () => {
  test("a song without changes gives its file back to the byte", async () => {
    expect(await writeGpArchive(archiveFromModel(song, archive).archive)).toEqual(handMade);
  });

  test("a new title changes one line of the score and no other entry", async () => {
    const { archive: exported, loss, replacedEntries } = archiveFromModel({ ...song, title: "New" }, archive);
    expect([loss, replacedEntries]).toEqual([[], ["Content/score.gpif"]]);
    const before = linesOf(archive.scoreGpif);
    const changed = linesOf(exported.scoreGpif).filter((line, index) => line !== before[index]);
    expect(changed).toEqual([expect.stringContaining("<Title><![CDATA[New]]></Title>")]);
    const { entries } = await readGpArchive(await writeGpArchive(exported));
    expect(entries.filter(({ name }) => name !== "Content/score.gpif")).toEqual(
      archive.entries.filter(({ name }) => name !== "Content/score.gpif"),
    );
  });

  test("a change at one place doesn't reach the others that share its row", () => {
    const changed = updateBeat(song, at(0, 0), (beat) => ({ ...beat, text: "here" }));
    const texts = reopened(changed).tracks[0]!.bars.map(({ voices }) =>
      voices[0]!.beats.map(({ text }) => text),
    );
    expect(texts).toEqual([
      ["here", undefined, undefined, undefined],
      [undefined, undefined, undefined, undefined],
    ]);
  });
});
