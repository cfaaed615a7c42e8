/*
 * Lets the user pick whether the song's or the track's board is shown, and acts on that board as a
 * whole. Creating or taking away a board changes the score, whereas the defaults for a sound are
 * kept in pedalboardStore. The view passed in decides which buttons appear, and a board that can't
 * be edited gets a note on where it comes from.
 */
import type { MessageKey } from "@quavrelle/i18n";
import { useStore } from "zustand";
import type { PedalChain } from "../../contracts/index.ts";
import { Select, Tooltip } from "../../controls/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { trackLabel, useT } from "../../i18n/index.ts";
import { setPedalboard } from "../boards/board-commands.ts";
import type { BoardSource, PedalboardPanelView } from "../boards/panel-view.ts";
import { pedalboardStore } from "../pedalboard-store.ts";
import { HeadButton } from "./head-button.tsx";

interface ScopeControlsProps {
  readonly view: PedalboardPanelView;
  readonly chain: PedalChain;
}

/** Whose board is shown, and what can be done with it as a whole. */
export function ScopeControls({ view, chain }: ScopeControlsProps) {
  const { t } = useT();
  // Tests for the key, not its value, so the reset button depends on the sound's entry being gone
  // from the record.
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
      {!view.editable && <InheritedNote view={view} sound={sound} />}
    </>
  );
}

/**
 * Reads the scope and the focused track from the stores itself, so it is rendered again when
 * either changes.
 */
function ScopeSelect({ sound }: { readonly sound: string }) {
  const translator = useT();
  const { t } = translator;
  const scopeKind = useStore(pedalboardStore, (state) => state.scopeKind);
  const trackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  // No track may stand at the focused index; the label then gets an empty name.
  const track = useStore(scoreStore, (state) => state.model.tracks[trackIndex]);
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
  // A song without a board of its own gets no button here, so "fork" is offered for a track alone.
  if (scope.kind === "song" && !hasOwnBoard) return null;
  // Picks both texts of the button: a track without a board gives "fork" and "forkTooltip", one
  // with a board "revert", and a song with a board "revertSong".
  const key = scope.kind === "song" ? "revertSong" : hasOwnBoard ? "revert" : "fork";
  // An undefined board takes the present one away; otherwise the seed's chain becomes the new
  // board. This writes to the score directly, with no live board as in editShownBoard, and is
  // disabled during playback.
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
 * Partial, because BoardSource may hold values that call for no note; looking one of those up
 * gives undefined.
 */
const INHERITED_NOTES: Readonly<Partial<Record<BoardSource, MessageKey>>> = {
  song: "pedal.scope.inheritedSong",
  app: "pedal.scope.inheritedApp",
  factory: "pedal.scope.inheritedFactory",
};

/** Why the shown board can't be edited here. */
function InheritedNote({ view: { scope, inheritedFrom }, sound }: BoardTextProps) {
  const { t } = useT();
  // The song scope is decided first, whatever the board is inherited from; for a track the source
  // picks the text.
  const key = scope.kind === "song" ? "pedal.scope.noSongBoard" : INHERITED_NOTES[inheritedFrom];
  // Without a key there is no translation to ask for, and the undefined note makes the component
  // render nothing.
  const note = key && t(key, { sound });
  return (
    note && (
      <Tooltip label={note} describeOnly>
        <span className="board-note">{note}</span>
      </Tooltip>
    )
  );
}
