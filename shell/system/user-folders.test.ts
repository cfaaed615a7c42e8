import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";

test.runIf(process.platform === "linux")("the user's folders are those that the system names", async () => {
  const settings = mkdtempSync(join(tmpdir(), "settings-"));
  onTestFinished(() => rmSync(settings, { recursive: true }));
  writeFileSync(
    join(settings, "user-dirs.dirs"),
    '# written by the desktop\nXDG_DOCUMENTS_DIR="$HOME/Dokumente"\nXDG_MUSIC_DIR="/data/music"\n',
  );
  vi.stubEnv("XDG_CONFIG_HOME", settings);
  vi.resetModules();
  const { userFolders } = await import("./user-folders.ts");
  expect(await userFolders()).toEqual({
    desktop: join(homedir(), "Desktop"),
    documents: join(homedir(), "Dokumente"),
    music: "/data/music",
    downloads: join(homedir(), "Downloads"),
  });
  vi.resetModules();
});
