import {
  type CommandResult,
  isSameValue,
  type KeySignature,
  mapList,
  remember,
  resolveKeySignatures,
  resolveTimeSignatures,
  type SongModel,
  withField,
} from "@quavrelle/model";
import { type SongWithHistory, songsAround } from "../history.ts";
import type { Edited } from "../track-change.ts";
import { isWrittenElsewhere } from "./file-facts.ts";

/**
 * A new metre or key holds up to the next one, and all bars there are fitted to it. Those that get an old one back, like all behind
 * a single bar of 2/4, are as they were in it, unless somebody has changed them since.
 */
export const keepBarsBehind =
  (state: SongWithHistory, { label }: CommandResult) =>
  (before: SongModel, { model }: Edited): SongModel => {
    const signaturesOf = SIGNATURES[label];
    if (!signaturesOf) return model;
    const edits = songsAround(state, label);
    const signatureIn = ({ masterBars }: SongModel, index: number) => signaturesOf(masterBars)[index];
    const keep = <Bar extends { readonly keySignature?: KeySignature }>(
      bar: Bar,
      index: number,
      barsOf: (song: SongModel) => readonly Bar[] | undefined,
    ): Bar => {
      const signature = signatureIn(model, index);
      if (isSameValue(signatureIn(before, index), signature)) return bar;
      let old = barsOf(before)?.[index];
      for (const [earlier, later] of edits) {
        const bars = barsOf(later) ?? [];
        // Bars may have come or gone in front of it since then.
        const place = bars[index] === old ? index : bars.indexOf(old!);
        old = barsOf(earlier)?.[place];
        if (!old) return bar;
        if (isSameValue(signatureIn(earlier, place), signature))
          return withField(old, "keySignature", bar.keySignature);
      }
      return bar;
    };
    const kept = mapList(model, "masterBars", (bar, index) =>
      withField(
        keep(bar, index, (song) => song.masterBars),
        "timeSignature",
        bar.timeSignature,
      ),
    );
    return mapList(kept, "tracks", (track, trackIndex) => {
      const barsOf = ({ tracks }: SongModel) => {
        const old = tracks[trackIndex];
        return old && !isWrittenElsewhere(old, track) ? old.bars : undefined;
      };
      return mapList(track, "bars", (bar, index) => keep(bar, index, barsOf));
    });
  };

/** What holds in each bar, for the edits that set it. */
const SIGNATURES: Readonly<Record<string, typeof resolveTimeSignatures | typeof resolveKeySignatures>> = {
  "command.setTimeSignature": remember(resolveTimeSignatures),
  "command.setKeySignature": remember(resolveKeySignatures),
};
