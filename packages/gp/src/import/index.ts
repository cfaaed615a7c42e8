export { type ArchiveImport, archiveToModel, type SideEntries, toModel } from "./song.ts";
