const BULLETS = "•".repeat(12);

/** As much of a token as tells it from another. Short ones, written by hand, are not shown at all. */
export const maskToken = (token: string): string =>
  token.length < 16 ? BULLETS : `${token.slice(0, 4)}${BULLETS}${token.slice(-4)}`;

/** The text as a TOML basic string. */
export const tomlString = (text: string): string => {
  const escaped = text
    .replace(/["\\]/g, "\\$&")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: those are what TOML doesn't take as they are
    .replace(/[\x00-\x1f\x7f]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`);
  return `"${escaped}"`;
};

/** The command that makes the server known to Claude Code, in every project of the user. */
export const claudeCodeCommand = (url: string, token: string): string =>
  `claude mcp add --transport http -s user quavrelle ${url} -H "Authorization: Bearer ${token}"`;

/** What the ChatGPT desktop app and Codex need in their configuration file. */
export const codexConfigToml = (url: string, token: string): string =>
  [
    "[mcp_servers.quavrelle]",
    `url = ${tomlString(url)}`,
    `http_headers = { Authorization = ${tomlString(`Bearer ${token}`)} }`,
  ].join("\n");
