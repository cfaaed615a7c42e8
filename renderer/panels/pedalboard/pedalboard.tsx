/*
 * Lays out the panel: a head with scope, presets and output readout, and below it the row of
 * pedals with its cables. PedalboardPanel gets the shown board from useShownBoard and passes the
 * view and its chain down, so the parts below keep no copy. Edits leave through editShownBoard,
 * replaceShownBoard or setPedalboard and come back as a new view. A board that isn't editable
 * loses its preset controls, and its pedals become read-only. User presets and the defaults for
 * each sound live in pedalboardStore.
 */
import { getIpcClient } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { PedalSlotModel } from "@quavrelle/model";
import { type ComponentProps, type CSSProperties, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useStore } from "zustand";
import {
  ConfirmDialog,
  IconPlus,
  MenuAnchor,
  PromptDialog,
  Select,
  Tooltip,
  useDragReorder,
} from "../../controls/index.ts";
import { scoreStore } from "../../editing/index.ts";
import {
  chainForBoard,
  createFactoryPresets,
  createPedalDefinition,
  defaultModelOf,
  gainToDb,
  LEVEL_METER_SCALE,
  matchPreset,
  PEDAL_CATEGORIES,
  type PedalChain,
  parsePresetFile,
  pedalboardStore,
  serializePresetFile,
  setPedalboard,
} from "../../sound/index.ts";
import { detailOf, getTranslator, playbackStore, trackLabel, useT, windowStore } from "../../state/index.ts";
import { PatchCableLayer } from "./cables.tsx";
import { PedalCard } from "./pedal-card.tsx";
import {
  type BoardSource,
  editShownBoard,
  type PedalboardPanelView,
  replaceShownBoard,
  useHeardBoard,
  useShownBoard,
} from "./shown-board.ts";

/** The pedals that the focused track plays through. */
export function PedalboardPanel() {
  useHeardBoard();
  const view = useShownBoard();
  const chain = chainForBoard(view.board);
  return (
    <div className="pedalboard">
      <div className="board-head">
        <ScopeControls view={view} chain={chain} />
        {view.editable && <PresetControls chain={chain} />}
        <OutputReadout />
      </div>
      <PedalRow chain={chain} readOnly={!view.editable} />
    </div>
  );
}

interface PedalRowProps {
  readonly chain: PedalChain;
  readonly readOnly: boolean;
}

/** The pedals on the floor, in the order in which the signal runs through them. */
function PedalRow({ chain, readOnly }: PedalRowProps) {
  const row = useRef<HTMLDivElement>(null);
  // The drag hook deals in indexes, while the edit names the pedal by its id. An index with no
  // pedal behind it is ignored.
  const { dragProps, dragIndex, overIndex } = useDragReorder((from, to) => {
    const pedal = chain[from];
    if (pedal) editShownBoard({ kind: "move", slotId: pedal.id, targetIndex: to });
  });
  const add = (slot: PedalSlotModel) => {
    // flushSync has the new card in the document before the next line runs, so scrollWidth already
    // includes it. Without it the row would scroll to its old end and could leave the new pedal
    // out of sight. The browser caps scrollLeft at the furthest possible position.
    flushSync(() => editShownBoard({ kind: "add", slot }));
    row.current!.scrollLeft = row.current!.scrollWidth;
  };
  // PatchCableLayer measures its parent element, so it has to stay a direct child of this div. Its
  // key is made of the pedal ids in order: adding, removing or moving a pedal hangs the cables
  // anew, while turning a knob leaves the key as it is.
  return (
    <div ref={row} className={readOnly ? "pedal-row is-read-only" : "pedal-row"}>
      <PatchCableLayer chainKey={chain.map(({ id }) => id).join(",")} dimmed={dragIndex !== null} />
      {chain.map((pedal, index) => (
        <PedalCard
          key={pedal.id}
          pedal={pedal}
          readOnly={readOnly}
          dragProps={readOnly ? undefined : dragProps(index)}
          isDragging={index === dragIndex}
          isDropTarget={index === overIndex && index !== dragIndex}
        />
      ))}
      <AddPedal disabled={readOnly} onAdd={add} />
    </div>
  );
}

interface AddPedalProps {
  readonly disabled: boolean;
  readonly onAdd: (pedal: PedalSlotModel) => void;
}

