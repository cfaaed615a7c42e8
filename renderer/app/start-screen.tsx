/*
 * Draws what the window shows while no document is open, and fetches the data for it.
 * fillStartScreen starts three reads and writes unsaved work, the telemetry notice and the ready
 * flag into windowStore. StartScreen reads that store and hands its fields on as props, together
 * with the actions on files; WelcomeScreen spreads them over its cards, its buttons and the sheet
 * of songs. Clicks go back the same way, through the callbacks in the props. Whoever calls
 * fillStartScreen has to call the function it returns when the window goes away.
 */
import { actionShortcut, getIpcClient, type RecentFile } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import type { TrackPresetId } from "@quavrelle/model";
import { type SampleScoreId, SAMPLE_SCORE_CATALOG as SCORES } from "@quavrelle/samples/catalog";
import { type ComponentType, type ReactNode, useEffect, useId, useRef } from "react";
import { useStore } from "zustand";
import {
  IconClose,
  IconDrums,
  IconElectricGuitar,
  IconGuitar,
  IconOpen,
  type IconProps,
  PickGlyph,
  useCalm,
} from "../controls/index.ts";
import {
  askToDiscardRecoveries,
  dismissRecoveries,
  listRecoveries,
  loadRecentFiles,
  newDocument,
  openFromDialog,
  openPath,
  openSample,
  restoreRecovery,
} from "../files/index.ts";
import {
  dialogStore,
  isDialogOpen,
  openDialog,
  useT,
  type WindowFields,
  windowStore,
} from "../state/index.ts";
import { WelcomeAmbient } from "./ambient.tsx";
import { RecentFiles } from "./recent-files.tsx";

/** What stands in the window while no document is open. */
export function StartScreen() {
  // Without a selector this renders again at any change of windowStore, not just at changes of
  // these four fields.
  const { recoveries, recentFiles, isTelemetryNoticeShown, isStartScreenReady } = useStore(windowStore);
  const isBlocked = useStore(dialogStore, isDialogOpen);
  // ISO 8601 stamps of one form sort as text in the order of time, so the last one is the latest:
  // of 2026-01-01T12:00:00Z and 2026-01-02T08:00:00Z it is the second. map has made a new array,
  // so sort leaves the store's own list as it was. With no entries the stamp is "", which
  // RecoveryCard shows as no time.
  return (
    <WelcomeScreen
      recentFiles={recentFiles}
      onCreateNew={newDocument}
      onOpen={openFromDialog}
      onOpenRecent={openPath}
      onOpenSample={openSample}
      recovery={
        recoveries && {
          entryCount: recoveries.length,
          latestSavedAt:
            recoveries
              .map(({ savedAt }) => savedAt)
              .sort()
              .at(-1) ?? "",
          onRestore: restoreRecovery,
          onDiscard: askToDiscardRecoveries,
          onDismiss: dismissRecoveries,
        }
      }
      telemetryNotice={
        isTelemetryNoticeShown
          ? {
              onOpenSettings: () => openDialog("settings", { tab: "general" }),
              onDismiss: dismissTelemetryNotice,
            }
          : null
      }
      isDialogOpen={isBlocked}
      isReady={isStartScreenReady}
    />
  );
}

async function dismissTelemetryNotice(): Promise<void> {
  // Hidden before the call, so that the card goes at once and a failing call doesn't bring it
  // back.
  windowStore.setState({ isTelemetryNoticeShown: false });
  try {
    await getIpcClient().telemetry.control({ action: "dismissNotice" });
  } catch (error) {
    // The card's button doesn't wait for the promise, so a failure ends here in the log.
    console.error("[telemetry] dismiss failed:", error);
  }
}

/**
 * Fetches what the start screen shows beside its buttons. The screen waits for it, but not for a drive that keeps
 * everybody waiting: what comes later appears when it is there.
 */
