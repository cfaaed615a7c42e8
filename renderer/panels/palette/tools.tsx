import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type {
  Accent,
  EditCommand,
  HarmonicType,
  NoteModel,
  Ornament,
  SlideOut,
  Vibrato,
} from "@quavrelle/model";
import type { ReactNode } from "react";
import {
  isActionOn,
  setAccent,
  setHarmonic,
  setOrnament,
  setSlideOut,
  setVibrato,
  toggleDead,
  toggleDot,
  toggleDoubleDot,
  toggleGhost,
  toggleGrace,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleStaccato,
  toggleTapping,
  toggleTie,
} from "../../editing/index.ts";
import {
  IconAccent,
  IconDead,
  IconGhostNote,
  IconGrace,
  IconHammerPull,
  IconHarmonic,
  IconHeavyAccent,
  IconLetRing,
  IconOrnament,
  IconPalmMute,
  IconSlide,
  IconStaccato,
  IconTapping,
  IconTenuto,
  IconTie,
  IconTrill,
  IconVibrato,
  IconWideVibrato,
} from "../../icons/index.ts";
import type { Need, PaletteState } from "./palette-state.ts";
import { toggleTrill } from "./toggle-trill.ts";

interface Tool {
  readonly isOn: (state: PaletteState) => boolean;
  readonly label: MessageKey;
  /** What must be there for the tool to work. */
  readonly needs: Need;
  readonly icon: ReactNode;
}

/** On whenever the menu shows the action as checked. */
const isActionNow = (id: MenuActionId) => (state: PaletteState) => isActionOn(id, state);

/** A technique that notes have or lack. */
export interface ToggleTool extends Tool {
  readonly command: () => EditCommand;
}

/** A technique of several kinds. The button gives the usual one, its menu all of them. */
export interface KindTool extends Tool {
  readonly usual: string;
  readonly kinds: readonly {
    readonly kind: string;
    readonly label: MessageKey;
    /** Shown on the button while all notes have this kind. */
    readonly icon?: ReactNode;
  }[];
  readonly kindOf: (note: NoteModel) => string | undefined;
  readonly command: (kind: string | null) => EditCommand;
}

/** Checks one row of the table against the kinds that its command takes. */
const kindTool = <Kind extends string>(
  tool: Omit<KindTool, "usual" | "kinds" | "kindOf" | "command"> & {
    readonly usual: Kind;
    readonly kinds: readonly (KindTool["kinds"][number] & { readonly kind: Kind })[];
    readonly kindOf: (note: NoteModel) => Kind | undefined;
    readonly command: (kind: Kind | null) => EditCommand;
  },
): KindTool => ({ ...tool, command: (kind) => tool.command(kind as Kind | null) });

export const dot: ToggleTool = {
  isOn: isActionNow("note.dot"),
  label: "music.dot",
  needs: "beat",
  icon: <b>•</b>,
  command: toggleDot,
};
export const doubleDot: ToggleTool = {
  isOn: isActionNow("note.doubleDot"),
  label: "music.doubleDot",
  needs: "beat",
  icon: <b>••</b>,
  command: toggleDoubleDot,
};
export const grace: ToggleTool = {
  isOn: isActionNow("note.grace"),
  label: "music.technique.grace",
  needs: "graceOrBeat",
  icon: <IconGrace />,
  command: toggleGrace,
};

export const tie: ToggleTool = {
  isOn: isActionNow("note.tie"),
  label: "music.technique.tie",
  needs: "notes",
  icon: <IconTie />,
  command: toggleTie,
};
export const hammerPull: ToggleTool = {
  isOn: isActionNow("note.hammerPull"),
  label: "music.technique.hammerPull",
  needs: "stringNotes",
  icon: <IconHammerPull />,
  command: toggleHammerPull,
};
export const slide = kindTool<SlideOut>({
  isOn: isActionNow("note.slide"),
  label: "music.technique.slide",
  needs: "stringNotes",
  icon: <IconSlide />,
  usual: "shift",
  kinds: [
    { kind: "shift", label: "music.slide.shift" },
    { kind: "legato", label: "music.slide.legato" },
  ],
  kindOf: (note) => note.slide?.out,
  command: setSlideOut,
});
export const vibrato = kindTool<Vibrato>({
  isOn: isActionNow("note.vibrato"),
  label: "music.technique.vibrato",
  needs: "pitchedNotes",
  icon: <IconVibrato />,
  usual: "slight",
  kinds: [
    { kind: "slight", label: "music.technique.vibrato" },
    { kind: "wide", label: "music.technique.wideVibrato", icon: <IconWideVibrato /> },
  ],
  kindOf: (note) => note.vibrato,
  command: setVibrato,
});

