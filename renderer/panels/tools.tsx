import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import {
  type Accent,
  type EditCommand,
  type HarmonicType,
  isStringNote,
  MAX_FRET,
  type NoteModel,
  type Ornament,
  type SlideOut,
  type Vibrato,
} from "@quavrelle/model";
import type { ReactNode } from "react";
import { type ActionContext, isActionAvailable, isActionOn, runAction } from "../actions/index.ts";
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
} from "../controls/index.ts";
import {
  chordAtCursor,
  leadingNotes,
  scoreStore,
  selectionNoteTargets,
  setChordAccent,
  setHarmonic,
  setOrnament,
  setSlideOut,
  setTrill,
  setVibrato,
} from "../editing/index.ts";

/** A technique that notes have or lack. */
export interface ToggleTool extends Tool {
  /** What a click does. */
  readonly run: () => unknown;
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
  /** The kind of each note that it changes, null for one without. */
  readonly kindsOf: (state: PaletteState) => readonly (string | null)[];
  readonly command: (kind: string | null) => EditCommand;
}

interface Tool {
  /** The menu's action that does the same, where there is one. */
  readonly action?: MenuActionId;
  readonly isOn: (state: PaletteState) => boolean;
  readonly label: MessageKey;
  readonly isAvailable: (state: PaletteState) => boolean;
  readonly icon: ReactNode;
}

export const dot: ToggleTool = {
  ...ofAction("note.dot"),
  label: "music.dot",
  icon: <b>•</b>,
};

export const doubleDot: ToggleTool = {
  ...ofAction("note.doubleDot"),
  label: "music.doubleDot",
  icon: <b>••</b>,
};

export const grace: ToggleTool = {
  ...ofAction("note.grace"),
  label: "music.technique.grace",
  icon: <IconGrace />,
};

export const tie: ToggleTool = {
  ...ofAction("note.tie"),
  label: "music.technique.tie",
  icon: <IconTie />,
};

export const hammerPull: ToggleTool = {
  ...ofAction("note.hammerPull"),
  label: "music.technique.hammerPull",
  icon: <IconHammerPull />,
};

const noteSlide = kindTool<SlideOut>({
  ...shownAs("note.slide"),
  label: "music.technique.slide",
  icon: <IconSlide />,
  usual: "shift",
  kinds: [
    { kind: "shift", label: "music.slide.shift" },
    { kind: "legato", label: "music.slide.legato" },
  ],
  kindOf: (note) => note.slide?.out,
  command: setSlideOut,
});

/** A held note slides where it ends. */
export const slide: KindTool = {
  ...noteSlide,
  kindsOf: (state) => leadingNotes(state).map((note) => note.slide?.out ?? null),
};

export const vibrato = kindTool<Vibrato>({
  ...shownAs("note.vibrato"),
  label: "music.technique.vibrato",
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
  ...ofAction("note.palmMute"),
  label: "music.technique.palmMute",
  icon: <IconPalmMute />,
};

export const letRing: ToggleTool = {
  ...ofAction("note.letRing"),
  label: "music.technique.letRing",
  icon: <IconLetRing />,
};

export const dead: ToggleTool = {
  ...ofAction("note.dead"),
  label: "music.technique.dead",
  icon: <IconDead />,
};

export const ghost: ToggleTool = {
  ...ofAction("note.ghost"),
  label: "music.technique.ghost",
  icon: <IconGhostNote />,
};

const noteAccent = kindTool<Accent>({
  ...shownAs("note.accent"),
  label: "music.technique.accent",
  icon: <IconAccent />,
  usual: "normal",
  kinds: [
    { kind: "normal", label: "music.technique.accent" },
    { kind: "heavy", label: "music.technique.heavyAccent", icon: <IconHeavyAccent /> },
    { kind: "tenuto", label: "music.technique.tenuto", icon: <IconTenuto /> },
  ],
  kindOf: (note) => note.accent,
  command: setChordAccent,
});

/** A chord has the accent that is drawn for it. */
export const accent: KindTool = {
  ...noteAccent,
  kindsOf: (state) => {
    const chord = chordAtCursor(state);
    return chord ? [chord.find((note) => note.accent)?.accent ?? null] : noteAccent.kindsOf(state);
  },
};

export const staccato: ToggleTool = {
  ...ofAction("note.staccato"),
  label: "music.technique.staccato",
  icon: <IconStaccato />,
};

export const tapping: ToggleTool = {
  ...ofAction("note.tapping"),
  label: "music.technique.tapping",
  icon: <IconTapping />,
};

export const harmonic = kindTool<HarmonicType>({
  ...shownAs("note.harmonic"),
  label: "music.technique.harmonic",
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
  isAvailable: (state) => !state.isPlaying && toggleTrill()(state) !== null,
  isOn: ({ notes: [note, another] }) => !another && note?.trill !== undefined,
  label: "panel.palette.trill",
  icon: <IconTrill />,
  run: () => scoreStore.apply(toggleTrill()),
};

export const ornament = kindTool<Ornament>({
  ...shownAs("note.ornament"),
  label: "music.technique.ornament",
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

/** Does what the action does. */
function ofAction(action: MenuActionId) {
  return { ...shownAs(action), run: () => runAction(action) };
}

/** On whenever the menu shows the action as checked, at rest whenever the menu does, and called by its keys. */
function shownAs(action: MenuActionId) {
  return {
    action,
    isAvailable: (state: PaletteState) => isActionAvailable(action, state),
    isOn: (state: PaletteState) => isActionOn(action, state),
  };
}

/** Checks one row of the table against the kinds that its command takes. */
function kindTool<Kind extends string>(
  tool: Omit<KindTool, "usual" | "kinds" | "kindsOf" | "command"> & {
    readonly usual: Kind;
    readonly kinds: readonly (KindTool["kinds"][number] & { readonly kind: Kind })[];
    readonly kindOf: (note: NoteModel) => Kind | undefined;
    readonly command: (kind: Kind | null) => EditCommand;
  },
): KindTool {
  return {
    ...tool,
    kindsOf: ({ notes }) => notes.map((note) => tool.kindOf(note) ?? null),
    command: (kind) => tool.command(kind as Kind | null),
  };
}

/** Takes the trill from the one selected string note, or gives it one: two frets up, as far as there are frets. */
function toggleTrill(): EditCommand {
  return (state) => {
    const [note, another] = selectionNoteTargets(state.model, state.selection).filter(isStringNote);
    if (!note || another) return null;
    const fret = Math.min(note.fret + 2, MAX_FRET);
    return setTrill(note.trill ? null : { fret, speed: "sixteenth" })(state);
  };
}

/** What the palette shows, and its tools work on. */
export interface PaletteState extends ActionContext {
  readonly notes: readonly NoteModel[];
}

export const readPaletteState = (context: ActionContext): PaletteState => ({
  ...context,
  notes: selectionNoteTargets(context.model, context.selection),
});