function AddPedal({ disabled, onAdd }: AddPedalProps) {
  const { t } = useT();
  return (
    <MenuAnchor
      label={t("pedal.add.menu")}
      items={PEDAL_CATEGORIES.map((category) => ({
        key: category,
        label: t(defaultModelOf(category).brand.nameKey),
        // Called when the entry is chosen, not while rendering, so each choice creates its own
        // slot.
        onSelect: () => onAdd(createPedalDefinition(category)),
      }))}
    >
      {(trigger) => (
        <button type="button" className="pedal-add" disabled={disabled} {...trigger}>
          <IconPlus />
          {t("pedal.add.button")}
        </button>
      )}
    </MenuAnchor>
  );
}

interface ScopeControlsProps {
  readonly view: PedalboardPanelView;
  readonly chain: PedalChain;
}

/** Whose board is shown, and what can be done with it as a whole. */
function ScopeControls({ view, chain }: ScopeControlsProps) {
  const { t } = useT();
  // Asks whether there is an entry, not what it holds, so a default with an empty chain counts as
  // well.
  const hasAppDefault = useStore(pedalboardStore, ({ soundDefaults }) => view.sound in soundDefaults);
  const sound = t(`sound.${view.sound}`);
  return (
    <>
      <ScopeSelect sound={sound} />
      <OwnBoardButton view={view} sound={sound} />
      {view.editable && (
        <HeadButton
          hint={t("pedal.scope.setAppDefaultTooltip", { sound })}
          onClick={() => pedalboardStore.setSoundDefault(view.sound, chain)}
        >
          {t("pedal.scope.setAppDefault")}
        </HeadButton>
      )}
      {hasAppDefault && (
        <HeadButton
          hint={t("pedal.scope.resetAppDefaultTooltip", { sound })}
          onClick={() => pedalboardStore.clearSoundDefault(view.sound)}
        >
          {t("pedal.scope.resetAppDefault")}
        </HeadButton>
      )}
      {!(view.editable && view.isHeard) && <InheritedNote view={view} sound={sound} />}
    </>
  );
}

function ScopeSelect({ sound }: { readonly sound: string }) {
  const translator = useT();
  const { t } = translator;
  const scopeKind = useStore(pedalboardStore, (state) => state.scopeKind);
  const trackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const track = useStore(scoreStore, (state) => state.model.tracks[trackIndex]);
  // The focus may point at no track; the option then gets an empty name instead of failing.
  const name = track ? trackLabel(translator, track, trackIndex) : "";
  return (
    <Select
      ariaLabel={t("pedal.scope.label")}
      value={scopeKind}
      onChange={pedalboardStore.setScopeKind}
      options={[
        { value: "song", label: t("pedal.scope.songSound", { sound }) },
        { value: "track", label: t("pedal.scope.track", { name }) },
      ]}
    />
  );
}

interface BoardTextProps {
  readonly view: PedalboardPanelView;
  readonly sound: string;
}

/** Gives a track a board of its own, or takes away the one that the track or the song has. */
function OwnBoardButton({ view: { scope, hasOwnBoard, seed }, sound }: BoardTextProps) {
  const { t } = useT();
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  // A song sound without a board has nothing to take back, and none is forked here: the first edit
  // of a pedal creates it.
  if (scope.kind === "song" && !hasOwnBoard) return null;
  // Three cases are left: a song board to revert, a track's own board to revert, or a track
  // without one, which can get its own. The key picks both the words and the tooltip.
  const key = scope.kind === "song" ? "revertSong" : hasOwnBoard ? "revert" : "fork";
  // Passing undefined to setPedalboard takes the board away; otherwise the seed's chain becomes
  // the track's own. This goes straight to the score, and so it is disabled during playback, when
  // changes to pedals are held back until the stop.
  return (
    <HeadButton
      className="btn"
      hint={t(`pedal.scope.${key}Tooltip`, { sound })}
      disabled={isPlaying}
      onClick={() => scoreStore.apply(setPedalboard(scope, hasOwnBoard ? undefined : { chain: seed.chain }))}
    >
      {t(`pedal.scope.${key}`)}
    </HeadButton>
  );
}

/**
 * A source without an entry here gives no note.
 */
const INHERITED_NOTES: Readonly<Partial<Record<BoardSource, MessageKey>>> = {
  song: "pedal.scope.inheritedSong",
  app: "pedal.scope.inheritedApp",
  factory: "pedal.scope.inheritedFactory",
};

