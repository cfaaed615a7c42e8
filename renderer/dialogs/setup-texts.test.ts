import { expect, test } from "vitest";
import { claudeCodeCommand, codexConfigToml, maskToken, tomlString } from "./ai-client-settings.tsx";

test.each([
  ["a made one shows its ends", "abcd0123456789-_wxyz", "abcd••••••••••••wxyz"],
  ["a short one shows nothing", "my-own-secret", "••••••••••••"],
])("token: %s", (_, token, masked) => expect(maskToken(token)).toBe(masked));

test("quotes, backslashes and control characters are escaped in TOML", () => {
  expect(tomlString('a"b\\c\n\x7f é')).toBe('"a\\"b\\\\c\\u000a\\u007f é"');
});

test("what clients are told", () => {
  const url = "http://127.0.0.1:4747/mcp";
  expect(claudeCodeCommand(url, "T")).toBe(
    `claude mcp add --transport http -s user quavrelle ${url} -H "Authorization: Bearer T"`,
  );
  expect(codexConfigToml(url, "T")).toBe(
    `[mcp_servers.quavrelle]\nurl = "${url}"\nhttp_headers = { Authorization = "Bearer T" }`,
  );
});
