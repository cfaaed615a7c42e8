import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { relative } from "node:path";
import { build } from "./build.mjs";
import { root, runTool } from "./run.mjs";
import { ensureBrowser, ensurePackages, missingForWindowTests } from "./setup.mjs";

const totals = { passed: 0, failed: 0, skipped: 0 };
/** What failed, said once more at the end: a long log is often read, or kept, from there. */
const failures = [];

const check = async (name, work) => {
  const good = await work;
  totals[good ? "passed" : "failed"] += 1;
  console.log(`${good ? "ok" : "FAILED"}: ${name}`);
  if (!good) failures.push(name);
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
  const named = counted.testResults.flatMap(failuresIn);
  failures.push(...named);
  if (code !== 0 && named.length === 0)
    failures.push(`${project} tests: no single one, see what they printed`);
};

/** A file that can't be loaded has no tests, but a message of its own. */
const failuresIn = ({ name, status, message, assertionResults }) => {
  const file = relative(root, name);
  const failed = assertionResults.filter((test) => test.status === "failed");
  if (failed.length === 0) return status === "failed" ? [`${file}\n${message}`] : [];
  return failed.map(({ fullName, failureMessages }) => `${file} > ${fullName}\n${failureMessages[0]}`);
};

const readCounts = (report) => {
  try {
    return JSON.parse(readFileSync(report, "utf8"));
  } catch {
    return { numPassedTests: 0, numFailedTests: 1, numPendingTests: 0, numTodoTests: 0, testResults: [] };
  }
};

await ensurePackages();
const windowTestsLack = await missingForWindowTests();
await ensureBrowser();
mkdirSync(`${root}.cache`, { recursive: true });

await Promise.all([
  check("types", runTool("tsc", []).then(zero)),
  check("lint and format", runTool("biome", ["check"]).then(zero)),
  check("build", build()),
]);
await tests("unit");
await tests("page");
if (!windowTestsLack) await tests("program");
// A run that decides what others get leaves nothing out.
else if (process.env.CI) await check(`tests of the window: ${windowTestsLack}`, false);

for (const failure of failures) console.log(`FAILED: ${failure}`);
if (windowTestsLack) console.log(`Left out: the tests of the window, since ${windowTestsLack}.`);
const skipped = totals.skipped ? `, ${totals.skipped} skipped` : "";
console.log(`${totals.passed} passed, ${totals.failed} failed${skipped}`);
process.exit(totals.failed ? 1 : 0);
