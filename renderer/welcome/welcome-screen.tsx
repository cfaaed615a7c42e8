import type { RecentFile } from "@quavrelle/bridge";
import { actionShortcut } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { TrackPresetId } from "@quavrelle/model";
import { useT } from "../i18n/index.ts";
import { IconOpen, PickGlyph } from "../icons/index.ts";
import { WelcomeAmbient } from "./ambient.tsx";
import { RecoveryCard, type RecoveryNotice, TelemetryCard, type TelemetryNotice } from "./notices.tsx";
import { RecentFiles } from "./recent-files.tsx";
import { SAMPLE_SCORE_CATALOG } from "./sample-catalog.ts";

export interface WelcomeScreenProps {
  /** Newest first; null while they are still being read. */
  readonly recentFiles: readonly RecentFile[] | null;
  readonly onCreateNew: (preset: TrackPresetId) => void;
  readonly onOpen: () => void;
  readonly onOpenRecent: (path: string) => void;
  readonly onOpenSample: (sampleId: string) => void;
  readonly recovery: RecoveryNotice | null;
  readonly telemetryNotice: TelemetryNotice | null;
  /** The screen then neither takes the focus nor answers keys. */
  readonly isDialogOpen: boolean;
}

/** Fills the window while no document is open. */
export function WelcomeScreen(props: WelcomeScreenProps) {
  const { recovery, telemetryNotice, onCreateNew, onOpen } = props;
  return (
    <main className="welcome">
      <WelcomeAmbient />
      <div className="welcome-page">
        <div>
          <Brand />
          {recovery && <RecoveryCard {...recovery} />}
          {telemetryNotice && <TelemetryCard {...telemetryNotice} />}
          <NewSong onCreate={onCreateNew} />
          <OpenFile onOpen={onOpen} />
        </div>
        <Sheet {...props} />
      </div>
    </main>
  );
}

function Brand() {
  const { t } = useT();
  return (
    <div className="brand">
      <PickGlyph size={56} />
      <div>
        <h1>Quavrelle</h1>
        <p>{t("welcome.tagline")}</p>
      </div>
    </div>
  );
}

const SECONDARY_PRESETS: readonly (readonly [TrackPresetId, MessageKey])[] = [
  ["dropD", "welcome.preset.dropD"],
  ["bass", "welcome.preset.bass"],
  ["sevenString", "welcome.preset.sevenString"],
];

function NewSong({ onCreate }: { onCreate: (preset: TrackPresetId) => void }) {
  const { t } = useT();
  return (
    <section>
      <h2>{t("welcome.new.title")}</h2>
      <button type="button" className="start" onClick={() => onCreate("standard")}>
        <PickGlyph size={30} />
        <span>
          <b>{t("welcome.new.primaryName")}</b>
          <small>{t("welcome.new.primarySub")}</small>
        </span>
        <kbd>{actionShortcut("file.new")}</kbd>
      </button>
      <div className="presets">
        {SECONDARY_PRESETS.map(([preset, label]) => (
          <button key={preset} type="button" className="btn" onClick={() => onCreate(preset)}>
            {t(label)}
          </button>
        ))}
      </div>
    </section>
  );
}

/** A format and the note after it stay on one line. */
const keepNotes = (formats: string): string =>
  formats.replace(/ ?\([^)]*\)/g, (note) => note.replaceAll(" ", "\u00a0"));

function OpenFile({ onOpen }: { onOpen: () => void }) {
  const { t } = useT();
  return (
    <section>
      <h2>{t("welcome.recent.hintOpen")}</h2>
      <button type="button" className="start" onClick={onOpen}>
        <IconOpen size={22} />
        <span>
          <b>{t("welcome.open.name")}</b>
          <small>{t("welcome.open.sub")}</small>
        </span>
        <kbd>{actionShortcut("file.open")}</kbd>
      </button>
      <p className="formats">{keepNotes(t("welcome.formats"))}</p>
    </section>
  );
}

/** Songs to go on with, and songs to listen to first. */
function Sheet({ recentFiles, onOpenRecent, onOpenSample, isDialogOpen }: WelcomeScreenProps) {
  const { t } = useT();
  return (
    <section className="sheet">
      <RecentFiles files={recentFiles} onOpen={onOpenRecent} isDialogOpen={isDialogOpen} />
      <h2>{t("welcome.samples.title")}</h2>
      <div className="samples">
        {SAMPLE_SCORE_CATALOG.map(({ id, title, descriptionKey, Icon }) => (
          <button key={id} type="button" onClick={() => onOpenSample(id)}>
            <Icon size={22} />
            <b>{title}</b>
            <small>{t(descriptionKey)}</small>
          </button>
        ))}
      </div>
      <p className="note">{t("welcome.samples.note")}</p>
      <footer>{t("welcome.recent.autosaveNote")}</footer>
    </section>
  );
}