export function fillStartScreen(): () => void {
  // Set by the returned function. An answer that comes after it must not write into a store that
  // the next window may already use.
  let isOver = false;
  const show = (fields: Partial<WindowFields>) => {
    if (!isOver) windowStore.setState(fields);
  };

  // All three start before one is awaited, so the wait lasts as long as the slowest and not as
  // long as their sum.
  const recent = loadRecentFiles();
  const recovered = attempt("[autosave] failed to list entries:", async () => {
    const recoveries = await listRecoveries();
    // An empty list is not stored: [] is truthy, and StartScreen would draw a card about 0
    // entries.
    if (recoveries.length > 0) show({ recoveries });
  });
  const noticed = attempt("[telemetry] status failed:", async () => {
    const { available, showNotice } = await getIpcClient().telemetry.control({ action: "status" });
    // Both must hold: a notice that is due stays away where telemetry is not available.
    show({ isTelemetryNoticeShown: available && showNotice });
  });
  // Can run twice, by the reads and by the timer; the second run writes the same value again.
  const ready = () => show({ isStartScreenReady: true });
  // attempt catches what its work throws, so neither a failed list of recoveries nor a failed
  // telemetry status keeps the screen empty.
  void Promise.all([recent, recovered, noticed]).then(ready);
  // If the recoveries take 3000 ms, the screen appears without them after 1000 ms and the card
  // joins it at 3000 ms.
  const patience = setTimeout(ready, START_SCREEN_PATIENCE_MS);
  return () => {
    isOver = true;
    clearTimeout(patience);
  };
}

/**
 * It stands below its user, so fillStartScreen must not be called before this module has been
 * evaluated.
 */
const START_SCREEN_PATIENCE_MS = 1000;

/**
 * Runs one piece of work and resolves whether that succeeds or fails. The log text tells in the
 * console which piece it was.
 */
async function attempt(log: string, run: () => Promise<void>): Promise<void> {
  try {
    // The await keeps a rejection inside this try; a bare return of the promise would let it pass
    // the catch.
    await run();
  } catch (error) {
    console.error(log, error);
  }
}

export interface WelcomeScreenProps {
  /** Newest first; null while they are still being read. */
  readonly recentFiles: readonly RecentFile[] | null;
  readonly onCreateNew: (preset: TrackPresetId) => void;
  /**
   * The button has this as its click handler, so it gets the click event as an argument. A
   * function with an optional parameter would take the event for it.
   */
  readonly onOpen: () => void;
  readonly onOpenRecent: (path: string) => void;
  readonly onOpenSample: (sampleId: string) => void;
  /**
   * Null draws no card. The card mounts when this is filled, so its wait for a quiet keyboard
   * begins then.
   */
  readonly recovery: RecoveryNotice | null;
  readonly telemetryNotice: TelemetryNotice | null;
  /** The screen then neither takes the focus nor answers keys. */
  readonly isDialogOpen: boolean;
  /** Until then nothing stands on it that one could click. */
  readonly isReady: boolean;
}

