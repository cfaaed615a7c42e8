/*
 * Lets the player choose which measured guitar is played, start a new calibration and delete old
 * ones. Guitars and choice both come from the audio input store, and the controls write straight
 * back to it, so the list and the selection change together. Measuring itself happens in a dialog
 * that is opened from here.
 */
import { useStore } from "zustand";
import type { GuitarProfile } from "../../contracts/index.ts";
import { Select } from "../../controls/index.ts";
import { openDialog, Setting } from "../../dialogs/frame/index.ts";
import { useT } from "../../i18n/index.ts";
import { audioInputStore } from "../store/audio-input-store.ts";
import { stringCountOf } from "../strings/stiffness.ts";

/** The guitars that were measured, and which one is played. */
export function CalibrationSettings() {
  const { t } = useT();
  // Reads the whole store, so this also renders when unrelated fields such as the input level
  // change.
  const { guitars, activeGuitarId } = useStore(audioInputStore);
  // Null is a real choice here, not a missing one: it leaves the guitar to be picked by its number
  // of strings, which is why each label shows that count.
  const options = [
    { value: null, label: t("dialog.settings.calibrationAuto") },
    ...guitars.map((guitar) => ({
      value: guitar.id,
      label: t("dialog.settings.calibrationOption", { name: guitar.name, count: stringCountOf(guitar) }),
    })),
  ];
  // With no guitars the selection is disabled and a hint takes the place of the list, but
  // calibration can still be started.
  return (
    <>
      <h3>{t("dialog.settings.calibration")}</h3>
      <p className="hint">{t("dialog.settings.calibrationHint")}</p>
      <Setting
        label={t("dialog.settings.calibrationProfile")}
        hint={guitars.length === 0 && t("dialog.settings.calibrationNone")}
        below={
          <>
            <div className="input-choice">
              <Select<string | null>
                ariaLabel={t("dialog.settings.calibrationProfileA11y")}
                value={activeGuitarId}
                options={options}
                disabled={guitars.length === 0}
                onChange={audioInputStore.setActiveGuitarId}
              />
              <button
                type="button"
                className="btn"
                onClick={() => openDialog("calibration", { origin: "settings" })}
              >
                {t("dialog.settings.calibrationStart")}
              </button>
            </div>
            {guitars.length > 0 && <Guitars guitars={guitars} />}
          </>
        }
      />
    </>
  );
}

/**
 * Deleting the guitar that is chosen also sets the choice back to null in the store, so the
 * selection above falls back to automatic.
 */
function Guitars({ guitars }: { guitars: readonly GuitarProfile[] }) {
  const { t, format } = useT();
  return (
    <ul className="guitars" aria-label={t("dialog.settings.calibrationList")}>
      {guitars.map(({ id, name, strings, measuredAt }) => (
        <li key={id}>
          <b>{name}</b>
          <small className="num">
            {t("dialog.settings.calibrationMeta", {
              measured: strings.filter(({ source }) => source === "measured").length,
              total: strings.length,
              date: format.date(new Date(measuredAt), { year: "numeric", month: "short", day: "numeric" }),
            })}
          </small>
          <button
            type="button"
            className="btn-quiet"
            aria-label={t("dialog.settings.calibrationDeleteA11y", { name })}
            onClick={() => audioInputStore.removeGuitar(id)}
          >
            {t("common.delete")}
          </button>
        </li>
      ))}
    </ul>
  );
}
