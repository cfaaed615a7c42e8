import {
  buildPads,
  clamp,
  type DrumPad,
  type DrumPadGroup,
  resolveDrumLabel,
  type TrackModel,
} from "@quavrelle/model";
import { type CSSProperties, useMemo } from "react";
import { useStore } from "zustand";
import { classes, MenuAnchor, Tooltip } from "../../controls/index.ts";
import { drumHitStore, playbackStore, uiSettingsStore, useT } from "../../state/index.ts";
import { toggleDrum, useBeatNotes } from "./note-entry.ts";

/** The pads of a percussion track, at work on the open song. */
export function DrumBoard({ track: { percussionArticulations } }: { track: TrackModel }) {
  const primaryMidis = useStore(uiSettingsStore, (state) => state.primaryDrumMidis);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const written = useBeatNotes((note) => note.articulation);
  const groups = useMemo(
    () => buildPads(percussionArticulations ?? [], new Set(primaryMidis)),
    [percussionArticulations, primaryMidis],
  );
  return (
    <DrumPads groups={groups} setArticulations={written} isPlaying={isPlaying} onPadClick={toggleDrum} />
  );
}

interface DrumPadsProps {
  readonly groups: readonly DrumPadGroup[];
  /** Indexes into the kit of what is written at the cursor; none while the music plays. */
  readonly setArticulations: ReadonlySet<number>;
  readonly isPlaying: boolean;
  readonly onPadClick: (articulationIndex: number) => void;
}

/** A drum kit as pads, by family: to write on, and to watch while the music plays. */
function DrumPads({ groups, setArticulations, isPlaying, onPadClick }: DrumPadsProps) {
  const { t } = useT();
  const hits = useStore(drumHitStore, (state) => state.hits);
  const velocities = new Map(isPlaying ? hits.map((hit) => [hit.articulation, hit.velocity]) : []);
  const padTitle = ({ label, outputMidiNumber }: DrumPad) =>
    t("drumpads.padTitle", { name: resolveDrumLabel(label, outputMidiNumber, t), midi: outputMidiNumber });

  if (groups.length === 0) return <p className="board-empty">{t("drumpads.empty")}</p>;
  return (
    <section className="pads" aria-label={t("drumpads.a11y.board")}>
      {groups.map(({ family, labelKey, pads, extras }) => {
        const group = t(labelKey);
        const soundingExtras = extras.filter((pad) => velocities.has(pad.articulationIndex));
        return (
          <section key={family}>
            <header>
              <span>{group}</span>
              {extras.length > 0 && (
                <MenuAnchor
                  label={t("drumpads.extras.a11y", { group })}
                  items={extras.map((pad) => ({
                    key: String(pad.articulationIndex),
                    label: padTitle(pad),
                    active: setArticulations.has(pad.articulationIndex),
                    onSelect: () => onPadClick(pad.articulationIndex),
                  }))}
                >
                  {(trigger) => (
                    <Tooltip label={t("drumpads.extras.title", { group, count: extras.length })}>
                      <button type="button" className="btn-quiet" {...trigger}>
                        +{extras.length}
                      </button>
                    </Tooltip>
                  )}
                </MenuAnchor>
              )}
            </header>
            <div className="pad-grid">
              {[...pads, ...soundingExtras].map((pad) => (
                <Pad
                  key={pad.articulationIndex}
                  name={resolveDrumLabel(pad.label, pad.outputMidiNumber, t)}
                  title={padTitle(pad)}
                  isSet={setArticulations.has(pad.articulationIndex)}
                  isActive={velocities.has(pad.articulationIndex)}
                  velocity={velocities.get(pad.articulationIndex)}
                  onClick={() => onPadClick(pad.articulationIndex)}
                />
              ))}
            </div>
          </section>
        );
      })}
    </section>
  );
}

interface PadProps {
  readonly name: string;
  readonly title: string;
  readonly isSet: boolean;
  readonly isActive: boolean;
  readonly velocity: number | undefined;
  readonly onClick: () => void;
}

function Pad({ name, title, isSet, isActive, velocity, onClick }: PadProps) {
  const className = classes("pad", isSet && "is-set", isActive && "is-active");
  return (
    <Tooltip label={title}>
      <button
        type="button"
        className={className}
        style={{ "--led": isActive ? ledIntensity(velocity) : 0 } as CSSProperties}
        aria-pressed={isSet}
        onClick={onClick}
      >
        <i />
        <span>{name}</span>
      </button>
    </Tooltip>
  );
}

/** How bright a struck pad or key shines, 0 to 1; fully without a velocity (0 to 127). */
export const ledIntensity = (velocity?: number): number =>
  velocity === undefined ? 1 : 0.45 + 0.55 * clamp(velocity / 127, 0, 1);