/** Why the shown board can't be edited here, or isn't heard. */
function InheritedNote({ view: { scope, inheritedFrom, isHeard }, sound }: BoardTextProps) {
  const { t } = useT();
  // ScopeControls shows this note unless the board is both editable and heard. A song board that
  // is heard can therefore get here only because it isn't editable.
  const songNote = isHeard ? "pedal.scope.noSongBoard" : "pedal.scope.notHeard";
  const key = scope.kind === "song" ? songNote : INHERITED_NOTES[inheritedFrom];
  const note = key && t(key, { sound });
  return (
    note && (
      <Tooltip label={note} describeOnly>
        <span className="board-note">{note}</span>
      </Tooltip>
    )
  );
}

/** Puts a whole board together at one stroke, and keeps the user's own. */
function PresetControls({ chain }: { readonly chain: PedalChain }) {
  const { t } = useT();
  const userPresets = useStore(pedalboardStore, (state) => state.userPresets);
  // React calls the function for the first render only, so the same preset objects serve as option
  // values in the later ones.
  const [factoryPresets] = useState(createFactoryPresets);
  const [question, setQuestion] = useState<"save" | "delete" | null>(null);
  const [error, setError] = useState<string | null>(null);
  // A board that matches no preset leaves the select on its placeholder, which reads as edited.
  const current = matchPreset(chain, [...factoryPresets, ...userPresets]);
  // Compared as an object, not by name, because a user's preset may be called the same as a
  // factory one. Undefined for a factory preset or an edited board, which hides the delete button.
  const own = userPresets.find((preset) => preset === current);
  // The board can change while the question is open and then no longer match. Setting state during
  // rendering makes React start over at once, and the condition is false the second time, so it
  // doesn't loop. Without the reset the question would pop up again as soon as a user's preset
  // matched.
  if (question === "delete" && !own) setQuestion(null);

  // Each copy gets a new id, so a preset put on several boards never shares slot ids between them.
  // The preset's own objects stay untouched.
  const copyToBoard = (preset: PedalChain) =>
    replaceShownBoard({ chain: preset.map((pedal) => ({ ...pedal, id: crypto.randomUUID() })) });

  // The old message goes first, so that it doesn't stand there while a file dialog is open.
  // Failures have to come back as the result of run: a rejection would skip the second setError.
  async function exchange(run: () => Promise<string | null>) {
    setError(null);
    setError(await run());
  }

  // Groups without options are dropped, so the user's heading appears with the first saved preset.
  // Export likewise waits for one, while import is offered from the start.
  return (
    <>
      <span className="gap" />
      <Select
        className="preset-select"
        ariaLabel={t("pedal.preset.label")}
        placeholder={t("pedal.preset.editing")}
        value={current}
        onChange={(preset) => preset && copyToBoard(preset.chain)}
        groups={[
          {
            label: t("pedal.preset.groupFactory"),
            options: factoryPresets.map((preset) => ({ value: preset, label: t(preset.nameKey) })),
          },
          {
            label: t("pedal.preset.groupUser"),
            options: userPresets.map((preset) => ({ value: preset, label: preset.name })),
          },
        ].filter(({ options }) => options.length > 0)}
      />
      <HeadButton hint={t("pedal.preset.saveTooltip")} onClick={() => setQuestion("save")}>
        {t("pedal.preset.save")}
      </HeadButton>
      {own && (
        <HeadButton hint={t("pedal.preset.deleteTooltip")} onClick={() => setQuestion("delete")}>
          {t("pedal.preset.delete")}
        </HeadButton>
      )}
      {userPresets.length > 0 && (
        <HeadButton hint={t("pedal.preset.exportTooltip")} onClick={() => exchange(exportPresets)}>
          {t("pedal.preset.export")}
        </HeadButton>
      )}
      <HeadButton hint={t("pedal.preset.importTooltip")} onClick={() => exchange(importPresets)}>
        {t("pedal.preset.import")}
      </HeadButton>
      {error && (
        <span className="board-error" role="alert">
          {error}
        </span>
      )}
      {question === "save" && (
        <PromptDialog
          title={t("pedal.preset.saveTitle")}
          label={t("pedal.preset.nameLabel")}
          initialValue={own?.name ?? ""}
          onConfirm={(name) => {
            // Stores the chain as it is shown now, with any changes made since a preset was
            // chosen.
            pedalboardStore.saveUserPreset(name, chain);
            setQuestion(null);
          }}
          onCancel={() => setQuestion(null)}
        />
      )}
      {question === "delete" && own && (
        <ConfirmDialog
          danger
          title={t("pedal.preset.deleteTitle")}
          message={t("pedal.preset.deleteConfirm", { name: own.name })}
          confirmLabel={t("pedal.preset.delete")}
          onConfirm={() => {
            pedalboardStore.deleteUserPreset(own.name);
            setQuestion(null);
          }}
          onCancel={() => setQuestion(null)}
        />
      )}
    </>
  );
}

