export { bendOf } from "./bends.ts";
export { parseDiagramCollection } from "./chords.ts";
export { derivedShortName } from "./instrument.ts";
export { parseTransposePitch, trackTransposeIndex, transposeKey } from "./keys.ts";
export { type ArchiveImport, archiveToModel, type SideEntries, toModel } from "./song.ts";
export { initialSound, parseSounds, type Sound, soundId } from "./sounds.ts";
export { parseTempoValue, tempoMultiplier } from "./tempo.ts";
export { whammyOf } from "./whammies.ts";
