import { type BeatModel, type NoteModel, type SongModel, updateBeat } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { DEFAULT_PAINT_THEME } from "@quavrelle/paint";
import { TabView } from "@quavrelle/view";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { useStore } from "zustand";
import { scoreStore } from "../editing/index.ts";
import { TabsRenderer } from "./tabs-renderer.tsx";

/* The page that score.bench.ts measures in: four tracks of running eighths. */

const BARS = {
  guitar: "e@6:3 e@5:5 e@4:7 e@3:7 e@2:8 e@1:7 e@2:5 e@3:4",
  bass: "e e e e e e e e",
  piano: "e e e e e e e e",
  drums: "e e e e e e e e",
};

const band = (barCount: number): SongModel =>
  song(
    Object.entries(BARS)
      .map(([track, bar]) => `${track}: ${Array(barCount).fill(bar).join(" | ")}`)
      .join("\n"),
  );

function Score() {
  const { model, selection, songInstance } = useStore(scoreStore);
  return (
    <TabsRenderer
      song={model}
      selection={selection}
      songInstance={songInstance}
      visibleTracks="all"
      displayScale={1}
      layoutMode="page"
      fretBuffer={null}
      showBarFillMarks
      showSystemBreakMarks
      onPointerSelect={() => {}}
    />
  );
}

const host = document.createElement("div");
Object.assign(host.style, { position: "fixed", inset: "0", display: "grid", grid: "minmax(0, 1fr) / 100%" });
document.body.append(host);
const root = createRoot(host);

/** Shows 200 bars as the editor does. */
export function openPages(): void {
  scoreStore.replaceDocument(band(200));
  flushSync(() => root.render(<Score />));
}

let line: TabView;

/** Shows 300 bars in one line. */
export function openLine(): void {
  flushSync(() => root.render(null));
  line = new TabView({ host, engrave: { layoutMode: "horizontal", scale: 1.2 } });
  line.setModel(band(300));
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Milliseconds for which the page is busy until the browser can show the result. */
async function busyWith(work: () => void): Promise<number> {
  await nextFrame();
  const start = performance.now();
  work();
  return performance.now() - start;
}

const scrollTo = (position: ScrollToOptions) => {
  const container = host.querySelector(".qv-tab-container")!;
  container.scrollTo({ ...position, behavior: "instant" });
  container.dispatchEvent(new Event("scroll"));
};

let step = 0;

/** Gives every note of the beat another fret. */
const refretted = (beat: BeatModel): BeatModel => ({
  ...beat,
  notes: beat.notes.map((note) => ({ ...note, fret: step % 20 }) as NoteModel),
});

export const scroll = () => busyWith(() => scrollTo({ top: 2000 + (step++ % 2) * 40 }));

/** Milliseconds for one tile that was never shown before, as none was in a new theme. */
export async function newTile(): Promise<number> {
  const busy = await busyWith(() => line.setTheme(DEFAULT_PAINT_THEME));
  return busy / line.lastPaint!.rasterized;
}

export const edit = () =>
  busyWith(() => {
    step += 1;
    flushSync(() =>
      scoreStore.apply(({ model, selection }) => ({
        model: updateBeat(model, at(4, step % 8), refretted),
        selection,
        label: "command.setFret",
      })),
    );
  });