/** The meter is full at an RMS of a third, and 60 dB below that there is nothing to read. */
const FULL_SCALE = 3;
/**
 * A third divided by 1000, as 20 * log10(1000) is 60.
 */
const LOWEST_LEVEL = 1 / 3000;

/** How loud the engine is, and how late. */
function OutputReadout() {
  const { t } = useT();
  const latency = useStore(windowStore, (state) => state.latency);
  const level = useStore(pedalboardStore, (state) => state.outputLevel);
  // Capped at 1 and rounded to hundredths, so tiny changes of the level leave the style as it is.
  const fill = Math.min(100, Math.round(level * LEVEL_METER_SCALE)) / 100;
  // A level of a third becomes 1 and reads 0.0. The dash for the lowest levels also keeps silence
  // from reading as minus infinity.
  const decibels = level > LOWEST_LEVEL ? gainToDb(level * FULL_SCALE).toFixed(1) : "—";
  // Turns seconds into whole milliseconds. Just the base and output latency count, and a dash
  // stands in until a latency is known.
  const milliseconds = latency ? Math.round((latency.baseLatency + latency.outputLatency) * 1000) : "—";
  return (
    <>
      <Tooltip label={t("pedal.meter.tooltip")}>
        <span className="out-meters" role="img" style={{ "--level": fill } as CSSProperties}>
          <i className="meter" />
          <i className="meter" />
        </span>
      </Tooltip>
      <span className="readout">
        {decibels} {t("pedal.meter.readoutSuffix", { latency: milliseconds })}
      </span>
    </>
  );
}

/**
 * The type is left out because the button sets it to "button" itself; the HTML default would
 * submit a surrounding form. A className given here replaces "btn-quiet" and isn't added to it.
 */
interface HeadButtonProps extends Omit<ComponentProps<"button">, "type"> {
  /** What pressing it does, in a sentence. */
  hint: string;
}

/** A button with words on the panel's head. */
const HeadButton = ({ hint, className = "btn-quiet", ...button }: HeadButtonProps) => (
  <Tooltip label={hint} describeOnly>
    <button type="button" className={className} {...button} />
  </Tooltip>
);

/*
 * The user's presets out of the window and back. Both give what to tell the user: null when all went well, or when
 * the user changed their mind.
 */

const fileFilters = () => [{ name: getTranslator().t("pedal.preset.fileFilter"), extensions: ["json"] }];

/**
 * Runs outside of rendering, where the useT hook can't be called, so it fetches the translator at
 * the moment of the failure.
 */
const describeFailure = (
  key: "app.error.saveFailed" | "pedal.preset.importError.read",
  error: unknown,
): string => getTranslator().t(key, { detail: detailOf(error) });

async function exportPresets(): Promise<string | null> {
  // Read from the store at the click, so the file holds the presets of that moment and not those
  // of an earlier render.
  const text = serializePresetFile(pedalboardStore.getState().userPresets);
  try {
    // The result isn't looked at, so a closed dialog and a written file both end in null. Only a
    // rejection is reported.
    await getIpcClient().dialog.saveFile({
      defaultName: "pedalboard-presets.json",
      filters: fileFilters(),
      bytes: new TextEncoder().encode(text),
    });
    return null;
  } catch (error) {
    return describeFailure("app.error.saveFailed", error);
  }
}

async function importPresets(): Promise<string | null> {
  // The try also covers decoding, parsing and importing, so anything thrown there is told as a
  // failure to read.
  try {
    const file = await getIpcClient().dialog.openFile({ filters: fileFilters() });
    if (!file) return null;
    const result = parsePresetFile(new TextDecoder().decode(file.bytes));
    // Unusable content comes back as a result with a reason, not as an exception. The reason picks
    // the message, and nothing is imported.
    if (!result.ok) return getTranslator().t(`pedal.preset.importError.${result.reason}`);
    pedalboardStore.importUserPresets(result.presets);
    return null;
  } catch (error) {
    return describeFailure("pedal.preset.importError.read", error);
  }
}