/** Fills the window while no document is open. */
export function WelcomeScreen(props: WelcomeScreenProps) {
  const { recovery, telemetryNotice, onCreateNew, onOpen, isReady } = props;
  // The main element stands from the first drawing on, but it is empty until isReady. Unsaved work
  // comes above the buttons for new songs.
  return (
    <main className="welcome">
      {isReady && (
        <>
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
        </>
      )}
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

function NewSong({ onCreate }: { onCreate: (preset: TrackPresetId) => void }) {
  const { t } = useT();
  // The big button makes a "standard" track, the small ones the other presets. The shortcut in kbd
  // is only shown here; this component doesn't listen for it.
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

/**
 * Pairs in an array, because their order is the order of the buttons. The preset is also the React
 * key, so it may stand here just once.
 */
const SECONDARY_PRESETS: readonly (readonly [TrackPresetId, MessageKey])[] = [
  ["dropD", "welcome.preset.dropD"],
  ["bass", "welcome.preset.bass"],
  ["sevenString", "welcome.preset.sevenString"],
];

function OpenFile({ onOpen }: { onOpen: () => void }) {
  const { t } = useT();
  // keepNotes works on the translated text. In "MIDI (import only)" it matches " (import only)"
  // with the space in front, so both spaces become no-break spaces and the line can't break within
  // it.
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

/** A format and the note after it stay on one line. */
const keepNotes = (formats: string): string =>
  formats.replace(/ ?\([^)]*\)/g, (note) => note.replaceAll(" ", "\u00a0"));

/** Songs to go on with, and songs to listen to first. */
function Sheet({ recentFiles, onOpenRecent, onOpenSample, isDialogOpen }: WelcomeScreenProps) {
  const { t } = useT();
  // The title of a sample comes from the catalog as it is, while its description is translated.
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

/**
 * What the screen adds to a sample of the catalog. The icon is a component, drawn here at its own
 * size.
 */
interface Looks {
  readonly descriptionKey: MessageKey;
  readonly Icon: ComponentType<IconProps>;
}

/**
 * The Record over SampleScoreId makes the compiler ask for an entry here as soon as the catalog's
 * type gets another id.
 */
const LOOKS: Readonly<Record<SampleScoreId, Looks>> = {
  "scarlet-engine": { descriptionKey: "welcome.sample.scarletEngine", Icon: IconDrums },
  "rosewood-letters": { descriptionKey: "welcome.sample.rosewoodLetters", Icon: IconElectricGuitar },
  lagrima: { descriptionKey: "welcome.sample.lagrima", Icon: IconGuitar },
};

/** The sample scores as the welcome screen shows them. Their songs are loaded when one is opened. */
const SAMPLE_SCORE_CATALOG = SCORES.map((score) => ({ ...score, ...LOOKS[score.id] }));

/** Unsaved work that a crash left behind. */
interface RecoveryNotice {
  readonly entryCount: number;
  /** ISO 8601. */
  readonly latestSavedAt: string;
  /**
   * StartScreen passes restoreRecovery, which takes one piece for each call, the newest first.
   */
  readonly onRestore: () => void;
  /**
   * Doesn't delete at once: what StartScreen passes asks the user first.
   */
  readonly onDiscard: () => void;
  readonly onDismiss: () => void;
}

/**
 * Offers the unsaved work. Its role "status" lets a screen reader announce the card when it
 * appears, without moving the focus there.
 */
function RecoveryCard({ entryCount, latestSavedAt, onRestore, onDiscard, onDismiss }: RecoveryNotice) {
  const { t, format } = useT();
  const isCalm = useCalm();
  const restore = useRef<HTMLButtonElement>(null);
  // Where no list of files has the keys, Enter restores, unless it was typed before this was seen.
  useEffect(() => {
    // The body is the active element when nothing else has the focus. If a list or a field has it,
    // Enter stays there. This is tried when isCalm changes, not again when the focus is lost
    // later.
    if (isCalm && document.activeElement === document.body) restore.current!.focus({ preventScroll: true });
  }, [isCalm]);
  // An empty or unreadable stamp gives an invalid date whose getTime is NaN. Formatting such a
  // date with Intl throws, so it becomes an empty time first.
  const savedAt = new Date(latestSavedAt);
  const time = Number.isNaN(savedAt.getTime())
    ? ""
    : format.date(savedAt, { dateStyle: "medium", timeStyle: "short" });
  return (
    <section className="notice" role="status">
      <b>{t("welcome.recovery.title")}</b>
      <small>{t("welcome.recovery.summary", { count: entryCount, time })}</small>
      <div>
        <button type="button" className="btn" onClick={onDiscard}>
          {t("welcome.recovery.discard")}
        </button>
        <button ref={restore} type="button" className="btn-primary" onClick={onRestore}>
          {t("welcome.recovery.restore")}
        </button>
      </div>
      <CloseButton label={t("welcome.recovery.dismiss")} onClick={onDismiss} />
    </section>
  );
}

interface TelemetryNotice {
  readonly onOpenSettings: () => void;
  readonly onDismiss: () => void;
}

/** Says once what is counted, and where that can be turned off. */
function TelemetryCard({ onOpenSettings, onDismiss }: TelemetryNotice): ReactNode {
  const { t } = useT();
  // The id ties the heading to the section, which so becomes a region with a name. useId keeps it
  // unique in the page.
  const headingId = useId();
  return (
    <section className="notice is-info" aria-labelledby={headingId}>
      <h2 id={headingId}>{t("welcome.telemetry.title")}</h2>
      <small>{t("welcome.telemetry.body")}</small>
      <div>
        <button type="button" className="btn" onClick={onOpenSettings}>
          {t("welcome.telemetry.openSettings")}
        </button>
      </div>
      <CloseButton label={t("common.close")} onClick={onDismiss} />
    </section>
  );
}

/**
 * The icon has no text, so the label is the button's only name for a screen reader and for tests
 * that look it up.
 */
const CloseButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="icon-btn is-mini" aria-label={label} onClick={onClick}>
    <IconClose />
  </button>
);
