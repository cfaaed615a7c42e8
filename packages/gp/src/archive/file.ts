import { readZipArchive, writeZip } from "../zip/index.ts";
import { deriveGpArchive, deriveGpxArchive, type GpArchive, GpArchiveError } from "./archive.ts";
import { gpxContainerKind, inflateBcfz, readBcfsFiles } from "./gpx.ts";

/** Takes the bytes of a .gp or .gpx file apart; which it is, they say themselves. Fails with a `GpError`. */
export async function readGpArchive(bytes: Uint8Array): Promise<GpArchive> {
  const kind = gpxContainerKind(bytes);
  if (kind === null) return deriveGpArchive(await readZipArchive(bytes));
  return deriveGpxArchive(readBcfsFiles(kind === "bcfz" ? inflateBcfz(bytes) : bytes));
}

/** The bytes of a .gp file, with every entry that nobody replaced as it was read. */
export async function writeGpArchive({ container }: GpArchive): Promise<Uint8Array> {
  if (container) return writeZip(container);
  throw new GpArchiveError(".gpx 由来のアーカイブは書き戻せない(.gp の種なし生成を使う)");
}
