/*
 * Draws the side panel with its three tabs and turns input there into edits of the song. The model
 * and the selection come from one store and go down as props; the way back is a command that each
 * row is given and that makes the edit. A request to write one of the beat's texts comes from the
 * settings store: it first brings the selection tab to the front, and once that is on the page, an
 * effect puts the focus into the field and clears the request.
 */
import {
  beatsInRange,
  type EditCommand,
  getBeat,
  isStringsTrack,
  type Selection,
  type SongModel,
  showsDiagram,
  trackChords,
  trackKind,
} from "@quavrelle/model";
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { EntryPlace, enterField, PanelTabs } from "../../controls/index.ts";
import {
  beatNumberAt,
  focusedFermata,
  initialTempoOf,
  levelAt,
  setChordDiagramDisplay,
  setInitialTempo,
  setSongInfo,
  trailingScore,
} from "../../editing/index.ts";
import { type InspectorFocusRequest, uiSettingsStore, useT } from "../../state/index.ts";
import { BarSection, useSignatureLabels } from "./bar.tsx";
import { StructureSection } from "./bar-structure.tsx";
import { BeatSection } from "./beat.tsx";
import { NoteSection } from "./notes.tsx";
import { CheckRow, NumberRow, QuarterEquals, SongSection, TextRow, type Translate } from "./rows.tsx";
import { TrackTab } from "./track-tab.tsx";

/**
 * The order here is the order of the tabs, and each id is also the end of its label's message key.
 */
const TABS = ["sel", "track", "song"] as const;
type InspectorTab = (typeof TABS)[number];

/** Everything about what is under the cursor, its track and the song. Each change is an edit of the song. */
export function Inspector() {
  const { t } = useT();
  const { model, selection, songInstance } = useStore(trailingScore);
  const request = useStore(uiSettingsStore, (state) => state.inspectorFocusRequest);
  const [tab, setTab] = useState<InspectorTab>("sel");
  const frame = useRef<HTMLElement>(null);
  // Set while rendering, so React starts again with the right tab before any effect runs, and the
  // field exists when the effect looks for it. The check of the tab keeps this from repeating for
  // ever.
  if (request && tab !== "sel") setTab("sel");

  useEffect(() => {
    if (!request) return;
    // Searched inside this panel only. Nothing is found when the cursor has no beat, and then the
    // focus stays where it is.
    const row = frame.current?.querySelector(`[data-inspector-field="${request.field}"]`);
    const input = row?.querySelector("input");
    if (input) enterField(input);
    input?.select();
    // Cleared even when no field was found; otherwise the request would pull every other tab back
    // to the selection. It also lets the same field be asked for again. The effect then runs once
    // more with null and stops at its first line.
    uiSettingsStore.clearInspectorFocusRequest();
  }, [request]);

  const { trackIndex } = selection.focus;
  // Undefined in a song without tracks, where the track tab shows a note instead of its fields.
  const track = model.tracks[trackIndex];
  /** What the fields of each tab write to. */
  const places = {
    sel: JSON.stringify(selection.focus),
    track: String(trackIndex),
    song: "",
  };
  // The value of EntryPlace names the song and what the open tab writes to, so half-typed text
  // doesn't pass to another place. Moving from one beat to the next changes it in the selection
  // tab, but not in the track tab, whose fields still belong to the same track. The key on the
  // scrolling element builds it anew for each tab, so one tab doesn't take over the scroll
  // position of another.
  return (
    <aside ref={frame} className="inspector" aria-label={t("inspector.a11y")}>
      <PanelTabs
        tabs={inspectorTabs(t)}
        value={tab}
        onChange={setTab}
        ariaLabel={t("inspector.a11y")}
        variant="segmented"
      />
      <EntryPlace value={`${songInstance} ${places[tab]}`}>
        {tab === "sel" && (
          <Caption
            model={model}
            selection={selection}
            hasStrings={track !== undefined && isStringsTrack(track)}
          />
        )}
        <div key={tab} className="scroll">
          {tab === "sel" && <SelectionTab model={model} selection={selection} request={request} />}
          {tab === "track" && track && (
            <TrackTab trackIndex={trackIndex} track={track} kind={trackKind(track)} />
          )}
          {tab === "track" && !track && <p className="panel-note">{t("inspector.empty.track")}</p>}
          {tab === "song" && <SongTab model={model} />}
        </div>
      </EntryPlace>
    </aside>
  );
}

const inspectorTabs = (t: Translate) => TABS.map((id) => ({ id, label: t(`inspector.tab.${id}`) }));

interface CaptionProps {
  model: SongModel;
  selection: Selection;
  /**
   * Decides whether the string is named; a piano or a drum track has none to name.
   */
  hasStrings: boolean;
}

