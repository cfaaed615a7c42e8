import { readdirSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { expect, test } from "vitest";

const root = join(import.meta.dirname, "..");

/** Whatever may name a module: others, pages, and what builds them. */
const files = readdirSync(root, { recursive: true, encoding: "utf8" })
  .map((path) => path.replaceAll("\\", "/"))
  .filter((path) => /\.(tsx?|mjs|html|json)$/.test(path) && !/(^|\/)(node_modules|dist|\.\w+)\//.test(path));

/** The modules that a file names, from its own folder or from the root. A test alone is no use for its module. */
const namedIn = (path: string): readonly string[] => {
  const tested = path.replace(/\.(page\.|program\.)?test(?=\.tsx?$)/, "");
  const names = readFileSync(join(root, path), "utf8").matchAll(/["'`}]([\w@./-]+\.tsx?)\b/g);
  return Array.from(names, ([, name]) => [posix.join(posix.dirname(path), name!), posix.join(".", name!)])
    .flat()
    .filter((name) => name !== tested);
};

test("every module is used: a new pedal or mark stands in its table", () => {
  const named = new Set(files.flatMap(namedIn));
  const isEntry = (path: string) =>
    /\.(test|bench|config)\.tsx?$|\.d\.ts$|^packages\/kernel\/assembly\//.test(path);
  expect(files.filter((path) => /\.tsx?$/.test(path) && !isEntry(path) && !named.has(path))).toEqual([]);
});
