import zlib from "node:zlib";

const u16 = (...values) => Buffer.from(Uint16Array.from(values).buffer);
const u32 = (...values) => Buffer.from(Uint32Array.from(values).buffer);

const version = 20;
const deflated = 8;
/** 1980-01-01, the first day that such archives know. */
const date = 0x21;

/** A zip archive of the files, by their names in it. The same files always give the same bytes. */
export const zip = (files) => {
  const entries = [];
  const directory = [];
  let offset = 0;
  for (const [path, given] of Object.entries(files)) {
    const [name, content] = [Buffer.from(path), Buffer.from(given)];
    const data = zlib.deflateRawSync(content);
    const about = Buffer.concat([
      u16(version, 0, deflated, 0, date),
      u32(zlib.crc32(content), data.length, content.length),
      u16(name.length, 0),
    ]);
    const entry = Buffer.concat([u32(0x04034b50), about, name, data]);
    entries.push(entry);
    directory.push(Buffer.concat([u32(0x02014b50), u16(version), about, u16(0, 0, 0), u32(0, offset), name]));
    offset += entry.length;
  }
  const list = Buffer.concat(directory);
  const count = directory.length;
  const end = [u32(0x06054b50), u16(0, 0, count, count), u32(list.length, offset), u16(0)];
  return Buffer.concat([...entries, list, ...end]);
};
