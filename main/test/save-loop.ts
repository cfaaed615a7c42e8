import { join } from "node:path";
import { atomicWriteFile, configureStagingDir, stagingDirFor } from "../files/atomic-write.ts";

/** Saves new versions of one document until it is killed. Each says its number twice, far apart. */
const [dataDir = "", document = ""] = process.argv.slice(2);
configureStagingDir(stagingDirFor(join(dataDir)));
for (let version = 1; ; version += 1) {
  const text = JSON.stringify({ first: version, filling: "x".repeat(200_000), last: version });
  await atomicWriteFile(document, text);
  if (version === 1) process.stdout.write("saved\n");
}
