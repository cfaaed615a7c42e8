import { getBeat, isStringNote } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../controls/testing/controls-testing.tsx";
import { addGrace, scoreStore, toggleGrace } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { liveMixStore, setLiveMix } from "../../sound/index.ts";
import {
  drumHitStore,
  fretboardSoundingStore,
  pianoKeyStore,
  playbackStore,
  type SequencePort,
  uiSettingsStore,
} from "../../state/index.ts";
import { Fretboard } from "./fretboard.tsx";

startAfresh();
beforeEach(() => {
  fretboardSoundingStore.clearSounding();
  drumHitStore.clearHits();
  pianoKeyStore.clearKeys();
});

let songTime = 0;
const port = { position: () => songTime } as SequencePort;
const showBoard = () =>
  show(
    <div style={{ display: "flex", width: 1100, height: 203 }}>
      <Fretboard sequencePort={port} />
    </div>,
  );

const all = (selector: string) => [...document.querySelectorAll<SVGGraphicsElement>(selector)];
const one = (selector: string) => all(selector)[0]!;
const frame = () => new Promise(requestAnimationFrame);
const firstBeat = () => scoreStore.getState().model.tracks[0]!.bars[0]!.voices[0]!.beats[0]!;
const written = () =>
  firstBeat()
    .notes.filter(isStringNote)
    .map(({ string, fret }) => `${string}:${fret}`);

/** The middle of a fret's cell on the screen. */
function placeOf(string: number, fret: number): { x: number; y: number } {
  const count = all(".neck-cell").length / 6 - 1;
  const cell = all(".neck-cell")[fret === 0 ? 6 * count + string - 1 : (string - 1) * count + fret - 1]!;
  const { left, top, width, height } = cell.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function press(string: number, fret: number, dragBy = 0): void {
  const { x, y } = placeOf(string, fret);
  const element = document.elementFromPoint(x, y)!;
  const send = (type: string, clientX: number, buttons: number) =>
    element.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX, clientY: y, buttons, pointerId: 1 }),
    );
  send("pointerdown", x, 1);
  if (dragBy) send("pointermove", x + dragBy, 1);
  send("pointerup", x + dragBy, 0);
  send("click", x + dragBy, 0);
}

