import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { build } from "./build.mjs";
import { root, runTool } from "./run.mjs";
import { ensureBrowser, ensurePackages, ensureTestPrograms } from "./setup.mjs";

const totals = { passed: 0, failed: 0, skipped: 0 };

const check = async (name, work) => {
  const good = await work;
  totals[good ? "passed" : "failed"] += 1;
  console.log(`${good ? "ok" : "FAILED"}: ${name}`);
};

const zero = (code) => code === 0;

/** Runs a project of Vitest and adds what it counted; a run that ends without a count has failed. */
const tests = async (project) => {
  const report = `${root}.cache/tests-${project}.json`;
  rmSync(report, { force: true });
  const code = await runTool("vitest", [
    "run",
    "--project",
    project,
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${report}`,
  ]);
  const counted = readCounts(report);
  totals.passed += counted.numPassedTests;
  totals.skipped += counted.numPendingTests + counted.numTodoTests;
  totals.failed += counted.numFailedTests || (code === 0 ? 0 : 1);
};

const readCounts = (report) => {
  try {
    return JSON.parse(readFileSync(report, "utf8"));
  } catch {
    return { numPassedTests: 0, numFailedTests: 1, numPendingTests: 0, numTodoTests: 0 };
  }
};

await ensurePackages();
await ensureTestPrograms();
await ensureBrowser();
mkdirSync(`${root}.cache`, { recursive: true });

await Promise.all([
  check("types", runTool("tsc", []).then(zero)),
  check("lint and format", runTool("biome", ["check"]).then(zero)),
  check("build", build()),
]);
await tests("unit");
await tests("page");
await tests("program");

const skipped = totals.skipped ? `, ${totals.skipped} skipped` : "";
console.log(`${totals.passed} passed, ${totals.failed} failed${skipped}`);
process.exit(totals.failed ? 1 : 0);
