import { readdirSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { build } from "./build.mjs";
import { root } from "./run.mjs";
import { ensureBrowser, ensurePackages } from "./setup.mjs";

/**
 * Prints one table of how fast the program is. Every file named `x.bench.ts` exports `rows`, a list of
 *   { name, run, times?, goal?, measured? }
 * `run` is called `times` (default 15) times after two calls to warm up and may be asynchronous; the table
 * shows the median in milliseconds beside the goal. With `measured`, `run` gives the figure itself: the name says
 * of what, where it isn't milliseconds.
 * `node tools/bench.mjs WORD` runs only the files whose path holds the word.
 */
const [word = ""] = process.argv.slice(2);

const benchFiles = () =>
  ["packages", "renderer", "main", "e2e"]
    .flatMap((folder) =>
      readdirSync(`${root}${folder}`, { recursive: true }).map((path) => `${folder}/${path}`),
    )
    .filter((file) => file.endsWith(".bench.ts") && !file.includes("node_modules") && file.includes(word))
    .sort();

const compiled = async (file) => {
  const outDir = `${root}.cache/bench/${file.replaceAll("/", "-")}`;
  const vite = await import("vite");
  await vite.build({
    root,
    configFile: false,
    logLevel: "error",
    build: { ssr: `${root}${file}`, outDir, emptyOutDir: true, target: "node20", minify: false },
    ssr: { noExternal: [/^@quavrelle\//] },
  });
  return import(pathToFileURL(`${outDir}/${readdirSync(outDir).find((name) => name.endsWith(".js"))}`).href);
};

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

const measure = async ({ run, times = 15, measured }) => {
  const values = [];
  for (let i = measured ? 0 : -2; i < times; i++) {
    const start = performance.now();
    const result = await run();
    if (i >= 0) values.push(measured ? result : performance.now() - start);
  }
  return median(values);
};

await ensurePackages();
await ensureBrowser();
await build();

console.log(`${"".padEnd(64)} median ms    goal`);
for (const file of benchFiles()) {
  const { rows } = await compiled(file);
  for (const row of rows) {
    const value = await measure(row);
    const goal = row.goal === undefined ? "" : `< ${row.goal}`;
    const figure = value.toFixed(value < 10 ? 2 : 1);
    console.log(`${row.name.padEnd(64)} ${figure.padStart(9)} ${goal.padStart(7)}`);
  }
}
process.exit(0);
