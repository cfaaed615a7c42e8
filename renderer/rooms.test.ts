/*
 * Holds the rooms, which are folders under `renderer`, to the order of the table in README.md. One
 * test turns that order into linter rules and compares them with `rooms.json`; the other reads the
 * sources as text and looks for names in a room's `index.ts` that no other room imports. Both take
 * the rooms from `readRooms`, so they depend on how the table is written.
 */
import { readdirSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";

/** The rooms of the table in README.md, in its order. */
async function readRooms(): Promise<readonly string[]> {
  const readme = await readFile(new URL("./README.md", import.meta.url), "utf8");
  // Only what stands before `| to change` is searched; without that text it is the whole README.
  const [table = ""] = readme.split("| to change");
  return Array.from(table.matchAll(/^\| `([^`]+)`/gm), ([, room]) => room!);
}

/** Refuses what the room imports of those below it. A room within a room, as `dialogs/frame`, stands for itself. */
function ruleFor(room: string, below: readonly string[], all: readonly string[]) {
  // For `dialogs` this gives `dialogs/frame`. Such inner rooms are left out of the outer room's
  // rule, and they stay allowed when the outer room is below but they are not.
  const within = (outer: string) => all.filter((other) => other.startsWith(`${outer}/`));
  return {
    includes: [
      `renderer/${room}/**`,
      ...within(room).map((inner) => `!renderer/${inner}/**`),
      "!**/*.test.*",
      "!**/testing/**",
    ],
    linter: {
      rules: {
        style: {
          noRestrictedImports: {
            level: "error",
            options: {
              patterns: [
                {
                  group: below.flatMap((other) => [
                    `../**/${other}/**`,
                    ...within(other)
                      .filter((inner) => !below.includes(inner))
                      .map((inner) => `!../**/${inner}/**`),
                  ]),
                  message: "A room knows only those above it in renderer/README.md.",
                },
              ],
            },
          },
        },
      },
    },
  };
}

test("the linter's rules follow the order of the rooms", async () => {
  const rooms = await readRooms();
  // The last room has none below it, so it needs no rule.
  const rules = rooms.slice(0, -1).map((room, index) => ruleFor(room, rooms.slice(index + 1), rooms));
  const lines = rules.map((rule) => JSON.stringify(rule)).join(",\n");
  await expect(`{"overrides":[\n${lines}\n]}\n`).toMatchFileSnapshot("rooms.json");
});

/** The names in the braces of an import or an export: `type Song, openSong as open` are Song and openSong. */
const namesIn = (braces: string): readonly string[] =>
  Array.from(braces.matchAll(/(?:^|,)\s*(?:type\s+)?(\w+)/g), ([, name]) => name!);

test("every name at a room's door is taken by another room", async () => {
  // Tests are among these files, so a name that only another room's test imports counts as taken.
  const files = readdirSync(import.meta.dirname, { recursive: true, encoding: "utf8" })
    .map((path) => path.replaceAll("\\", "/"))
    .filter((path) => /\.tsx?$/.test(path) && !path.includes("node_modules"));
  const taken = new Set(
    files.flatMap((path) => {
      const text = readFileSync(join(import.meta.dirname, path), "utf8");
      return Array.from(
        text.matchAll(/^import (?:type )?\{([^}]*)\} from "(\.[^"]+)"/gm),
        ([, names, from]) => {
          const door = join(dirname(path), from!).replaceAll("\\", "/");
          // Imports from under the same top folder don't count: `./pages.ts` in `print/main.ts`
          // becomes `print/pages.ts`, which begins with `print/`.
          return door.startsWith(`${path.split("/")[0]}/`)
            ? []
            : namesIn(names!).map((name) => `${door} ${name}`);
        },
      ).flat();
    }),
  );
  const offered = (await readRooms())
    .map((room) => `${room}/index.ts`)
    .filter((door) => files.includes(door))
    .flatMap((door) => {
      const text = readFileSync(join(import.meta.dirname, door), "utf8");
      return Array.from(text.matchAll(/\{([^}]*)\}/g), ([, names]) => namesIn(names!))
        .flat()
        .map((name) => `${door} ${name}`);
    });
  // If the patterns matched nothing, the list below would be empty and pass.
  expect(offered.length).toBeGreaterThan(100);
  expect(offered.filter((name) => !taken.has(name))).toEqual([]);
});
