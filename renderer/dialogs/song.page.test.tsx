import { collapseTo, type MasterBarModel } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { applyInputDuration, scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { SectionDialog, TimeKeySignatureDialog, TupletDialog } from "./song.tsx";
import { TrackPropertiesDialog, TuningDialog } from "./tracks.tsx";

startAfresh();

const button = (name: string) => page.getByRole("button", { name, exact: true });
const edits = () => scoreStore.getState().undoStack.map(({ label }) => label);
const tracks = () => scoreStore.getState().model.tracks;
const openBar = (masterBar: MasterBarModel) => open({ ...song("q"), masterBars: [masterBar] });
const type = async (name: string, text: string) => {
  await page.getByRole("spinbutton", { name }).fill(text);
  await userEvent.keyboard("{Enter}");
};

test.each<[string, MasterBarModel["section"], string, string, MasterBarModel["section"]]>([
  ["a name and a letter", undefined, " Intro ", "A", { text: "Intro", marker: "A" }],
  ["blanks for a letter are none", undefined, "Intro", "  ", { text: "Intro" }],
  ["a letter alone", { text: "", marker: "A" }, "", "A", { text: "", marker: "A" }],
  ["nothing but blanks ends the section", { text: "Intro" }, "  ", " ", undefined],
])("section: %s", async (_, before, text, marker, after) => {
  openBar(before ? { section: before } : {});
  show(<SectionDialog />);
  expect(button("Delete Section").query() !== null).toBe(before !== undefined);
  await page.getByRole("textbox", { name: "Marker" }).fill(marker);
  await page.getByRole("textbox", { name: "Text" }).fill(text);
  await userEvent.keyboard("{Enter}");
  expect(scoreStore.getState().model.masterBars[0]?.section).toEqual(after);
});

test("typing replaces the name of a section", async () => {
  openBar({ section: { text: "Verse" } });
  show(<SectionDialog />);
  await expect.element(page.getByRole("textbox", { name: "Text" })).toHaveFocus();
  await userEvent.keyboard("Intro{Enter}");
  expect(scoreStore.getState().model.masterBars[0]?.section).toEqual({ text: "Intro" });
});

test.each([
  ["nothing", async () => {}, []],
  ["the mode", () => page.getByRole("radio", { name: "Minor" }).click(), ["command.setKeySignature"]],
  [
    "both",
    async () => {
      await button("E 4♯").click();
      await page.getByRole("spinbutton", { name: "Time signature numerator" }).fill("7");
    },
    ["command.setTimeSignature", "command.setKeySignature"],
  ],
])("signatures: what is changed is applied: %s", async (_, change, labels) => {
  openBar({ timeSignature: { numerator: 3, denominator: 4 } });
  show(<TimeKeySignatureDialog />);
  await change();
  await button("Apply").click();
  expect(edits()).toEqual(labels);
});

test.each([
  ["5{Enter}", { numerator: 5, denominator: 4 }],
  ["7{Tab}8{Enter}", { numerator: 7, denominator: 8 }],
])("signatures: typing %s is enough", async (keys, timeSignature) => {
  openBar({});
  show(<TimeKeySignatureDialog />);
  await userEvent.keyboard(keys);
  expect(scoreStore.getState().model.masterBars[0]?.timeSignature).toEqual(timeSignature);
});

test("signatures: after a click on a key Enter applies it", async () => {
  openBar({});
  show(<TimeKeySignatureDialog />);
  await button("D 2♯").click();
  await userEvent.keyboard("{Enter}");
  expect(edits()).toEqual(["command.setKeySignature"]);
});

test("a tuning: after a click on a preset Enter applies it", async () => {
  open("q");
  show(<TuningDialog />);
  const preset = page.getByRole("button", { name: "Tuning preset" });
  await preset.click();
  await page.getByRole("option", { name: "Drop D" }).click();
  await expect.element(preset).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(tracks()[0]?.tuning?.[0]).toBe(38);
});

test("strings show while their number is typed, and one click applies them", async () => {
  open("q");
  show(<TuningDialog />);
  await page.getByRole("spinbutton", { name: "Strings" }).fill("8");
  await expect.element(page.getByText("String 8")).toBeVisible();
  await button("Apply").click();
  expect(tracks()[0]?.tuning).toEqual([30, 35, 40, 45, 50, 55, 59, 64]);
});

test("a tuning is applied once it differs", async () => {
  open("q");
  show(<TuningDialog />);
  await type("Strings", "8");
  await expect.element(page.getByText("String 8")).toBeVisible();
  const lostNotes = page.getByRole("radiogroup", { name: "What to do with out-of-range notes" });
  expect(lostNotes.query()).toBeNull();
  await type("Strings", "6");
  await expect.element(button("Apply")).toBeDisabled();

  await page.getByRole("button", { name: "Tuning preset" }).click();
  await page.getByRole("option", { name: "Bass" }).click();
  await expect.element(lostNotes).toBeVisible();
  const lowest = page.getByRole("group", { name: "Pitch of string 4" });
  await lowest.getByRole("button", { name: "Decrease" }).click();
  await button("Apply").click();
  expect(tracks()[0]?.tuning).toEqual([27, 33, 38, 43]);
});

test("track properties change their track at once, and the cursor stays", async () => {
  open("q\ndrums: q");
  show(<TrackPropertiesDialog trackIndex={1} />);
  await button("Color 3").click();
  await page.getByRole("textbox", { name: "Name" }).fill("Kit");
  await userEvent.tab();
  expect(tracks()).toMatchObject([{}, { name: "Kit", color: "#3f7f57" }]);
  expect(scoreStore.getState().selection.focus.trackIndex).toBe(0);
  await expect.element(page.getByRole("dialog", { name: "Track Properties — Kit" })).toBeVisible();
  for (const name of ["Sound (GM)", "Tuning", "Capo"]) expect(page.getByText(name).query()).toBeNull();
});

test("a tuplet is one press", async () => {
  open("e e e");
  show(<TupletDialog />);
  await button("6:4").click();
  expect(tracks()[0]?.bars[0]?.voices[0]?.beats[0]?.tuplet).toEqual({ numerator: 6, denominator: 4 });
});

test("Enter makes a triplet", async () => {
  open("e e e");
  show(<TupletDialog />);
  await expect.element(button("3:2")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(tracks()[0]?.bars[0]?.voices[0]?.beats[0]?.tuplet).toEqual({ numerator: 3, denominator: 2 });
});

test("at a rest the chosen note value makes the triplet", async () => {
  open("rw");
  scoreStore.apply(applyInputDuration("eighth"));
  show(<TupletDialog />);
  await button("3:2").click();
  expect(tracks()[0]?.bars[0]?.voices[0]?.beats.slice(0, 3)).toMatchObject(
    Array(3).fill({ duration: "eighth", tuplet: { numerator: 3 } }),
  );
});

test("a bar that lacks the voice can begin it with a triplet", async () => {
  open("q q h");
  scoreStore.setSelection(collapseTo({ ...scoreStore.getState().selection.focus, voiceIndex: 1 }));
  show(<TupletDialog />);
  await button("3:2").click();
  expect(tracks()[0]?.bars[0]?.voices[1]?.beats).toHaveLength(4);
});
