import type { ConversionWarning } from "@quavrelle/model";
import { createPageStore } from "./page-store.ts";
import { playbackStore } from "./playback-store.ts";

/** The window's dialogs, of which one is open at a time, and what each is opened with. */
export interface DialogProps {
  bend: object;
  whammy: object;
  tuplet: object;
  section: object;
  timeKey: object;
  tuning: object;
  trackProps: { readonly trackIndex: number };
  deleteTrack: { readonly trackIndex: number; readonly name: string };
  pdf: object;
  /** What a .gp file can't hold; at least one. */
  exportGp: { readonly warnings: readonly ConversionWarning[]; readonly onConfirm: () => void };
  about: object;
  settings: { readonly tab: SettingsTab };
  licenses: object;
  /** Closing leads back to where it was opened. */
  calibration: { readonly origin: "palette" | "settings" };
  tuner: object;
  record: object;
}

export type SettingsTab = "general" | "display" | "audio" | "integration" | "shortcuts";

type DialogId = keyof DialogProps;

type OpenDialog = {
  readonly [Id in DialogId]: { readonly id: Id; readonly props: DialogProps[Id] };
}[DialogId];

interface DialogFields {
  readonly open: OpenDialog | null;
  /** Everything that stands over the window now, questions included, the topmost last. */
  readonly standing: readonly symbol[];
  /** How many more are on their way: nothing is to be seen of them yet. */
  readonly coming: number;
}

export const dialogStore = createPageStore<DialogFields, object>(
  { open: null, standing: [], coming: 0 },
  () => ({}),
);

/** Opens the dialog in place of an open one; nothing happens while the song plays that it would edit. */
export function openDialog<Id extends DialogId>(id: Id, ...[props]: PropsToGive<Id>): void {
  if (!canOpenDialog(id, playbackStore.getState().isPlaying)) return;
  dialogStore.setState({ open: { id, props: props ?? {} } as OpenDialog });
}

type PropsToGive<Id extends DialogId> = keyof DialogProps[Id] extends never ? [] : [props: DialogProps[Id]];

/** The song can't be edited while it plays, so these stay closed then. */
const EDIT_THE_SONG: ReadonlySet<DialogId> = new Set([
  "bend",
  "whammy",
  "tuplet",
  "section",
  "timeKey",
  "tuning",
  "trackProps",
  "deleteTrack",
]);

const canOpenDialog = (id: DialogId, isPlaying: boolean): boolean => !(isPlaying && EDIT_THE_SONG.has(id));

/** Closes the open dialog. A calibration that was begun in the settings leads back to them. */
export function closeDialog(): void {
  const { open } = dialogStore.getState();
  dialogStore.setState({ open: null });
  if (open?.id === "calibration" && open.props.origin === "settings")
    openDialog("settings", { tab: "audio" });
}

/** Keeps keys and menus from reaching past `thing`, as they don't reach past a dialog. Gives the function that ends it. */
export function standOver(thing: symbol): () => void {
  dialogStore.setState(({ standing }) => ({ standing: [...standing, thing] }));
  return () =>
    dialogStore.setState(({ standing }) => ({ standing: standing.filter((other) => other !== thing) }));
}

/** Waits for what leads to a dialog: keys that are pressed before it stands are meant for nobody else. */
export async function beforeDialog<Result>(preparation: Promise<Result>): Promise<Result> {
  const count = (change: number) => dialogStore.setState(({ coming }) => ({ coming: coming + change }));
  count(1);
  try {
    return await preparation;
  } finally {
    count(-1);
  }
}

/** Whether anything stands over the window that keys and menus must not reach past, or soon will. */
export const isDialogOpen = ({ open, standing, coming }: DialogFields = dialogStore.getState()): boolean =>
  open !== null || standing.length > 0 || coming > 0;
