import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";

/** The rooms of the table in README.md, in its order. */
async function readRooms(): Promise<readonly string[]> {
  const readme = await readFile(new URL("./README.md", import.meta.url), "utf8");
  const [table = ""] = readme.split("| to change");
  return Array.from(table.matchAll(/^\| `([^`]+)`/gm), ([, room]) => room!);
}

/** Refuses what the room imports of those below it. A room within a room, as `dialogs/frame`, stands for itself. */
function ruleFor(room: string, below: readonly string[], all: readonly string[]) {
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
  const rules = rooms.slice(0, -1).map((room, index) => ruleFor(room, rooms.slice(index + 1), rooms));
  const lines = rules.map((rule) => JSON.stringify(rule)).join(",\n");
  await expect(`{"overrides":[\n${lines}\n]}\n`).toMatchFileSnapshot("rooms.json");
});