export const palmMute: ToggleTool = {
  isOn: isActionNow("note.palmMute"),
  label: "music.technique.palmMute",
  needs: "notes",
  icon: <IconPalmMute />,
  command: togglePalmMute,
};
export const letRing: ToggleTool = {
  isOn: isActionNow("note.letRing"),
  label: "music.technique.letRing",
  needs: "notes",
  icon: <IconLetRing />,
  command: toggleLetRing,
};
export const dead: ToggleTool = {
  isOn: isActionNow("note.dead"),
  label: "music.technique.dead",
  needs: "notes",
  icon: <IconDead />,
  command: toggleDead,
};
export const ghost: ToggleTool = {
  isOn: isActionNow("note.ghost"),
  label: "music.technique.ghost",
  needs: "notes",
  icon: <IconGhostNote />,
  command: toggleGhost,
};
export const accent = kindTool<Accent>({
  isOn: isActionNow("note.accent"),
  label: "music.technique.accent",
  needs: "notes",
  icon: <IconAccent />,
  usual: "normal",
  kinds: [
    { kind: "normal", label: "music.technique.accent" },
    { kind: "heavy", label: "music.technique.heavyAccent", icon: <IconHeavyAccent /> },
    { kind: "tenuto", label: "music.technique.tenuto", icon: <IconTenuto /> },
  ],
  kindOf: (note) => note.accent,
  command: setAccent,
});
export const staccato: ToggleTool = {
  isOn: isActionNow("note.staccato"),
  label: "music.technique.staccato",
  needs: "notes",
  icon: <IconStaccato />,
  command: toggleStaccato,
};

export const tapping: ToggleTool = {
  isOn: isActionNow("note.tapping"),
  label: "music.technique.tapping",
  needs: "notes",
  icon: <IconTapping />,
  command: toggleTapping,
};
export const harmonic = kindTool<HarmonicType>({
  isOn: isActionNow("note.harmonic"),
  label: "music.technique.harmonic",
  needs: "stringNotes",
  icon: <IconHarmonic />,
  usual: "natural",
  kinds: [
    { kind: "natural", label: "music.harmonic.natural" },
    { kind: "artificial", label: "music.harmonic.artificial" },
    { kind: "pinch", label: "music.harmonic.pinch" },
    { kind: "tap", label: "music.harmonic.tap" },
    { kind: "semi", label: "music.harmonic.semi" },
  ],
  kindOf: (note) => note.harmonic?.type,
  command: setHarmonic,
});
export const trill: ToggleTool = {
  isOn: ({ stringNotes: [note, another] }) => !another && note?.trill !== undefined,
  label: "panel.palette.trill",
  needs: "oneStringNote",
  icon: <IconTrill />,
  command: toggleTrill,
};
export const ornament = kindTool<Ornament>({
  isOn: isActionNow("note.ornament"),
  label: "music.technique.ornament",
  needs: "notes",
  icon: <IconOrnament />,
  usual: "turn",
  kinds: [
    { kind: "invertedTurn", label: "music.ornament.invertedTurn" },
    { kind: "turn", label: "music.ornament.turn" },
    { kind: "upperMordent", label: "music.ornament.upperMordent" },
    { kind: "lowerMordent", label: "music.ornament.lowerMordent" },
  ],
  kindOf: (note) => note.ornament,
  command: setOrnament,
});