const scrolled = () =>
  Number(/translate\((-?[\d.]+)/.exec(one(".neck > g > g").getAttribute("transform")!)?.[1]);

describe("neck", () => {
  test("the highest string is the thinnest", () => {
    open("q q q q");
    showBoard();
    const widths = all(".string-wire").map((string) => Number(string.getAttribute("stroke-width")));
    expect(widths).toEqual(widths.toSorted((a, b) => a - b));
    expect(widths[0]).toBeLessThan(widths[5]!);
  });

  test("without tablature, a click writes on its string, also where beats are selected", async () => {
    open(withFields(song("q@2:5 q q q"), { "tracks[0].showTablature": false }));
    const { focus } = scoreStore.getState().selection;
    scoreStore.setSelection({ anchor: { ...focus, beatIndex: 1 }, focus });
    showBoard();
    press(3, 7);
    await expect.poll(written).toEqual(["2:5", "3:7"]);
  });

  test("a click writes a note on its string, and takes it away again", async () => {
    open("q@2:5 q q q");
    showBoard();
    press(3, 7);
    await expect.poll(written).toEqual(["2:5", "3:7"]);
    expect(scoreStore.getState().selection.focus.string).toBe(3);
    press(2, 5);
    press(6, 0);
    await expect.poll(written).toEqual(["3:7", "6:0"]);
  });

  test("notes have the names that the staff gives them", () => {
    const inF = { "masterBars[0].keySignature": { accidentals: -1, mode: "major" } };
    open(withFields(song("q@3:3 q q q"), { ...inF, "tracks[0].transposition": 2 }), { string: 3 });
    showBoard();
    expect(one(".mark.is-focus").textContent).toBe("A♭");
  });

  test("with the cursor on a grace note it shows and changes that one", () => {
    open("q@2:5 q q q", { string: 2 });
    scoreStore.apply(addGrace(3));
    showBoard();
    press(2, 5);
    expect(firstBeat().grace?.notes).toEqual([{ string: 2, fret: 5 }]);
    press(2, 5);
    expect(firstBeat().grace).toBeUndefined();
    expect(written()).toEqual(["2:5"]);
  });

  test("the wheel scrolls the neck and not the panel, unless all frets are in view", async () => {
    open("q q q q");
    showBoard();
    const roll = (deltaY: number) => {
      const event = new WheelEvent("wheel", { deltaY, bubbles: true, cancelable: true });
      one(".neck-cell").dispatchEvent(event);
      return event;
    };
    expect(roll(120).defaultPrevented).toBe(true);
    expect(scrolled()).toBe(-120);
    roll(-500);
    expect(scrolled()).toBeCloseTo(0);
    uiSettingsStore.setVisibleFrets(24);
    await expect.poll(() => roll(120).defaultPrevented).toBe(false);
  });

  test("it scrolls to what is written, and open strings leave it there", async () => {
    open("q@1:17 q@1:0 q q");
    showBoard();
    const atHighNote = scrolled();
    expect(atHighNote).toBeLessThan(0);
    open("q@1:17 q@1:0 q q", { beatIndex: 1 });
    await frame();
    expect(scrolled()).toBe(atHighNote);
  });

  test("dragging scrolls without writing a note; the next click writes one", () => {
    open("rq q q q");
    showBoard();
    press(3, 7, -60);
    expect(scrolled()).toBe(-60);
    expect(written()).toEqual([]);
    press(3, 7);
    expect(written()).toEqual(["3:7"]);
  });

  test("what sounds moves by attributes alone, and rests when the music stops", async () => {
    open("q q q q");
    showBoard();
    playbackStore.setIsPlaying(true);
    fretboardSoundingStore.setSounding(
      [
        {
          string: 3,
          fret: 7,
          bend: [
            { offset: 0, value: 0 },
            { offset: 60, value: 4 },
          ],
        },
        { string: 1, fret: 5, slideToFret: 9 },
      ],
      [],
      [
        { offset: 0, value: 0 },
        { offset: 60, value: -6 },
      ],
      [],
      { start: 10, end: 12 },
    );
    songTime = 10;
    await expect.poll(() => all(".mark.is-sounding").length).toBe(2);
    const [bent, sliding] = all(".mark.is-sounding").map((mark) => mark.parentElement!);
    const arm = one(".tremolo > g");
    const changes: MutationRecord[] = [];
    const observer = new MutationObserver((records) => void changes.push(...records));
    observer.observe(document.body, { childList: true, subtree: true, attributes: true });
    const poses = new Set<string | null>();
    for (songTime = 10; songTime <= 12; songTime += 0.25) {
      await frame();
      await frame();
      poses.add(sliding!.getAttribute("transform"));
    }
    observer.disconnect();
    expect(poses.size).toBeGreaterThan(5);
    expect(new Set(changes.map(({ type }) => type))).toEqual(new Set(["attributes"]));
    expect(arm.getAttribute("transform")).toBe("rotate(-7.00 108 31)");
    expect(bent!.getAttribute("transform")).not.toBeNull();

    playbackStore.setIsPlaying(false);
    await expect.poll(() => arm.getAttribute("transform")).toBe("rotate(0.00 108 31)");
    expect(all(".mark.is-sounding")).toEqual([]);
  });
});

test("pads write and take away drums, and light up while the music plays", async () => {
  open("drums: rq q q q");
  showBoard();
  const pad = page.getByRole("button", { name: /^Snare \(MIDI/ });
  await pad.click();
  await expect.element(pad).toHaveAttribute("aria-pressed", "true");
  expect(firstBeat().notes).toHaveLength(1);
  await pad.click();
  expect(firstBeat().isRest).toBe(true);

  const count = all(".pad").length;
  playbackStore.setIsPlaying(true);
  drumHitStore.setHits([{ articulation: 0, velocity: 127 }]);
  await expect.poll(() => all(".pad.is-active").length).toBe(1);
  await pad.click();
  expect(firstBeat().isRest).toBe(true);
  playbackStore.setIsPlaying(false);
  await expect.poll(() => all(".pad").length).toBe(count);
});

test.each([
  ["neck", "rw", () => press(3, 7)],
  ["pads", "drums: rw", () => page.getByRole("button", { name: /^Snare \(MIDI/ }).click()],
  ["keys", "piano: rw", () => page.getByRole("button", { name: "E4", exact: true }).click()],
])("%s: a rest becomes a note as long as the next one shall be", async (_, text, click) => {
  open(text);
  showBoard();
  scoreStore.setState({ inputLength: { duration: "eighth", dots: 0 } });
  await click();
  expect(firstBeat()).toMatchObject({ duration: "eighth", notes: [{}] });
});

test.each([
  ["pads", "drums: q@0 h.", /^Snare \(MIDI/, { articulation: 3 }],
  ["keys", "piano: q@C4 h.", "E4", { octave: 5, tone: 4 }],
])("%s change the grace note under the cursor", async (_, text, name, note) => {
  open(text);
  scoreStore.apply(toggleGrace());
  const { selection } = scoreStore.getState();
  const beat = () => getBeat(scoreStore.getState().model, selection.focus)!;
  const { notes } = beat();
  showBoard();
  const button = page.getByRole("button", { name, exact: true });
  await button.click();
  await expect.element(button).toHaveAttribute("aria-pressed", "true");
  expect(beat()).toMatchObject({ notes, grace: { notes: [note] } });
  await button.click();
  expect(beat()).toMatchObject({ notes });
  expect(beat().grace).toBeUndefined();
});

test("drums beside the chosen ones are in their family's menu", async () => {
  open("drums: rq q q q");
  showBoard();
  await page.getByRole("button", { name: /^Other Kick/ }).click();
  await page.getByRole("menu").getByRole("menuitem").first().click();
  expect(firstBeat().notes).toHaveLength(1);
  expect(page.getByRole("menu").query()).toBeNull();
});

test("whoever chooses a drum in a family's menu by keys goes on from there", async () => {
  open("drums: rq q q q");
  showBoard();
  const others = page.getByRole("button", { name: /^Other Kick/ });
  (others.element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("menuitem").first()).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(firstBeat().notes).toHaveLength(1);
  await expect.element(others).toHaveFocus();
});

test("piano keys write and take away notes, and glow while the music plays", async () => {
  open("piano: q@C4 q q q");
  showBoard();
  const lowestKey = () => one(".key").textContent;
  expect(lowestKey()).toBe("C2");
  await page.getByRole("button", { name: "E4", exact: true }).click();
  expect(firstBeat().notes).toEqual([
    { octave: 5, tone: 0 },
    { octave: 5, tone: 4 },
  ]);
  await page.getByRole("button", { name: "C4", exact: true }).click();
  expect(firstBeat().notes).toEqual([{ octave: 5, tone: 4 }]);
  expect(lowestKey()).toBe("C2");
  playbackStore.setIsPlaying(true);
  pianoKeyStore.setKeys([{ midi: 67, velocity: 127 }]);
  await expect
    .poll(() => all(".key.is-active").map((element) => element.style.getPropertyValue("--led")))
    .toEqual(["1"]);
});

test("the clicked piano key is the one that sounds, also where the track sounds lower", async () => {
  open(withFields(song("piano: rw"), { "tracks[0].transposition": 2 }));
  showBoard();
  const key = page.getByRole("button", { name: "C4", exact: true });
  await key.click();
  expect(firstBeat().notes).toEqual([{ octave: 5, tone: 2 }]);
  await expect.element(key).toHaveAttribute("aria-pressed", "true");
});

test("a chord is written on the piano by keys alone, from middle C on", async () => {
  open("piano: rw");
  showBoard();
  await userEvent.keyboard(
    "{Tab}{Enter}{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{Enter}{Shift>}{ArrowDown}{/Shift}{Enter}",
  );
  expect(firstBeat().notes).toEqual([
    { octave: 5, tone: 0 },
    { octave: 5, tone: 4 },
    { octave: 4, tone: 4 },
  ]);
});

test("the volume knob shows what is moved elsewhere while the song plays", async () => {
  open("q q q q");
  showBoard();
  onTestFinished(() => liveMixStore.setState(liveMixStore.getInitialState(), true));
  setLiveMix(0, { volume: 4 });
  await expect.element(page.getByRole("slider", { name: "Volume" })).toHaveAttribute("aria-valuenow", "25");
});

test("small turns of the volume knob add up", async () => {
  open("q q q q");
  showBoard();
  const knob = page.getByRole("slider", { name: "Volume" });
  (knob.element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}");
  expect(scoreStore.getState().model.tracks[0]!.volume).toBe(13);
});
