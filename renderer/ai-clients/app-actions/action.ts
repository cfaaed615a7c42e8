import type { ToolPayload } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";

export interface ExportAction {
  readonly kind: "exportGp" | "exportMidi" | "exportAudio";
  readonly path: string;
  /** An existing file may be replaced. */
  readonly overwrite: boolean;
}

/** What acts on files or on the whole document, and so is no edit. */
export type AppAction =
  { readonly kind: "save" } | ExportAction | { readonly kind: "replaceDocument"; readonly song: SongModel };

export interface AppActionResult {
  readonly ok: boolean;
  readonly message: string;
  readonly data?: Readonly<Record<string, unknown>>;
}

/** The answer when nothing was done. */
export const refused = (
  reason: string,
  message: string,
  more?: Readonly<Record<string, unknown>>,
): AppActionResult => ({ ok: false, message, data: { reason, ...more } });

export const appPayload = ({ ok, message, data }: AppActionResult): ToolPayload => ({
  text: message,
  isError: !ok,
  data: { ok, ...data },
});
