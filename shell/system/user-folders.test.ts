/*
 * Checks where the user's folders are found, with a settings file on Linux and a faked registry
 * query for Windows. Whatever the system doesn't name falls back to the usual English name in the
 * home folder. The module remembers its answer, so every test imports a fresh copy.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";

let settings: string;
let userFolders: typeof import("./user-folders.ts").userFolders;
beforeEach(async () => {
  settings = mkdtempSync(join(tmpdir(), "settings-"));
  onTestFinished(() => rmSync(settings, { recursive: true }));
  // Without this, the import would give the same module with the answer of an earlier test.
  vi.resetModules();
  ({ userFolders } = await import("./user-folders.ts"));
});
afterEach(() => vi.resetModules());

const usual = {
  desktop: join(homedir(), "Desktop"),
  documents: join(homedir(), "Documents"),
  music: join(homedir(), "Music"),
  downloads: join(homedir(), "Downloads"),
};

test.runIf(process.platform === "linux")("the user's folders are those that the system names", async () => {
  writeFileSync(
    join(settings, "user-dirs.dirs"),
    '# written by the desktop\nXDG_DOCUMENTS_DIR="$HOME/Dokumente"\nXDG_MUSIC_DIR="/data/music"\n',
  );
  vi.stubEnv("XDG_CONFIG_HOME", settings);
  expect(await userFolders()).toEqual({
    ...usual,
    documents: join(homedir(), "Dokumente"),
    music: "/data/music",
  });
});

/**
 * Covers a translated default entry, a lone percent sign that must stay, and two spaces within a
 * path. "Personal" is absent, so the documents folder falls back.
 */
const registry = `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders
    (По умолчанию)    REG_SZ    (значение не присвоено)
    {374DE290-123F-4565-9164-39C4925E467B}    REG_EXPAND_SZ    %USERPROFILE%\\Downloads
    Desktop    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive - Café 100%\\Рабочий стол
    My Music    REG_SZ    D:\\My  Music
`;

test("so they are on Windows, as soon as its registry answers", { tags: ["unix"] }, async () => {
  // Only the platform is replaced; everything else is still inherited from the real process.
  vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
  vi.stubEnv("SystemRoot", settings);
  vi.stubEnv("USERPROFILE", "C:\\Users\\Renée");
  const programs = join(settings, "System32");
  vi.stubEnv("PATH", `${programs}${delimiter}${process.env.PATH}`);
  mkdirSync(programs);
  const answer = (script: string) =>
    writeFileSync(join(programs, "reg.exe"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // Its output comes before the registry's in the same text and must be skipped.
  writeFileSync(join(programs, "chcp"), "#!/bin/sh\necho Active code page: $1\n", { mode: 0o755 });
  // A failed query gives the usual names but isn't remembered, so the second call asks again.
  answer("exit 1");
  expect(await userFolders()).toEqual(usual);
  writeFileSync(join(programs, "answer"), registry.replaceAll("\n", "\r\n"));
  answer("cat answer");
  expect(await userFolders()).toEqual({
    desktop: "C:\\Users\\Renée\\OneDrive - Café 100%\\Рабочий стол",
    documents: join(homedir(), "Documents"),
    music: "D:\\My  Music",
    downloads: "C:\\Users\\Renée\\Downloads",
  });
});