/** Says what is selected: "Bar 3 · Beat 1 · String 2". */
function Caption({ model, selection, hasStrings }: CaptionProps) {
  const { t } = useT();
  const { barIndex, string } = selection.focus;
  // Can be 0 in a bar without beats. That is treated like a single beat, so the caption still
  // names a place.
  const count = beatsInRange(model, selection).length;
  const place = [t("inspector.sum.barN", { number: barIndex + 1 })];
  // With several beats their count takes the place of the beat number: "Bar 2 · 3 beats selected".
  // The bar is that of the focus, not of the anchor.
  if (count > 1) place.push(t("inspector.sum.range", { count }));
  else place.push(t("inspector.sum.beatN", { number: beatNumberAt(model, selection.focus) }));
  // A string belongs to one place only, so it is left out for a range.
  if (count <= 1 && hasStrings) place.push(t("inspector.note.stringChip", { number: string }));
  return <p className="caption num">{place.join(" · ")}</p>;
}

interface SelectionTabProps {
  model: SongModel;
  selection: Selection;
  /** Somebody wants to write one of the beat's texts. */
  request: InspectorFocusRequest | null;
}

/** The notes, the beat and the bar under the cursor. */
function SelectionTab({ model, selection, request }: SelectionTabProps) {
  const { t } = useT();
  const { focus } = selection;
  const { trackIndex, barIndex } = focus;
  // Called before the early return below, because React needs the same hooks in the same order at
  // each render.
  const signatures = useSignatureLabels(model, focus);
  const track = model.tracks[trackIndex];
  // Missing in a bar without beats. The bar's own sections are still shown then, and the fermata
  // is undefined.
  const beat = getBeat(model, focus);
  const masterBar = model.masterBars[barIndex];
  // Only when both are missing is there nothing to show.
  if (!beat && !masterBar) return <p className="panel-note">{t("inspector.empty.selection")}</p>;
  return (
    <>
      {track && beat && (
        <>
          <NoteSection focus={focus} track={track} beat={beat} />
          <BeatSection beat={beat} dynamics={levelAt(model, focus)} wanted={request} />
        </>
      )}
      {masterBar && (
        <>
          <BarSection barIndex={barIndex} masterBar={masterBar} {...signatures} />
          <StructureSection
            trackIndex={trackIndex}
            barIndex={barIndex}
            masterBar={masterBar}
            track={track}
            fermata={beat && focusedFermata({ model, selection })}
          />
        </>
      )}
    </>
  );
}

/**
 * Built once, outside the component, so each row gets the same command function at every render.
 */
const TEXTS = (["title", "artist", "album", "instructions", "tab"] as const).map((field) => ({
  field,
  label: `inspector.song.${field}` as const,
  // Names just the one field that was typed into, so the other texts aren't part of the edit.
  command: (text: string): EditCommand => setSongInfo({ [field]: text }),
}));

const tempoMark = <QuarterEquals />;
/**
 * Each switch passes on its own setting alone, and it too stays the same function between renders.
 */
const showChordsOnTop = (chordDiagramsOnTop: boolean) => setChordDiagramDisplay({ chordDiagramsOnTop });
const showChordsInScore = (chordDiagramsInScore: boolean) => setChordDiagramDisplay({ chordDiagramsInScore });

/** What belongs to the song as a whole. */
function SongTab({ model }: { model: SongModel }) {
  const { t } = useT();
  // One chord with a diagram in any track is enough to make the switches useful.
  const hasDiagrams = model.tracks.some((track) => [...trackChords(track).values()].some(showsDiagram));
  // Undefined leaves both rows usable; otherwise this is the message that says why they rest.
  const idleReason = hasDiagrams ? undefined : "inspector.song.noDiagrams";
  // A song that says nothing about its diagrams shows them on top and not in the score. The
  // checkboxes have to show these defaults, or the first click would seem to do nothing.
  return (
    <>
      <SongSection title={t("inspector.song.info")}>
        {TEXTS.map(({ field, label, command }) => (
          <TextRow key={field} label={label} value={model[field]} command={command} />
        ))}
        <NumberRow
          label="inspector.song.tempo"
          name="inspector.song.tempoA11y"
          width={80}
          prefix={tempoMark}
          scrub
          min={10}
          max={400}
          value={initialTempoOf(model)}
          command={setInitialTempo}
        />
      </SongSection>
      <SongSection title={t("inspector.song.chordDiagrams")}>
        <CheckRow
          label="inspector.song.chordsOnTop"
          hint="inspector.song.chordsOnTopLabel"
          idleReason={idleReason}
          checked={model.chordDiagramsOnTop ?? true}
          command={showChordsOnTop}
        />
        <CheckRow
          label="inspector.song.chordsInScore"
          hint="inspector.song.chordsInScoreLabel"
          idleReason={idleReason}
          checked={model.chordDiagramsInScore ?? false}
          command={showChordsInScore}
        />
      </SongSection>
    </>
  );
}
