import {
  type EditCommand,
  type EditState,
  FERMATA_TYPES,
  type FermataType,
  voiceAt,
  voiceBeatOffsetTicks,
} from "@quavrelle/model";
import { masterBarAtFocus, withField } from "../steps/index.ts";
import { changeFocusedMasterBar } from "./focused-master-bar.ts";

/** Where in its bar the beat under the cursor starts, in ticks; null when there is no such voice. */
export function focusedBeatOffset({ model, selection: { focus } }: EditState): number | null {
  const voice = voiceAt(model, focus);
  return voice ? voiceBeatOffsetTicks(voice.beats, focus.beatIndex) : null;
}

/** The fermata that all beats share which start together with the one under the cursor. */
export function focusedFermata(state: EditState): FermataType | null {
  const offset = focusedBeatOffset(state);
  const { fermata = [] } = masterBarAtFocus(state)?.masterBar ?? {};
  return fermata.find((entry) => entry.offset === offset)?.type ?? null;
}

/** Gives the beat under the cursor a fermata, for all tracks; null removes it. */
export const setFermata =
  (type: FermataType | null): EditCommand =>
  (state) => {
    const offset = focusedBeatOffset(state);
    if (offset === null || focusedFermata(state) === type) return null;
    return changeFocusedMasterBar(state, "command.fermata", (masterBar) => {
      const others = (masterBar.fermata ?? []).filter((entry) => entry.offset !== offset);
      const fermatas = type ? [...others, { offset, type }].sort((a, b) => a.offset - b.offset) : others;
      return withField(masterBar, "fermata", fermatas.length > 0 ? fermatas : null);
    });
  };

/** The next longer fermata; none after the longest. */
export const cycleFermata = (): EditCommand => (state) => {
  const current = focusedFermata(state);
  const next = FERMATA_TYPES[current ? FERMATA_TYPES.indexOf(current) + 1 : 0];
  return setFermata(next ?? null)(state);
};
