import type { SongModel } from "@quavrelle/model";
import type { OfflineRenderRequest } from "../audio-output/index.ts";
import type { ReplaceOptions } from "../contracts/index.ts";

/** What the application does for AI clients. */
export interface WindowServices {
  /** Leaves the start screen, under which an edit would stay unseen. */
  showEditor(): void;
  /** Makes the song the open document, with nothing left over from the one before. */
  showDocument(song: SongModel, options: ReplaceOptions): void;
  /** Never rejects. */
  addRecentFile(path: string, title: string): Promise<void>;
  /** The open song as it is heard at the moment. */
  audioRenderRequest(): OfflineRenderRequest;
}
